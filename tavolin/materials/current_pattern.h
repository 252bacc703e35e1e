#pragma once

#include "bristlon/host/picture.h"
#include "platform/toolbox/types.h"

#include <string>
#include <vector>

struct canvas;
struct LibraryItemPlace;
struct picture;

// The pattern that fills and cloning brushes paint with: an item of the pattern libraries, whose picture repeats in all
// directions. Choosing one makes it the clone source. Scripts know of every choice and change.

picture* get_current_pattern(); // null: none was chosen yet
picture* tiled_picture();       // a document that was made the pattern, while it is cloned, else the current pattern
const std::string& get_current_pattern_name(); // as the library has it
const LibraryItemPlace& current_pattern_place();

std::vector<std::string> pattern_names(); // those of the painter's own library first

// Both libraries may have a pattern of a name: lists tell which one they mean. False: it is not there.
bool select_pattern_entry(const LibraryItemPlace& item, bool keep_clone_source = false);
bool select_pattern_by_name(const std::string& name, bool keep_clone_source = false);
bool ensure_pattern(bool keep_clone_source = false);   // the one in use, else the first
void forget_pattern();                                 // when the program ends
void current_pattern_renamed(const std::string& name); // in its library; empty: it was deleted, the first follows

// How the tiles lie: at another size than the library has them, and each row or column of them moved on by a part of a
// tile, the latter of the `tiled_picture`. While a control is dragged nothing is recorded; it calls the last two in the
// end.
Fixed get_pattern_scale();
Fixed get_pattern_offset_fraction();
WrapKind current_pattern_type();
void set_pattern_scale(Fixed scale);
void set_pattern_offset(Fixed fraction);
void set_pattern_type(WrapKind type); // records the change
void record_pattern_scale();
void record_pattern_options();

// The same of the current pattern, whatever is cloned.
struct PatternTiles {
    WrapKind type = WrapKind::Plain;
    Fixed offset = 0; // part of a tile

    friend bool operator==(const PatternTiles&, const PatternTiles&) = default;
};
PatternTiles get_pattern_tiles();
void set_pattern_tiles(const PatternTiles& tiles);

// A picture whose tiles are moved on by a part of their width or height.
void set_wrap_shift(picture& pattern, WrapKind type, Fixed fraction);

void make_clone_source(picture& source);
void clone_from_pattern(); // the painter's choice, with its records

// The document that shows the tile of the current pattern, to be painted on.
void check_out_pattern_document();
