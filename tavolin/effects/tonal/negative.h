#pragma once

// Turns colours, or the values of a mask, into their opposite.
void run_negative();
