#pragma once

#include "tavolin/document/owned_cruiser.h"

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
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
// painted on, only what was painted. Moved ones get in whole, and so do those that had an effect.

// How a visible layer looks by itself, where it stands.
struct LayerLook {
    uint64_t sum = 0;    // of its pixels, their heights and its method
    uint32_t method = 0; // with its opacity
    uint32_t effects = 0;
    Rect place = {};
    Point corner = {};          // of its databases
    OwnedCruiser<layer> pixels; // of a painted one, coloured by their heights; null: memory ran out
};
using LayerLooks = std::map<uint64_t, std::shared_ptr<const LayerLook>>; // by the layer's number

// The looks of a movie's layers. To read them takes long: they are kept until the document changes.
class KnownLooks
{
public:
    const LayerLooks& Of(canvas& document);

private:
    LayerLooks m_looks;
    std::optional<uint64_t> m_change; // the document's last one, when they were read
};

// What a stored frame has got.
struct FrameLayers {
    uint64_t newest = 0;               // that there was, shown or hidden
    std::map<uint64_t, uint64_t> sums; // of the looks, as it got them
};

// The frame that a document's pixels were read from, as it came.
struct FrameAsRead {
    FrameLayers layers;
    LayerLooks looks;           // of all that stood over it
    OwnedCruiser<layer> pixels; // null until it is to be stored again, and where nothing stood over it
};

// What a frame gets of its document, row by row from the top.
class FrameRows
{
public:
    // Of a new frame nothing was read. Rows that were asked for are to be put into the one in memory.
    FrameRows(canvas& document, const FrameAsRead& read, const LayerLooks& looks, FrameStack& frames);

    std::span<const uint32_t> Row(int v); // until the next one
    FrameLayers Layers() const;           // that it has then

private:
    struct Unchanged {
        std::set<uint64_t> all;     // since the frame came
        std::set<uint64_t> foreign; // those of them that it has otherwise, or not at all

        void Add(uint64_t number, bool is_foreign);
    };
    struct Painted {
        const LayerLook& before;
        const LayerLook& now;
    };
    void ReadNow(int v, std::vector<uint32_t>& row) const;
    void ReadAsItCame(int v, const Unchanged& unchanged, std::vector<uint32_t>& row) const;
    void Read(int v, const Unchanged& unchanged, std::vector<uint32_t>& row);
    std::vector<size_t> PaintedPixels(int v);
    bool IsAsItCame(int v);

    canvas& m_document;
    const FrameAsRead& m_read;
    const LayerLooks m_looks;
    FrameStack& m_frames;
    Unchanged m_unchanged;          // where layers were painted on
    Unchanged m_unpainted;          // elsewhere: those layers, too
    std::vector<Painted> m_painted; // layers
    std::vector<size_t> m_painted_above;
    bool m_may_rest = false; // where nothing was painted the frame stays as it is
    std::vector<uint32_t> m_row, m_before, m_own, m_own_before, m_in_frame, m_stored;
};

bool is_thick(const cruiser& item); // a layer with relief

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

// The same, for as long as it lives.
class ExchangedPaint
{
public:
    ExchangedPaint(picture& one, picture& other) : m_one(one), m_other(other) { exchange_paint(m_one, m_other); }
    ~ExchangedPaint() { exchange_paint(m_one, m_other); }
    ExchangedPaint(const ExchangedPaint&) = delete;
    ExchangedPaint& operator=(const ExchangedPaint&) = delete;

private:
    picture& m_one;
    picture& m_other;
};
