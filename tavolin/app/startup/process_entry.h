#pragma once

// The program from its command line to its exit code. A second start hands its document to the first and ends.
int run_program(int count, char** arguments);

// Thrown to leave everything that runs and end the program: nothing is asked, and only copies of changed documents are
// stored, for the next start.
struct ProgramAbort {
};
