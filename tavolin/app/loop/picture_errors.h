#pragma once

#include <cstdint>

// What the picture library meets while it pages pixels to disk. It may happen on any thread and inside a stroke, so the
// program tells the user only when it is idle.

void report_picture_database_error(int16_t code); // an item of the program's messages
void tell_picture_errors();                       // idle step
