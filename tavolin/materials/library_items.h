#pragma once

#include "bristlon/host/stroke.h"
#include "tavolin/materials/attribute_library.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

class NativeBitmap;
struct canvas;
struct cruiser;
struct layer;

// Layers and groups of image layers as items of an attribute library, each with a name of its own. Names are
// UTF-8 and at most 63 bytes long; longer ones are cut. Older libraries have them in Windows-1252.

std::vector<std::string> library_item_names(const AttrLibrary& library);
AttrLibrary::Location find_item_location(const AttrLibrary& library, const std::string& name);
inline bool library_item_exists(const AttrLibrary& library, const std::string& name)
{
    return bool(find_item_location(library, name));
}

// 32 by 32 pixels 0x00RRGGBB on white; empty when there is none.
inline constexpr int item_preview_side = 32;
std::vector<uint32_t> get_item_preview(const AttrLibrary& library, const std::string& name);
std::shared_ptr<const NativeBitmap> item_picture(const AttrLibrary& library, const std::string& name); // null: none

// All that a list shows, in the order of their names above. Each is looked for from the beginning of the file
// otherwise.
struct LibraryItemPicture {
    std::string name;
    std::shared_ptr<const NativeBitmap> picture;
};
std::vector<LibraryItemPicture> library_item_pictures(const AttrLibrary& library);

// Takes the place of an item of that name, which goes only when the new one is stored. `nozzle` tells what a nozzle
// library keeps about the cells of its pictures. False after a message, and nothing changed.
bool save_library_item(AttrLibrary& library, const cruiser& saved, const std::string& name,
                       const StructuredCloneParams* nozzle = nullptr);

// The same for a document, as it is seen with its layers.
bool save_document_as_item(AttrLibrary& library, canvas& document, const std::string& name,
                           const StructuredCloneParams* nozzle = nullptr);

// A layer or group with its corner at `place`, unlinked; null when the item is missing or damaged, or memory runs out.
cruiser* load_library_item(const AttrLibrary& library, const std::string& name, Point place = {},
                           StructuredCloneParams* nozzle = nullptr);

// The same for a layer of that document, with room for paint all over it.
cruiser* load_library_item_into(canvas& document, const AttrLibrary& library, const std::string& name, Point place);

// As a document of its own; null for groups, too.
canvas* load_library_item_as_document(const AttrLibrary& library, const std::string& name,
                                      StructuredCloneParams* nozzle = nullptr);

// The picture of a copied item is that of the original, whatever document is open.
void copy_item_preview(const AttrLibrary& from, AttrLibrary& to, const std::string& name);

bool delete_item_by_name(AttrLibrary& library, const std::string& name); // false: it is still there, or never was
bool rename_item(AttrLibrary& library, const std::string& name, const std::string& new_name);
