#include "tavolin/undo/undo_recorders.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/shape.h"
#include "tavolin/document/thumbnail_cache.h"
#include "tavolin/undo/undo_stack_entry.h"
#include "tavolin/upcalls/drawn_layers.h"

namespace
{

void add_bounds(Rect& changed, const Rect& part)
{
    if (changed == Rect{})
        changed = part;
    else
        MacUnionRect(&changed, &part, &changed);
}

class LayerPresence : public UndoChange
{
public:
    LayerPresence(cruiser* which, bool is_present) : m_object(which), m_place(place_of(*which)), m_present(is_present)
    {
    }
    ~LayerPresence() override
    {
        if (!m_present)
            release_cruiser(m_object);
    }

    void Swap(bool, Rect& changed) override
    {
        if (m_present) {
            m_place = place_of(*m_object);
            take_layer_out(*m_object);
        } else {
            put_layer(*m_object, m_place);
        }
        m_present = !m_present;
        add_bounds(changed, m_object->bounds);
    }

    bool ChangesStack() const override { return true; }

private:
    cruiser* const m_object;
    LayerPlace m_place;
    bool m_present;
};

class ChannelPresence : public UndoChange
{
public:
    ChannelPresence(mask_channel* which, bool is_present)
        : m_channel(which), m_before(which->prev), m_present(is_present)
    {
    }
    ~ChannelPresence() override
    {
        if (!m_present)
            dispose_mask_channel(m_channel);
    }

    void Swap(bool, Rect&) override
    {
        if (m_present) {
            m_before = m_channel->prev;
            list_remove(m_channel);
        } else {
            list_insert_after(m_before, m_channel);
        }
        m_present = !m_present;
        refresh_channels_palette();
    }

private:
    mask_channel* const m_channel;
    ListLink* m_before;
    bool m_present;
};

class LayerMove : public UndoChange
{
public:
    explicit LayerMove(cruiser* which) : m_object(which), m_place(place_of(*which)) {}

    void Swap(bool, Rect& changed) override
    {
        put_layer(*m_object, std::exchange(m_place, place_of(*m_object)));
        add_bounds(changed, m_object->bounds);
    }

    bool ChangesStack() const override { return true; }

private:
    cruiser* const m_object;
    LayerPlace m_place;
};

class LayerOffset : public UndoChange
{
public:
    LayerOffset(const canvas* holder, cruiser* which, int16_t dh, int16_t dv)
        : m_document(holder), m_object(which), m_h(dh), m_v(dv)
    {
    }

    void Swap(bool undo, Rect& changed) override
    {
        add_bounds(changed, m_object->bounds);
        offset_layer(m_document, m_object, undo ? -m_h : m_h, undo ? -m_v : m_v);
        add_bounds(changed, m_object->bounds);
    }

private:
    const canvas* const m_document;
    cruiser* const m_object;
    const int16_t m_h, m_v;
};

class GroupRefresh : public UndoChange
{
public:
    explicit GroupRefresh(cruiser_group* which) : m_group(which) {}
    void Swap(bool, Rect&) override { update_group_bounds(*m_group); }

private:
    cruiser_group* const m_group;
};

class LayerMaskChange : public UndoChange
{
public:
    LayerMaskChange(cruiser* layer_with_mask, layer_mask_channel* taken) : m_owner(layer_with_mask), m_held(taken) {}
    ~LayerMaskChange() override
    {
        if (m_held)
            dispose_detached_layer_mask(m_held);
    }

    void Swap(bool, Rect& changed) override
    {
        std::swap(m_owner->layer_mask, m_held);
        drop_masked_copy(*m_owner);
        refresh_channels_palette();
        add_bounds(changed, m_owner->bounds);
    }

private:
    cruiser* const m_owner;
    layer_mask_channel* m_held;
};

class PixelChange : public UndoChange
{
public:
    explicit PixelChange(std::unique_ptr<PixelSnapshot> kept) : m_snapshot(std::move(kept)) {}
    void Swap(bool, Rect& changed) override { m_snapshot->Swap(changed); }
    bool ChangesPixels() const override { return true; }
    int32_t ReleaseSnapshots() override { return m_snapshot->Release(); }

private:
    std::unique_ptr<PixelSnapshot> m_snapshot;
};

// Whether it is shown or locked has no steps.
class LayerBounds : public UndoChange
{
public:
    explicit LayerBounds(cruiser* which) : m_object(which), m_kept(which->bounds) {}

    void Swap(bool, Rect& changed) override
    {
        add_bounds(changed, m_object->bounds);
        std::swap(m_object->bounds, m_kept);
        forget_thumbnails(m_object);
        add_bounds(changed, m_object->bounds);
    }

private:
    cruiser* const m_object;
    Rect m_kept;
};

// Shown, hidden or locked since one of them came, so is the other one that takes its place.
class ReplacedLayer : public UndoChange
{
public:
    ReplacedLayer(cruiser& old, cruiser& made) : m_here(&made), m_away(&old), m_flags(made.flags) {}

    void Swap(bool, Rect&) override
    {
        const uint32_t changed = (m_here->flags ^ m_flags) & (cruiser_flag::hidden | cruiser_flag::locked);
        m_away->flags = (m_away->flags & ~changed) | (m_here->flags & changed);
        m_flags = m_away->flags;
        std::swap(m_here, m_away);
    }

private:
    cruiser *m_here, *m_away;
    uint32_t m_flags; // when it came
};

class ShapeAttributes : public UndoChange
{
public:
    explicit ShapeAttributes(shape* which) : m_object(which), m_kept(AttributesOf(*which)) {}

    void Swap(bool, Rect& changed) override
    {
        add_bounds(changed, m_object->bounds);
        const Attributes now = AttributesOf(*m_object);
        m_object->flags =
            (m_object->flags & ~(shape_flag::all | cruiser_flag::prints_as_pixels)) | (m_kept.flags & shape_flag::all);
        m_object->cap_and_join = m_kept.cap_and_join;
        m_object->fill_color = m_kept.fill_color;
        m_object->stroke_color = m_kept.stroke_color;
        m_object->stroke_width = m_kept.stroke_width;
        m_object->miter_limit = m_kept.miter_limit;
        m_object->flatness = m_kept.flatness;
        m_object->fill_opacity = m_kept.fill_opacity;
        m_object->stroke_opacity = m_kept.stroke_opacity;
        m_object->name = m_kept.name;
        m_kept = now;
        refresh_shape(*m_object);
        add_bounds(changed, m_object->bounds);
    }

private:
    struct Attributes {
        uint32_t flags;
        uint8_t cap_and_join;
        uint32_t fill_color, stroke_color;
        Fixed stroke_width, miter_limit;
        int16_t flatness;
        uint16_t fill_opacity, stroke_opacity;
        TNxStringUTF8 name;
    };
    static Attributes AttributesOf(const shape& from)
    {
        return {from.flags,       from.cap_and_join, from.fill_color,   from.stroke_color,   from.stroke_width,
                from.miter_limit, from.flatness,     from.fill_opacity, from.stroke_opacity, from.name};
    }

    shape* const m_object;
    Attributes m_kept;
};

} // namespace

void undo_entry_add_object(cruiser* object)
{
    undo_entry_add_change(std::make_unique<LayerPresence>(object, true));
}

void undo_entry_add_removed_layer(cruiser* object)
{
    if (!open_undo_step()) {
        take_layer_out(*object);
        release_cruiser(object);
        return;
    }
    auto change = std::make_unique<LayerPresence>(object, false);
    take_layer_out(*object);
    undo_entry_add_change(std::move(change));
}

void undo_entry_add_replaced_layer(cruiser& old, cruiser& made)
{
    undo_entry_add_change(std::make_unique<ReplacedLayer>(old, made));
    if (!is_container(old) || !is_container(made))
        return;
    const ListHead &parts = static_cast<cruiser_group&>(old).members,
                   &others = static_cast<cruiser_group&>(made).members;
    if (list_count(&parts) != list_count(&others))
        return;
    for (ListLink *part = parts.next, *other = others.next; part != &parts; part = part->next, other = other->next)
        undo_entry_add_replaced_layer(static_cast<cruiser&>(*part), static_cast<cruiser&>(*other));
}

void undo_entry_add_layer_move(cruiser* object)
{
    undo_entry_add_change(std::make_unique<LayerMove>(object));
}

void undo_entry_add_layer_offset(cruiser* object, int16_t h, int16_t v)
{
    if (undo_stack_entry* const step = open_undo_step())
        step->Add(std::make_unique<LayerOffset>(step->document, object, h, v));
}

void undo_entry_add_group_refresh(cruiser_group* group)
{
    undo_entry_add_change(std::make_unique<GroupRefresh>(group));
}

void undo_entry_add_layer_mask(cruiser* owner)
{
    undo_entry_add_change(std::make_unique<LayerMaskChange>(owner, nullptr));
}

void undo_entry_take_layer_mask(cruiser* owner)
{
    layer_mask_channel* const taken = std::exchange(owner->layer_mask, nullptr);
    undo_entry_add_change(std::make_unique<LayerMaskChange>(owner, taken));
}

void undo_entry_add_channel(mask_channel* channel)
{
    undo_entry_add_change(std::make_unique<ChannelPresence>(channel, true));
}

void undo_entry_take_channel(mask_channel* channel)
{
    auto change = std::make_unique<ChannelPresence>(channel, false);
    list_remove(channel);
    undo_entry_add_change(std::move(change));
}

void undo_entry_save_layer_pixels(const LayerPixelsToSave& what)
{
    const Rect whole = what.target->Whole();
    Rect area;
    if (!SectRect(&what.rect, &whole, &area))
        return;
    PlaneSet planes = valid_planes(*what.target);
    planes = {planes[0] && what.pixels, planes[1] && what.ink_colours, planes[2] && what.depth,
              planes[3] && what.digital_wet, false};
    std::unique_ptr<PixelSnapshot> snapshot = PixelSnapshot::Make(*what.target, planes, nullptr);
    if (what.alias_now)
        snapshot->Alias(area);
    undo_entry_add_change(std::make_unique<PixelChange>(std::move(snapshot)));
}

void undo_entry_save_layer_state(cruiser* object)
{
    undo_entry_add_change(std::make_unique<LayerBounds>(object));
}

void undo_entry_save_shape_attributes(shape* object)
{
    undo_entry_add_change(std::make_unique<ShapeAttributes>(object));
}
