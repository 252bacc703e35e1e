#pragma once

struct canvas;

// Offers to save what would be lost, and stores the frame of a movie; false when the user cancels, or saving fails.
bool confirm_close_document(canvas& document);

// For the list of recent documents, with the place of its window.
void remember_closed_document(const canvas& document);
