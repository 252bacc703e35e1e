#pragma once

#include "tavolin/document/owned_cruiser.h"

#include <cstdint>
#include <functional>
#include <map>
#include <set>
#include <span>
#include <vector>

class FrameStack;
struct canvas;
struct cruiser;
struct layer;
struct picture;

// Layers stand over every frame of a movie that is shown, as they were left in another one. A frame gets each of them
// once, when it is first stored with it; later only those that were changed while it was shown, and of those that were
// painted on, only what was painted.

// How each visible layer looks where it stands, by its number.
using LayerLooks = std::map<uint64_t, uint64_t>;
LayerLooks looks_of_layers(canvas& document);

// What a stored frame has got.
struct FrameLayers {
    uint64_t newest = 0; // that there was, shown or hidden
    LayerLooks looks;    // as it got them
};

// What each painted layer makes of a frame that came, by its number.
struct PaintOverFrame {
    Rect place;
    Point corner;             // of its databases
    OwnedCruiser<layer> look; // null: memory ran out
};
std::map<uint64_t, PaintOverFrame> paint_over_frame(canvas& document);

// The frame that a document's pixels were read from, as it came.
struct FrameAsRead {
    FrameLayers layers;
    LayerLooks looks; // of all that stood over it
    std::map<uint64_t, PaintOverFrame> paint;
    OwnedCruiser<layer> pixels; // null: nothing stood over it
};

// What a frame gets of its document, row by row from the top.
class FrameRows
{
public:
    // Of a new frame nothing was read. Rows that were asked for are to be put into the one in memory.
    FrameRows(canvas& document, const FrameAsRead& read, FrameStack& frames);

    std::span<const uint32_t> Row(int v); // until the next one
    FrameLayers Layers() const;           // that it has then

private:
    struct Unchanged {
        std::set<uint64_t> all;     // since the frame came
        std::set<uint64_t> foreign; // those of them that it has otherwise, or not at all

        void Add(const FrameAsRead& read, uint64_t number);
    };
    void ReadNow(int v, std::vector<uint32_t>& row) const;
    void ReadAsItCame(int v, std::vector<uint32_t>& row, const std::function<bool(const cruiser&)>& is_left_out) const;
    void Read(int v, const Unchanged& unchanged, std::vector<uint32_t>& row);
    std::vector<size_t> PaintedPixels(int v);

    canvas& m_document;
    const FrameAsRead& m_read;
    FrameStack& m_frames;
    const LayerLooks m_looks;
    Unchanged m_unchanged;           // where layers were painted on
    Unchanged m_unpainted;           // elsewhere: those layers, too
    std::vector<uint64_t> m_painted; // layers
    std::vector<uint32_t> m_row, m_before, m_own, m_own_before, m_in_frame, m_stored;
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
