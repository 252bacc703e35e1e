#pragma once

#include "tavolin/effects/effect_surface.h"

#include <functional>

// What effects that look around each pixel see beyond the edges of the picture: in a pattern the next tile; else what a
// layer holds there, as long as that is about as dense as at the edge; and farther out that or the nearest pixel of the
// picture, whichever is less clear. Where a layer ends within the picture, it is clear.

// Which pictures go on at their opposite edge: patterns, or all.
enum class Edges { OfDocument, Repeated };

// An effect that looks around. It runs on the picture as a `SeenSurface`. What a layer holds beyond the picture changes
// by itself, and sees nothing but the layer; so `work` may get several surfaces, and finds before whatever depends on
// all of the area.
EffectWork with_surroundings(const EffectWork& work, Edges edges = Edges::OfDocument);

// The part of a surface that lies within the picture. It has pixels beyond the edges as far as they count: where its
// whole ends, its outermost ones go on.
class SeenSurface : public EffectSurface
{
public:
    explicit SeenSurface(EffectSurface& all, Edges edges = Edges::OfDocument);

    void Read(int v, int h, std::span<uint32_t> pixels) const override; // of any place
    void Write(int v, int h, std::span<uint32_t> pixels) override { m_all.Write(v, h, pixels); }
    bool Progress(float fraction) override { return m_all.Progress(fraction); }
    bool IsPreview() const override { return m_all.IsPreview(); }
    bool HasTransparency() const override { return m_all.HasTransparency(); }
    EffectSurface* Relief() override;

private:
    void ReadBeyond(int v, int h, std::span<uint32_t> pixels) const;
    void ReadNearest(int v, int h, std::span<uint32_t> pixels) const;

    EffectSurface& m_all;
    const Edges m_edges;
    const Rect m_picture, m_as_held;
    std::unique_ptr<EffectSurface> m_relief;
};

Rect picture_in(const EffectSurface& surface); // in its places; without a document, all of it
bool is_in_pattern(const EffectSurface& surface);

// The area, and so many pixels more beyond those of its sides that lie on an edge of the picture and do not end there.
Rect area_over_edges(const EffectSurface& surface, int margin);

// How far colours of a layer go that spread. In a pattern they come back at the opposite edge; paint that nothing but
// the edge of the picture cuts off stays within it.
Rect spread_on_layer(const EffectSurface& layer, const Rect& spread);

// For what else counts around each pixel, such as the paper: a row as it lies in a pattern, piece by piece, and in
// other pictures as it is. `use` gets the place of a piece, how many pixels come before it, and how many it has.
using UseRun = std::function<void(int v, int h, int before, int count)>;
void for_each_repeated_run(const EffectSurface& surface, int v, int h, int count, const UseRun& use);
