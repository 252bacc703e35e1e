#pragma once

struct canvas;
struct cruiser;

// Draws the outlines of selected shapes with their points, and of those that nothing else would show. Into the current
// port, which shows the document's window.
void draw_edit_marks_of_picture(canvas& document);

// Has the view draw those of a shape anew, or of the shapes in a group: before and after it changes.
void invalidate_point_marks(canvas& document, cruiser& changed);
