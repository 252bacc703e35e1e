#pragma once

// Lets the picture library write tiles out until the memory that it wants is free.
bool free_memory_to_desired_level();

// Tells the user how many tiles there are.
void show_memory_info();
