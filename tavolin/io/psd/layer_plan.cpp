#include "tavolin/io/psd/layer_plan.h"

#include "tavolin/base/texts/string_lists.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/layer_combine.h"
#include "tavolin/document/compositing/masked_copy.h"
#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/shape.h"
#include "tavolin/io/psd/methods.h"
#include "tavolin/layers/layer_flattening.h"
#include "tavolin/layers/look_in_place.h"
#include "tavolin/layers/part_masks.h"
#include "tavolin/layers/shown_item.h"
#include "tavolin/shapes/shape_drawing.h"
#include "tavolin/text/text_conversion.h"
#include "tavolin/text/text_object.h"

#include <algorithm>

namespace
{

constexpr int16_t background_name = 413, shadow_name = 259;
constexpr uint32_t longest_shadow_name = 62;

class layer_planner
{
public:
    explicit layer_planner(canvas& document) : document_(document), fitted_(document)
    {
        psd_record& background = Add(psd_record::kind::background, document);
        get_ind_string_utf8(background.name, 1, background_name);
        background.pixels = &document;
        background.area = document.bounds;
        for (cruiser& item : list_members<cruiser>(document.members))
            if (item.type == CruiserType::Group)
                AddGroup(static_cast<cruiser_group&>(item));
            else
                AddItem(item);
    }

    std::optional<psd_layer_plan> Take()
    {
        if (!complete_)
            return {};
        for (const psd_record& record : plan_.records)
            plan_.own.push_back(OwnOf(record));
        return std::move(plan_);
    }

private:
    psd_record& Add(psd_record::kind what, const cruiser& item)
    {
        psd_record& record = plan_.records.emplace_back(psd_record{what, next_id_++, item.name, item.IsHidden()});
        record.item = &item;
        return record;
    }

    // Here, a hidden group may hold layers that are shown; elsewhere it hides them.
    static bool HidesAll(const cruiser& item)
    {
        return item.IsHidden() &&
               (!is_container(item) ||
                std::ranges::all_of(list_members<cruiser>(static_cast<const cruiser_group&>(item).members), HidesAll));
    }

    // The record at the end has the lower number.
    void AddGroup(cruiser_group& group)
    {
        const uint32_t id = next_id_++;
        const bool hidden = HidesAll(group);
        Add(psd_record::kind::group_start, group).hidden = hidden;
        const size_t first = plan_.records.size();
        AddMembers(group);
        for (size_t i = first; i < plan_.records.size(); i++)
            plan_.records[i].is_hidden_by_group = hidden;
        psd_record& end = Add(psd_record::kind::group_end, group);
        end.hidden = hidden;
        end.open = group.open;
        end.id = id;
        next_id_--;
    }

    // Groups inside a group give only their members.
    void AddMembers(cruiser_group& group)
    {
        for (cruiser& item : list_members<cruiser>(group.members))
            if (item.type == CruiserType::Group)
                AddMembers(static_cast<cruiser_group&>(item));
            else
                AddItem(item);
    }

    void AddItem(cruiser& item)
    {
        const size_t first = plan_.records.size();
        AddLook(item);
        if (plan_.records.size() > first && IsNearlyTheSame(item))
            AddDrawing(item, first);
        if (item.type == CruiserType::Image) // what floats on it has an opacity and a method of its own
            for (cruiser& floater : list_members<cruiser>(static_cast<picture&>(item).members))
                AddItem(floater);
    }

    // What lies behind a mask, and letters with their shadow inside, are one layer here.
    bool IsNearlyTheSame(const cruiser& item) const
    {
        if (item.type != CruiserType::Shape && item.type != CruiserType::Text)
            return false;
        if (!std::ranges::all_of(methods_of_item(item), psd_keeps_method))
            return true;
        return (item.layer_mask && item.layer_mask->mask_enabled) ||
               (item.type == CruiserType::Text && HasShadowInside(static_cast<const text_cruiser&>(item)));
    }

    static bool HasShadowInside(const text_cruiser& item)
    {
        return has_shadow(*item.text) && item.text->style.shadow_method == TextShadow::Inside;
    }

    void AddDrawing(cruiser& item, size_t first)
    {
        psd_drawing drawing = {first, plan_.records.size(), {}};
        const auto add = [&](const layer& part) {
            psd_record& record = drawing.layers.emplace_back(plan_.records[first]);
            record.name = item.name;
            record.pixels = &part;
            record.mask = item.layer_mask;
            record.area = AreaOf(part);
            record.is_own = true;
        };
        const ShownItem shown(item, item.IsHidden());
        const cruiser* copy = current_masked_copy(document_, item);
        const bool is_masked = copy != nullptr;
        for (; copy; copy = copy->masked_copy)
            add(static_cast<const layer&>(*copy));
        if (!is_masked)
            for (layer* const part : parts_of_drawing(item))
                if (part) {
                    plan_.rendered.emplace_back(part);
                    add(*part);
                }
        if (!drawing.layers.empty())
            plan_.drawings.push_back(std::move(drawing));
    }

    void AddLook(cruiser& item)
    {
        if (!std::ranges::all_of(methods_of_item(item), psd_keeps_method) && !is_empty_rect(bounds_of_all(item)))
            AddNormalPaint(item);
        else if (item.type == CruiserType::Shape)
            AddShape(static_cast<const shape&>(item));
        else if (item.type == CruiserType::Text)
            AddText(static_cast<const text_cruiser&>(item));
        else
            AddPixels(item, static_cast<const picture&>(item));
    }

    psd_record& AddPixels(const cruiser& item, const picture& pixels)
    {
        psd_record& record = Add(psd_record::kind::layer, item);
        record.pixels = &pixels;
        record.mask = item.layer_mask;
        record.area = AreaOf(pixels);
        return record;
    }

    Rect AreaOf(const picture& pixels) const
    {
        const Rect& area = fitted_.Of(pixels);
        return is_empty_rect(area) ? Rect() : area;
    }

    // Paint that was made of a layer gives way to the layer.
    psd_record OwnOf(const psd_record& record) const
    {
        psd_record own = record;
        own.is_own = true;
        if (record.what != psd_record::kind::layer || record.item->type != CruiserType::Image)
            return own;
        own.pixels = static_cast<const layer*>(record.item);
        own.mask = record.item->layer_mask;
        own.area = AreaOf(*own.pixels);
        return own;
    }

    psd_record& AddRendered(const cruiser& item, picture* made)
    {
        plan_.rendered.emplace_back(made);
        psd_record& record = AddPixels(item, *made);
        if (made->layer_mask)
            record.mask = made->layer_mask;
        return record;
    }

    // The lower part has a mask of its own, so that it doesn't shine through the upper one.
    void HideLowerPart(const cruiser& item, picture* below, picture* above)
    {
        if (!item.layer_mask || !below || !above)
            return;
        complete_ &= copy_layer_mask(&item, below, document_.bounds);
        hide_below(static_cast<layer&>(*above), static_cast<layer&>(*below));
    }

    // That looks as the item does where it is, behind its mask.
    void AddNormalPaint(cruiser& item)
    {
        owned_cruiser<layer> made;
        {
            const ShownItem shown(item, item.IsHidden());
            const HiddenFloaters stand_alone(item);
            cruiser* const items[] = {&item};
            made.reset(flatten_to_layer(document_, items));
            if (made)
                take_colours_from_below(document_, item, *made);
        }
        complete_ &= made != nullptr;
        if (made)
            AddRendered(item, made.release()).mask = nullptr;
    }

    void AddShape(const shape& drawn)
    {
        if ((!drawn.IsFilled() && !drawn.IsStroked()) || drawn.points.size() < 2 || is_empty_rect(drawn.bounds))
            return;
        picture *fill = nullptr, *stroke = nullptr;
        complete_ &= render_shape_pictures(drawn, fill, stroke);
        HideLowerPart(drawn, fill, stroke);
        for (picture* const made : {fill, stroke})
            if (made)
                AddRendered(drawn, made);
    }

    void AddText(const text_cruiser& item)
    {
        text_images made;
        complete_ &= item.text && render_text_to_layers(*item.text, made);
        HideLowerPart(item, made.shadow_below ? made.shadow : made.letters,
                      made.shadow_below ? made.letters : made.shadow);
        if (made.shadow && made.shadow_below)
            AddShadow(item, made.shadow);
        if (made.letters)
            AddRendered(item, made.letters);
        if (made.shadow && !made.shadow_below)
            AddShadow(item, made.shadow);
    }

    void AddShadow(const text_cruiser& item, picture* made)
    {
        TNxStringUTF8 suffix, &name = AddRendered(item, made).name;
        get_ind_string_utf8(suffix, 1, shadow_name);
        name.SetLength(longest_shadow_name - std::min(longest_shadow_name, suffix.Length()));
        name += L" ";
        name += suffix;
    }

    canvas& document_;
    const FittedBounds fitted_;
    psd_layer_plan plan_;
    uint32_t next_id_ = 1;
    bool complete_ = true;
};

} // namespace

std::optional<psd_layer_plan> plan_psd_layers(canvas& document)
{
    return layer_planner(document).Take();
}
