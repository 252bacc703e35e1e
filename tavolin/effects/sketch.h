#pragma once

// Turns the picture into a pencil drawing. Asks for its look.
void sketch_command();
