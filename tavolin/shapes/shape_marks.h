#pragma once

struct canvas;

// Draws the outlines of selected shapes with their points, and of those that nothing else would show. Into the current
// port, which shows the document's window.
void draw_edit_marks_of_picture(canvas& document);
