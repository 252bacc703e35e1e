#pragma once

#include "tavolin/document/shape.h"

#include <vector>

// The outlines of a layer and of its holes as they were at some moment, with the colours that closing a path changes.
class OutlineState
{
public:
    explicit OutlineState(shape& layer);

    shape& Layer() const { return *m_layer; }
    void Exchange(); // with what they are now
    void Restore() const;

private:
    struct Kept {
        shape* outline;
        uint32_t flags;
        uint32_t fill_color, stroke_color;
        std::vector<ShapePoint> points;
    };
    shape* const m_layer;
    std::vector<Kept> m_kept;
};

// The newest step can go back: to the outlines of a layer that is about to change, or that has changed since.
void undo_entry_save_shape_outline(shape& layer);
void undo_entry_keep_shape_outline(OutlineState before);
