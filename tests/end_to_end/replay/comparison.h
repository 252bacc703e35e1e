#pragma once

#include <cstdint>
#include <string>

struct base_undo_stack_entry;
struct canvas;

// What must be the same after a recording was played: the picture, pixel by pixel,
std::string picture_of(canvas& document);

// what does not show, and what comes later works on,
std::string stack_of(canvas& document);

// (what the Edit menu calls a step of Undo)
std::string step_name(const base_undo_stack_entry& step);
std::string steps_since(const canvas& document, uint64_t newest); // after the one with that serial; in their order

// and whatever belongs to the painter who plays it. `library` is the one that they keep their brushes in.
std::string painters_state(const std::string& library);
