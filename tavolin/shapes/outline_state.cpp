#include "tavolin/shapes/outline_state.h"

#include "tavolin/document/rects.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/undo/undo_changes.h"

#include <memory>
#include <utility>

namespace
{

class OutlineChange : public UndoChange
{
public:
    explicit OutlineChange(OutlineState before) : m_other(std::move(before)) {}

    void Swap(bool, Rect& changed) override
    {
        const Rect before = m_other.Layer().bounds;
        m_other.Exchange();
        const Rect both = united_rects(before, m_other.Layer().bounds);
        changed = changed == Rect{} ? both : united_rects(changed, both);
    }

private:
    OutlineState m_other;
};

} // namespace

OutlineState::OutlineState(shape& layer) : m_layer(&layer)
{
    for_each_outline(layer, [this](shape& outline) {
        m_kept.push_back({&outline, outline.flags, outline.fill_color, outline.stroke_color, outline.points});
    });
}

void OutlineState::Exchange()
{
    for (Kept& kept : m_kept) {
        const uint32_t flags = kept.outline->flags;
        kept.outline->flags = (flags & ~shape_flag::all) | (kept.flags & shape_flag::all);
        kept.flags = flags;
        std::swap(kept.outline->fill_color, kept.fill_color);
        std::swap(kept.outline->stroke_color, kept.stroke_color);
        std::swap(kept.outline->points, kept.points);
    }
    refresh_shape(*m_layer);
}

void OutlineState::Restore() const
{
    for (const Kept& kept : m_kept) {
        kept.outline->flags = kept.flags;
        kept.outline->fill_color = kept.fill_color;
        kept.outline->stroke_color = kept.stroke_color;
        kept.outline->points = kept.points;
    }
    refresh_shape(*m_layer);
}

void undo_entry_save_shape_outline(shape& layer)
{
    undo_entry_add_change(std::make_unique<OutlineChange>(OutlineState(layer)));
}

void undo_entry_keep_shape_outline(OutlineState before)
{
    undo_entry_add_change(std::make_unique<OutlineChange>(std::move(before)));
}
