#pragma once

#include <string>

struct canvas;

// The painter's recordings may go to pictures that nobody has open where they are played. So they bring them, as they
// were when the recording came there first.

void carry_document(canvas& document); // ahead of the record that goes there

// In a window of its own, and current; null: the script that plays has not brought a picture of that name.
canvas* open_brought_document(const std::string& name);
