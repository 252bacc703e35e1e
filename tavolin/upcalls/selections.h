#pragma once

struct canvas;

// As the painter would: a step of Undo, which scripts know.
void select_nothing(canvas* document);
