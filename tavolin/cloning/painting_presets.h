#pragma once

#include "tavolin/base/pictures/picture_promise.h"

#include <string>
#include <vector>

// Pictures of what the painting styles make, for interfaces that choose a style by its picture. A picture belongs to
// the style whose file has its name. Lists find them as a named source.
const std::vector<NativePicturePromise>& painting_presets();

void choose_painting_preset(const std::wstring& picture); // its path
void publish_painting_preset(int style);                  // from 1; the picture of the style in use

void create_painting_presets(); // start-up step
