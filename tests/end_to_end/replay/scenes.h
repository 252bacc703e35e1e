#pragma once

#include "platform/windows/handles.h"

#include <functional>
#include <span>
#include <string>

class MemoryScreen;
struct canvas;

// Pictures of several kinds, in which everything is tried. Each is made in its own process, in the HOME of the run.
struct Scene {
    const char* name;
    void (*prepare)(canvas& document, MemoryScreen& screen);                              // in a new picture
    void (*then)(canvas& document, MemoryScreen& screen) = [](canvas&, MemoryScreen&) {}; // what was painted is there
};
std::span<const Scene> all_scenes();

std::string file_of_run(const char* name); // it goes when the run ends

void open_picture_for_scene(); // with two bars, so that effects have something to change

// Where a painter points for what lies at a place of the screen in the scene: elsewhere, if its picture was flipped.
inline std::function<POINT(POINT)> where_it_lies = [](POINT place) { return place; };

// A stroke across the middle of the picture.
void paint_across(MemoryScreen& screen, const char* category = "Chalk and Pastels");

// A movie that processes share would change under their hands.
void take_frames_of_its_own(canvas& document);
