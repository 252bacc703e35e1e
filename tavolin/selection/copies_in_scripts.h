#pragma once

#include <cstdint>

struct canvas;

// What is pasted may have been copied where a script does not see it: by another program, before the recording began,
// or in a picture that is missing where it plays. Then the script brings the copy.

void record_copy(uint16_t opcode); // the script copies this itself, from the current document

// Ahead of a record that uses what was copied, in this document; null: in a new one.
void carry_copy(const canvas* document);
