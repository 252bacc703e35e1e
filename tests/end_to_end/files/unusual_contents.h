#pragma once

#include <span>

struct canvas;

// What a picture can hold, each with a way to give a new picture an unusual one of it.
struct UnusualContent {
    const char* name;
    void (*give)(canvas& document);
};
std::span<const UnusualContent> unusual_contents();

// Pictures have a few even colours, so that every type of file can keep them.
void paint_ground(canvas& document);
