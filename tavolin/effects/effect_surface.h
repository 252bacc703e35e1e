#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <span>

struct canvas;

// Where an effect works: on the picture, or on the preview in its dialog. The effect cannot tell them apart.
//
// Pixels are 0xTTRRGGBB, TT = 0 opaque; in a document without layers TT is always 0. Places are those of the picture
// that the effect changes. When a channel, a mask or the transparency of a layer is edited, its values come as greys.
class EffectSurface
{
public:
    virtual ~EffectSurface() = default;

    const Rect& Area() const { return m_area; }     // the pixels to change
    const Rect& Whole() const { return m_whole; }   // the pixels that there are
    Point Origin() const { return m_origin; }       // of these places in the document
    canvas* Document() const { return m_document; } // whose channels and size count; null: a picture to look at only

    // From any thread. Reading gives what was written before: effects that mix neighbours take an EffectCopy first.
    // Pixels have to lie within the whole.
    virtual void Read(int v, int h, std::span<uint32_t> pixels) const = 0;

    // From any thread, within the area. What is not selected stays as it is. `pixels` may be changed on the way.
    virtual void Write(int v, int h, std::span<uint32_t> pixels) = 0;

    // From 0 to 1, on the thread that started the effect. False: the painter wants to stop.
    virtual bool Progress(float fraction) = 0;

    virtual bool IsPreview() const = 0;

    virtual bool HasTransparency() const { return false; } // clear pixels have no colour, and colour may spread there

    // The heights of thick paint, as colours that can be moved and mixed. It belongs to the surface. Null: there is no
    // such paint, or it stays where it is.
    virtual EffectSurface* Relief() { return nullptr; }

protected:
    EffectSurface(canvas* document, const Rect& area, const Rect& whole, Point origin)
        : m_document(document), m_area(area), m_whole(whole), m_origin(origin)
    {
    }

    canvas* const m_document;
    const Rect m_area, m_whole;
    const Point m_origin;
};

Rect with_margin(const Rect& area, int margin); // on all sides

// An effect: changes the area of a surface. False: it was stopped, and all goes back to what it was.
using EffectWork = std::function<bool(EffectSurface& surface)>;

// For effects that carry paint to other places: they take its relief along.
EffectWork with_relief(const EffectWork& carry);

// A row of the area.
struct EffectRow {
    int v, h; // of the first pixel
    std::span<uint32_t> pixels;
};

// Changes the area row by row, on all threads; the order of the rows is open.
bool change_rows(EffectSurface& surface, const std::function<void(const EffectRow& row)>& change);

// For rows that are not read before: `make` fills them.
bool make_rows(EffectSurface& surface, const std::function<void(const EffectRow& row)>& make);

// For work that leaves the surface as it is: its pixels are neither read nor written.
bool use_rows(EffectSurface& surface, const std::function<void(const EffectRow& row)>& use);

// Does the area in pieces of at most `tile_side` pixels a side, on all threads, for effects that need what lies around
// each piece near at hand.
constexpr int tile_side = 128;
bool change_tiles(EffectSurface& surface, const std::function<void(const Rect& tile)>& change);

// For effects where every pixel depends on its own colour alone.
template <class Change>
bool change_pixels(EffectSurface& surface, const Change& change)
{
    return change_rows(surface, [&change](const EffectRow& row) {
        for (uint32_t& pixel : row.pixels)
            pixel = change(pixel);
    });
}

// The pixels around the area before the effect changes them, for effects that mix or move them.
class EffectCopy
{
public:
    EffectCopy(const EffectSurface& surface, int margin); // of the area, as far as there are pixels
    EffectCopy(const EffectSurface& surface, const Rect& part);

    const Rect& Bounds() const { return m_bounds; }
    int Width() const { return m_bounds.right - m_bounds.left; }

    // From Bounds().left on. Behind every pixel another one can be read, even if it means nothing.
    uint32_t* Row(int v) { return &m_pixels[size_t(v - m_bounds.top) * size_t(Width())]; }
    const uint32_t* Row(int v) const { return const_cast<EffectCopy*>(this)->Row(v); }
    uint32_t At(int v, int h) const; // beyond the bounds: the nearest one

    // As many as `buffer` has, from a place on; it takes them where they do not lie side by side.
    const uint32_t* Run(int v, int h, std::span<uint32_t> buffer) const;

private:
    Rect m_bounds;
    std::unique_ptr<uint32_t[]> m_pixels;
};
