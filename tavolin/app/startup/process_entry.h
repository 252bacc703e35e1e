#pragma once

// The program from its command line to its exit code. A second start hands its document to the first and ends.
int run_program(int count, char** arguments);
