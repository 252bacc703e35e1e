#pragma once

// Menu commands, each with its dialog. They share their settings and one script command.
void soften_command();
void sharpen_command();
void high_pass_command();
