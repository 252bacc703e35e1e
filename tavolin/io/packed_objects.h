#pragma once

#include "tavolin/document/owned_cruiser.h"
#include "tavolin/upcalls/carried_objects.h"

#include <memory>
#include <string>

struct canvas;

// A whole document, as it is now.
std::string pack_document(canvas& document);
canvas* unpack_document(const std::shared_ptr<const std::string>& packed); // without a window; null: damaged
