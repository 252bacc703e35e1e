#pragma once

// Every pixel spreads along a line, or around it: a menu command with its dialog.
void motion_blur_command();
