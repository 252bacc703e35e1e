#pragma once

// Fills the picture with a maze. Asks for its look.
void maze_command();
