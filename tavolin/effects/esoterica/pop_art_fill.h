#pragma once

// Menu command: dots of two colours, as cheap prints have them.
void pop_art_fill_command();
