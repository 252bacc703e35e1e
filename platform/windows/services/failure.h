#pragma once

// The program breaks down: `save` runs once, on the thread that failed, before it ends.
void when_program_fails(void (*save)());

// Some libraries call exit() when they get no memory. That counts as breaking down, between these two calls. What was
// made before the first one still exists then.
void expect_no_exit();
void expect_exit();
