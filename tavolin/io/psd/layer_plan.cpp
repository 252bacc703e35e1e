#include "tavolin/io/psd/layer_plan.h"

#include "tavolin/base/texts/string_lists.h"
#include "tavolin/document/canvas.h"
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

class LayerPlanner
{
public:
    explicit LayerPlanner(canvas& document) : m_document(document), m_fitted(document)
    {
        PsdRecord& background = Add(PsdRecord::Kind::background, document);
        get_ind_string_utf8(background.name, 1, background_name);
        background.pixels = &document;
        background.area = document.bounds;
        AddMembers(document);
    }

    std::optional<PsdLayerPlan> Take()
    {
        if (!m_complete)
            return {};
        for (const PsdRecord& record : m_plan.records)
            m_plan.own.push_back(OwnOf(record));
        return std::move(m_plan);
    }

private:
    PsdRecord& Add(PsdRecord::Kind what, const cruiser& item)
    {
        PsdRecord& record = m_plan.records.emplace_back(PsdRecord{what, m_next_id++, item.name, item.IsHidden()});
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
        const uint32_t id = m_next_id++;
        const bool hidden = HidesAll(group);
        Add(PsdRecord::Kind::group_start, group).hidden = hidden;
        const size_t first = m_plan.records.size();
        AddMembers(group);
        for (size_t i = first; i < m_plan.records.size(); i++)
            m_plan.records[i].is_hidden_by_group |= hidden;
        PsdRecord& end = Add(PsdRecord::Kind::group_end, group);
        end.hidden = hidden;
        end.open = group.open;
        end.id = id;
        m_next_id--;
    }

    void AddMembers(cruiser_group& holder)
    {
        for (cruiser& item : list_members<cruiser>(holder.members))
            if (item.type == CruiserType::Group)
                AddGroup(static_cast<cruiser_group&>(item));
            else
                AddItem(item);
    }

    void AddItem(cruiser& item)
    {
        const size_t first = m_plan.records.size();
        AddLook(item);
        if (m_plan.records.size() > first && IsNearlyTheSame(item))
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
        PsdDrawing drawing = {first, m_plan.records.size(), {}};
        const auto add = [&](const layer& part) {
            PsdRecord& record = drawing.layers.emplace_back(m_plan.records[first]);
            record.name = item.name;
            record.pixels = &part;
            record.mask = item.layer_mask;
            record.area = AreaOf(part);
            record.is_own = true;
        };
        const ShownItem shown(item, item.IsHidden());
        const cruiser* copy = current_masked_copy(m_document, item);
        const bool is_masked = copy != nullptr;
        for (; copy; copy = copy->masked_copy)
            add(static_cast<const layer&>(*copy));
        if (!is_masked)
            for (layer* const part : parts_of_drawing(item))
                if (part) {
                    m_plan.rendered.emplace_back(part);
                    add(*part);
                }
        if (!drawing.layers.empty())
            m_plan.drawings.push_back(std::move(drawing));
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

    PsdRecord& AddPixels(const cruiser& item, const picture& pixels)
    {
        PsdRecord& record = Add(PsdRecord::Kind::layer, item);
        record.pixels = &pixels;
        record.mask = item.layer_mask;
        record.area = AreaOf(pixels);
        return record;
    }

    Rect AreaOf(const picture& pixels) const
    {
        const Rect& area = m_fitted.Of(pixels);
        return is_empty_rect(area) ? Rect() : area;
    }

    // Paint that was made of a layer gives way to the layer.
    PsdRecord OwnOf(const PsdRecord& record) const
    {
        PsdRecord own = record;
        own.is_own = true;
        if (record.what != PsdRecord::Kind::layer || record.item->type != CruiserType::Image)
            return own;
        own.pixels = static_cast<const layer*>(record.item);
        own.mask = record.item->layer_mask;
        own.area = AreaOf(*own.pixels);
        return own;
    }

    PsdRecord& AddRendered(const cruiser& item, picture* made)
    {
        m_plan.rendered.emplace_back(made);
        PsdRecord& record = AddPixels(item, *made);
        if (made->layer_mask)
            record.mask = made->layer_mask;
        return record;
    }

    // The lower part has a mask of its own, so that it doesn't shine through the upper one.
    void HideLowerPart(const cruiser& item, picture* below, picture* above)
    {
        if (!item.layer_mask || !below || !above)
            return;
        m_complete &= copy_layer_mask(&item, below, m_document.bounds);
        hide_below(static_cast<layer&>(*above), static_cast<layer&>(*below));
    }

    // That looks as the item does where it is, behind its mask.
    void AddNormalPaint(cruiser& item)
    {
        OwnedCruiser<layer> made;
        {
            const ShownItem shown(item, item.IsHidden());
            const HiddenFloaters stand_alone(item);
            cruiser* const items[] = {&item};
            made.reset(flatten_to_layer(m_document, items));
            if (made)
                take_colours_from_below(m_document, item, *made);
        }
        m_complete &= made != nullptr;
        if (made)
            AddRendered(item, made.release()).mask = nullptr;
    }

    void AddShape(const shape& drawn)
    {
        if ((!drawn.IsFilled() && !drawn.IsStroked()) || drawn.points.size() < 2 || is_empty_rect(drawn.bounds))
            return;
        picture *fill = nullptr, *stroke = nullptr;
        m_complete &= render_shape_pictures(drawn, fill, stroke);
        HideLowerPart(drawn, fill, stroke);
        for (picture* const made : {fill, stroke})
            if (made)
                AddRendered(drawn, made);
    }

    void AddText(const text_cruiser& item)
    {
        TextImages made;
        m_complete &= item.text && render_text_to_layers(*item.text, made);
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

    canvas& m_document;
    const FittedBounds m_fitted;
    PsdLayerPlan m_plan;
    uint32_t m_next_id = 1;
    bool m_complete = true;
};

} // namespace

std::optional<PsdLayerPlan> plan_psd_layers(canvas& document)
{
    return LayerPlanner(document).Take();
}
