#pragma once

#include "tavolin/document/owned_cruiser.h"

#include <cstdint>
#include <functional>
#include <map>
#include <set>
#include <span>
#include <vector>

struct canvas;
struct cruiser;
struct layer;
struct picture;

// Layers stand over every frame of a movie that is shown, as they were left in another one. A frame gets each of them
// once, when it is first stored with it; later only those that were changed while it was shown.

// How each visible layer looks where it stands, by its number.
using LayerLooks = std::map<uint64_t, uint64_t>;
LayerLooks looks_of_layers(canvas& document);

// What a stored frame has got.
struct FrameLayers {
    uint64_t newest = 0; // that there was, shown or hidden
    LayerLooks looks;    // as it got them
};

// The frame that a document's pixels were read from, as it came.
struct FrameAsRead {
    FrameLayers layers;
    LayerLooks looks;           // of all that stood over it
    OwnedCruiser<layer> pixels; // null: nothing did
};

// What a frame gets of its document, row by row from the top.
class FrameRows
{
public:
    FrameRows(canvas& document, const FrameAsRead& read); // of a new frame nothing was read

    std::span<const uint32_t> Row(int v); // until the next one
    FrameLayers Layers() const;           // that it has then

private:
    void ReadNow(int v, std::vector<uint32_t>& row) const;
    void ReadAsItCame(int v, std::vector<uint32_t>& row) const;

    canvas& m_document;
    const FrameAsRead& m_read;
    const LayerLooks m_looks;
    std::set<uint64_t> m_unchanged; // since the frame came
    std::set<uint64_t> m_foreign;   // those of them that it has otherwise, or not at all
    std::vector<uint32_t> m_row, m_before, m_own, m_own_before, m_stored;
};

// Hides some layers, for as long as it lives.
class LayersLeftOut
{
public:
    LayersLeftOut(canvas& document, const std::function<bool(const cruiser&)>& is_left_out);
    ~LayersLeftOut();
    LayersLeftOut(const LayersLeftOut&) = delete;
    LayersLeftOut& operator=(const LayersLeftOut&) = delete;

private:
    std::vector<cruiser*> m_hidden;
};

// Gives each of two pictures the other's pixels, relief and wet paint.
void exchange_paint(picture& one, picture& other);
