#pragma once

#include "tavolin/cloning/faded_edges.h"
#include "tavolin/effects/colour_statistics.h"

#include <cstdint>
#include <optional>

struct canvas;
struct cruiser;

// A picture made ready to be painted over: its colours, its details and its edges. The painter tries values until it
// looks right. Every try begins with the picture as it was, and all of them are one step of Undo; whatever else is done
// in between, the last one stays.

struct UnderpaintingValues {
    double brightness = 50, contrast = 50; // 0 to 100
    double hue = 0;                        // a part of the colour circle
    double saturation = 0, value = 0;      // see ColourAdjustment
    double smart_blur = 0;                 // 1 is strong

    bool operator==(const UnderpaintingValues& other) const; // to a hundredth
};

class Underpainting
{
public:
    // What is tried next; Refresh shows it.
    UnderpaintingValues values;
    int16_t scheme = 0;                            // 0 none; see colour_schemes.h
    canvas* model = nullptr;                       // a document whose colours the picture takes over instead
    std::optional<ColourStatistics> model_colours; // the same, as scripts tell it
    FadedEdge edge = FadedEdge::None;
    double edge_amount = 0.25; // 0 to 1

    void Refresh();
    void Commit(); // the picture stays as it is now
    void Revert(); // as it was before the first try

    // Where paintings are made from photographs, it is these that are made ready: each time anew from the source image,
    // so that there is nothing to commit.
    void Prepare(canvas& source) const;
    bool ChangesPicture() const { return ChangesColours() || FadesEdges(); }

    // Changes what the painter edits, as one step of Undo. False: nothing has changed.
    bool Apply() const;

    bool IsPending() const; // the last try can still change
    void Settle();          // forgets the values of a try that is final by now

private:
    bool ChangesColours() const;
    bool FadesEdges() const;
    void Forget();

    // Of the last try
    const canvas* m_document = nullptr;
    const cruiser* m_layer = nullptr;
    uint64_t m_step = 0;        // in the document's history
    bool m_is_recorded = false; // by the painter
};
Underpainting& get_underpainting();

// Whether there are pixels to prepare: no mask, no group, nothing locked.
bool can_prepare_underpainting();

// --- Commands
void commit_underpainting();
void revert_underpainting();
