#pragma once

// Menu command: black and white like a worn print.
void distress_command();
