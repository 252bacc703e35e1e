#include "tavolin/app/startup/process_entry.h"

int main(int count, char** arguments)
{
    return run_program(count, arguments);
}
