#pragma once

#include "platform/windows/handles.h"
#include "tavolin/palettes/palette_table.h"

#include <array>
#include <optional>
#include <span>
#include <vector>

// Where palettes stand, as plain data: closed ones keep their places. Columns stand at the left and right edges of the
// main window, rows above and below the documents, further stacks float. Lengths that are kept count at scale 1.

struct PlacedPalette {
    PaletteId id;
    int height = 0;      // that the painter gave it; 0: its own
    bool folded = false; // to its title
    int rank = 0;        // where there is no room for all, those opened last stay open
};

struct PaletteStack {
    std::vector<PlacedPalette> palettes; // below each other; in a row beside each other
    int width = 0;                       // 0: the usual one
    POINT corner = {0, 0};               // of a floating one, in the main window
};

enum class PaletteEdge : uint8_t { Left, Top, Right, Bottom };

struct PaletteArrangement {
    std::array<std::vector<PaletteStack>, 4> docked; // by edge, from there inwards
    std::vector<PaletteStack> floating;              // the last one lies in front

    std::vector<PaletteStack>& At(PaletteEdge edge) { return docked[size_t(edge)]; }
    const std::vector<PaletteStack>& At(PaletteEdge edge) const { return docked[size_t(edge)]; }

    PlacedPalette* Find(PaletteId id);                                  // null: it has no place yet
    PaletteStack* StackOf(PaletteId id);                                // likewise
    std::vector<PlacedPalette> TakeOut(std::span<const PaletteId> ids); // with the stacks that this empties
    int HighestRank() const;
};

// As at the first start. Palettes that it does not know join it at the right, or float when that is too narrow for
// them.
PaletteArrangement usual_arrangement();
void add_to_arrangement(PaletteArrangement& arrangement, PaletteId id, PaletteShape shape, int usual_width = 0);

// --- Places

// What the arithmetic asks about palettes; in pixels.
class PaletteSizes
{
public:
    virtual ~PaletteSizes() = default;
    virtual bool IsShown(PaletteId id) const = 0;
    virtual PaletteShape Shape(PaletteId id) const = 0;
    virtual int HeightFor(PaletteId id, int width) const = 0;
    virtual int LeastHeight(PaletteId id) const = 0;
    virtual int WidthFor(PaletteId id, int height) const = 0;
    virtual int UsualWidth(PaletteId /*id*/) const { return 0; } // of one that floats; 0: a column's
    virtual std::vector<RECT> SeenParts() const { return {}; }   // what each monitor shows of the main window
};

struct PalettePlace {
    PaletteId id;
    std::optional<PaletteEdge> edge; // none: it floats
    RECT title;                      // above the content; in rows a grip at its left
    RECT content;                    // empty: folded
    bool fills_column;               // nothing stands below it, and it has the rest of the height
};

struct PalettePlaces {
    std::vector<PalettePlace> palettes; // those shown, the frontmost last
    RECT documents;                     // what they leave free
};
PalettePlaces place_palettes(const PaletteArrangement& arrangement, const RECT& inside, const PaletteSizes& sizes);

RECT whole_place(const PalettePlace& place); // title and content

// Before one leaves: the room that it frees is for those that wait, but not at the cost of those that are open.
void prefer_open_palettes(PaletteArrangement& arrangement, const PalettePlaces& places);

// --- Moving

enum class PaletteLanding : uint8_t {
    Nowhere,     // they stay where they are
    Floating,    // at the corner
    Before,      // the neighbour, in its stack
    Behind,      //
    OutsideOf,   // a stack of their own between the neighbour's and the edge
    InsideOf,    // … and the documents
    BesidePaper, // next to the documents, at an edge
};
struct PaletteDrop {
    PaletteLanding landing = PaletteLanding::Nowhere;
    PaletteId neighbour = {};
    PaletteEdge edge = PaletteEdge::Left;
    POINT corner = {0, 0}; // in pixels

    bool operator==(const PaletteDrop&) const = default;
};

// What a release of the mouse means for the palettes that it drags, all of one shape. `held`: where they are now.
PaletteDrop drop_at(const PalettePlaces& places, std::span<const PaletteId> dragged, const PaletteSizes& sizes,
                    POINT mouse, const RECT& held);
void apply_drop(PaletteArrangement& arrangement, std::span<const PaletteId> dragged, const PaletteDrop& drop);
