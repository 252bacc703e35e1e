#pragma once

#include <map>
#include <string>

struct canvas;

// Whatever a document holds, by name: "ruler unit", "layer 2/opacity". Pixels are told as one number for all of them,
// in places of the document; what is empty or clear is not told at all.
using Contents = std::map<std::string, std::string>;
Contents contents_of(canvas& document);
