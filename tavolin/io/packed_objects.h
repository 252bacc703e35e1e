#pragma once

#include "tavolin/document/owned_cruiser.h"

#include <memory>
#include <string>

struct canvas;

// A layer, group, shape or text that stands alone, with all that belongs to it, as the bytes of a native document. What
// documents tell besides comes from an empty one.

OwnedCruiser<canvas> settings_for_packing(); // null: no memory
std::string pack_object(canvas& settings, cruiser& object);
std::string pack_object(cruiser& object); // with plain settings

struct UnpackedObject {
    OwnedCruiser<canvas> settings;
    OwnedCruiser<cruiser> object; // null: the bytes are damaged
};
UnpackedObject unpack_object(const std::string& packed);

// A whole document, as it is now.
std::string pack_document(canvas& document);
canvas* unpack_document(const std::shared_ptr<const std::string>& packed); // without a window; null: damaged
