#pragma once

// The program breaks down: `save` runs once, on the thread that failed, before it ends.
void when_program_fails(void (*save)());
