#pragma once

#include <memory>
#include <string>

struct CruiserRelease;
struct UnpackedObject; // document/owned_cruiser.h
struct canvas;
struct cruiser;

// What scripts bring along: the bytes of native documents.

// A layer, group, shape or text that stands alone, with all that belongs to it, as the bytes of a native document. What
// documents tell besides comes from an empty one.

std::unique_ptr<canvas, CruiserRelease> settings_for_packing(); // null: no memory
std::string pack_object(canvas& settings, cruiser& object);
std::string pack_object(cruiser& object); // with plain settings

UnpackedObject unpack_object(const std::string& packed);

// The painter's recordings may go to pictures that nobody has open where they are played. So they bring them, as they
// were when the recording came there first.

void carry_document(canvas& document); // ahead of the record that goes there

// In a window of its own, and current; null: the script that plays has not brought a picture of that name.
canvas* open_brought_document(const std::string& name);
