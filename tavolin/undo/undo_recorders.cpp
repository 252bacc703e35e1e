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
    LayerPresence(cruiser* which, bool is_present) : object(which), place(place_of(*which)), present(is_present) {}
    ~LayerPresence() override
    {
        if (!present)
            release_cruiser(object);
    }

    void Swap(bool, Rect& changed) override
    {
        if (present) {
            place = place_of(*object);
            take_layer_out(*object);
        } else {
            put_layer(*object, place);
        }
        present = !present;
        add_bounds(changed, object->bounds);
    }

    bool ChangesStack() const override { return true; }

private:
    cruiser* const object;
    LayerPlace place;
    bool present;
};

class ChannelPresence : public UndoChange
{
public:
    ChannelPresence(mask_channel* which, bool is_present) : channel(which), before(which->prev), present(is_present) {}
    ~ChannelPresence() override
    {
        if (!present)
            dispose_mask_channel(channel);
    }

    void Swap(bool, Rect&) override
    {
        if (present) {
            before = channel->prev;
            list_remove(channel);
        } else {
            list_insert_after(before, channel);
        }
        present = !present;
        refresh_channels_palette();
    }

private:
    mask_channel* const channel;
    ListLink* before;
    bool present;
};

class LayerMove : public UndoChange
{
public:
    explicit LayerMove(cruiser* which) : object(which), place(place_of(*which)) {}

    void Swap(bool, Rect& changed) override
    {
        put_layer(*object, std::exchange(place, place_of(*object)));
        add_bounds(changed, object->bounds);
    }

    bool ChangesStack() const override { return true; }

private:
    cruiser* const object;
    LayerPlace place;
};

class LayerOffset : public UndoChange
{
public:
    LayerOffset(const canvas* holder, cruiser* which, int16_t dh, int16_t dv)
        : document(holder), object(which), h(dh), v(dv)
    {
    }

    void Swap(bool undo, Rect& changed) override
    {
        add_bounds(changed, object->bounds);
        offset_layer(document, object, undo ? -h : h, undo ? -v : v);
        add_bounds(changed, object->bounds);
    }

private:
    const canvas* const document;
    cruiser* const object;
    const int16_t h, v;
};

class GroupRefresh : public UndoChange
{
public:
    explicit GroupRefresh(cruiser_group* which) : group(which) {}
    void Swap(bool, Rect&) override { update_group_bounds(*group); }

private:
    cruiser_group* const group;
};

class LayerMaskChange : public UndoChange
{
public:
    LayerMaskChange(cruiser* layer_with_mask, layer_mask_channel* taken) : owner(layer_with_mask), held(taken) {}
    ~LayerMaskChange() override
    {
        if (held)
            dispose_detached_layer_mask(held);
    }

    void Swap(bool, Rect& changed) override
    {
        std::swap(owner->layer_mask, held);
        drop_masked_copy(*owner);
        refresh_channels_palette();
        add_bounds(changed, owner->bounds);
    }

private:
    cruiser* const owner;
    layer_mask_channel* held;
};

class PixelChange : public UndoChange
{
public:
    explicit PixelChange(std::unique_ptr<PixelSnapshot> kept) : snapshot(std::move(kept)) {}
    void Swap(bool, Rect& changed) override { snapshot->Swap(changed); }
    bool ChangesPixels() const override { return true; }
    int32_t ReleaseSnapshots() override { return snapshot->Release(); }

private:
    std::unique_ptr<PixelSnapshot> snapshot;
};

class LayerState : public UndoChange
{
public:
    explicit LayerState(cruiser* which) : object(which), kept(StateOf(*which)) {}

    void Swap(bool, Rect& changed) override
    {
        add_bounds(changed, object->bounds);
        const State now = StateOf(*object);
        object->flags = kept.flags;
        object->carried_value = kept.carried_value;
        object->origin_h = kept.origin_h;
        object->origin_v = kept.origin_v;
        object->bounds = kept.bounds;
        forget_thumbnails(object);
        kept = now;
        add_bounds(changed, object->bounds);
    }

private:
    struct State {
        uint32_t flags, carried_value;
        int16_t origin_h, origin_v;
        Rect bounds;
    };
    static State StateOf(const cruiser& from)
    {
        return {from.flags, from.carried_value, from.origin_h, from.origin_v, from.bounds};
    }

    cruiser* const object;
    State kept;
};

class ShapeAttributes : public UndoChange
{
public:
    explicit ShapeAttributes(shape* which) : object(which), kept(AttributesOf(*which)) {}

    void Swap(bool, Rect& changed) override
    {
        add_bounds(changed, object->bounds);
        const Attributes now = AttributesOf(*object);
        object->flags =
            (object->flags & ~(shape_flag::all | cruiser_flag::prints_as_pixels)) | (kept.flags & shape_flag::all);
        object->cap_and_join = kept.cap_and_join;
        object->fill_color = kept.fill_color;
        object->stroke_color = kept.stroke_color;
        object->stroke_width = kept.stroke_width;
        object->miter_limit = kept.miter_limit;
        object->flatness = kept.flatness;
        object->fill_opacity = kept.fill_opacity;
        object->stroke_opacity = kept.stroke_opacity;
        object->name = kept.name;
        kept = now;
        refresh_shape(*object);
        add_bounds(changed, object->bounds);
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

    shape* const object;
    Attributes kept;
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
    undo_entry_add_change(std::make_unique<LayerState>(object));
}

void undo_entry_save_shape_attributes(shape* object)
{
    undo_entry_add_change(std::make_unique<ShapeAttributes>(object));
}
