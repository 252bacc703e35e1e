#pragma once

#include "tavolin/materials/attribute_library.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

// Patterns and nozzles come from two libraries at a time: one that is shipped or that the painter opened, and one of
// the painter's own, which takes what is added. Items are listed from the painter's library first and looked up in the
// other one first. Only the painter exchanges one: whatever a script names besides is read for that item alone.
struct LibraryPair {
    std::shared_ptr<AttrLibrary> base;
    std::shared_ptr<AttrLibrary> user;
    std::wstring name; // of the base library's file: scripts know it by that
};

enum class MaterialKind { Patterns, Nozzles };
const LibraryPair& material_libraries(MaterialKind kind);

// The default pair. The painter's library is made when it is missing. False, and nothing changed, without a shipped
// one.
bool use_default_material_library(MaterialKind kind);

// Another base library. It comes back at the next start.
bool open_material_library(MaterialKind kind, const std::wstring& path);
bool open_default_material_library(MaterialKind kind); // and again the default one from the next start on
bool run_open_material_library(MaterialKind kind);     // asks which

// Start-up step: the pair as it was used last.
bool open_last_material_library(MaterialKind kind);
void close_material_libraries();

struct LibraryItemPlace {
    std::shared_ptr<AttrLibrary> library; // null: none has it
    std::string name;

    friend bool operator==(const LibraryItemPlace&, const LibraryItemPlace&) = default;
};
std::vector<std::shared_ptr<AttrLibrary>> listed_material_libraries(MaterialKind kind); // the painter's own first
std::vector<LibraryItemPlace> list_material_items(MaterialKind kind);
LibraryItemPlace find_material_item(MaterialKind kind, const std::string& name);    // for who knows no more, as scripts
LibraryItemPlace own_material_item(MaterialKind kind, const std::string& name);     // of the painter's library
LibraryItemPlace shipped_material_item(MaterialKind kind, const std::string& name); // whichever libraries are open

// Scripts name an item and its library, which may be any of the painter's folder. An item of the painter's own that has
// the name of another one tells so.
inline constexpr char own_library_in_scripts[] = "Own";
std::string library_in_scripts(MaterialKind kind, const LibraryItemPlace& item);
LibraryItemPlace find_scripted_item(MaterialKind kind, const std::string& library, const std::string& name,
                                    const LibraryItemPlace& in_use = {}); // its library may be open no longer

// The library that the image portfolio keeps; null when it cannot be opened.
std::shared_ptr<AttrLibrary> portfolio_library();
bool use_portfolio_library(const std::wstring& path);  // until the program ends; false, and the present one stays
bool open_portfolio_library(const std::wstring& path); // it comes back at the next start
void portfolio_changed();                              // by the painter, or a script: one of its items
