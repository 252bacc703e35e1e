#pragma once

// Hands the brush engine the program's variables and services. Runs once, before any painting.
void init_brush_engine();

// Starts the engine; false ends the start of the program.
bool brush_engine_start();
