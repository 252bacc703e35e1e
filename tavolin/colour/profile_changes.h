#pragma once

#include "tavolin/colour/document_colours.h"

#include <memory>

struct cruiser;

// Other profiles for a document. Both are steps of its undo when it is the current one.

// Its numbers stay and mean other colours.
void assign_profile(canvas& document, DocumentProfile profile);

enum class ConvertedLayers { Kept, Dropped };

// Its numbers change, so that it looks the same. False, and no change, when there is no way from one profile to the
// other; also without memory for undo, or when a layer to be dropped is locked, of which the painter has been told.
bool convert_picture_to_profile(canvas& document, std::shared_ptr<const CMProfile> profile,
                                uint32_t intent = get_cms_intent(), ConvertedLayers layers = ConvertedLayers::Kept);

// A copy from a picture with other colours, which lies nowhere yet, and all that it holds: they will look the same in
// their new document. They stay as they are when there is no way from one profile to the other.
void convert_newcomer(cruiser& newcomer, const CMDocument& from, canvas& document);
