#include "tavolin/palettes/shape_items.h"

#include "bristlon/shared/fixed_math.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/colour/colour_choice.h"
#include "tavolin/document/canvas.h"
#include "tavolin/interface/choice_item.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/slider_item.h"
#include "tavolin/shapes/point_selection.h"
#include "tavolin/shapes/shape_attributes.h"
#include "tavolin/shapes/shape_preferences.h"

#include <algorithm>
#include <cstdio>

namespace
{

// The same controls stand in the sections of both kinds of tools, each with an id of its own.
struct SectionObjects {
    PropertySection section;
    int16_t filled, fill_colour, stroked, stroke_colour;
};
constexpr SectionObjects sections[] = {{PropertySection::NewShape, 372, 374, 371, 373},
                                       {PropertySection::ShapeSelection, 368, 370, 367, 369}};

std::wstring shape_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Shapes", key);
}

std::unique_ptr<PaletteItem> make_switch(const wchar_t* title, int16_t object_id, bool ShapeLook::*part,
                                         ShapeAttribute which)
{
    return std::make_unique<ChoiceItem>(
        shape_text(title), std::vector<ChoiceItem::Choice>{{1, shape_text(L"On")}, {0, shape_text(L"Off")}},
        ChoiceItem::Source{[part] { return int16_t(shown_look().*part); },
                           [part, which](int16_t on) {
                               ShapeLook look = shown_look();
                               look.*part = on != 0;
                               change_shown_look(look, which);
                           }},
        object_id);
}

// A click opens the dialog of colours. A double click gives the selected shapes the colour of new ones.
class ShapeColour : public PaletteItem
{
public:
    ShapeColour(const wchar_t* help, int16_t object_id, uint32_t ShapeLook::*colour, ShapeAttribute which,
                void (*take_default)(canvas&))
        : PaletteItem(object_id), m_help(help), m_colour(colour), m_which(which), m_take_default(take_default)
    {
    }

    void Draw(Graphics& graphics) override
    {
        graphics.FillRect(Place(), IsEnabled() ? 0xFF000000 | shown_look().*m_colour : theme::face);
        graphics.FrameRect(Place(), theme::border);
    }
    void Click(const EventRecord& event) override
    {
        ShapeLook look = shown_look();
        if (SelectionDiffersFromNewShapes() && SecondPressFollows(event)) {
            m_take_default(*current_document());
            return;
        }
        if (!pick_color_dialog(look.*m_colour, look.*m_colour))
            return;
        change_shown_look(look, m_which);
        Redraw(true);
    }
    std::wstring HelpText() const override
    {
        return shape_text(m_help) + (tool_changes_default_look() ? L"\n" + shape_text(L"Give Color") : std::wstring());
    }

private:
    bool SelectionDiffersFromNewShapes() const
    {
        canvas* const document = current_document();
        const uint32_t of_new = look_of_shape(default_shape()).*m_colour;
        return document && std::ranges::any_of(unlocked_selected_shapes(*document), [&](const shape* object) {
                   return look_of_shape(*object).*m_colour != of_new;
               });
    }

    // The dialog would take it.
    bool SecondPressFollows(const EventRecord& first) const
    {
        EventRecord next;
        while (!OSEventAvail(mDownMask, &next) && TickCount() - first.when <= GetDblTime())
            Delay(1, nullptr);
        Point mouse;
        GetMouse(&mouse);
        return Holds(mouse) && GetNextEvent(mDownMask, &next) && next.when - first.when <= GetDblTime();
    }

    const wchar_t* const m_help;
    uint32_t ShapeLook::*const m_colour;
    const ShapeAttribute m_which;
    void (*const m_take_default)(canvas&);
};

// Fine for thin strokes, and up to the widest one.
class StrokeWidth : public SliderItem
{
public:
    StrokeWidth() : SliderItem(shape_text(L"Width"), objects::shape_stroke_width) {}

protected:
    NumberScale Scale() const override { return {0, 50, NumberForm::Number, NumberScale::Way::Squared, 0.1f}; }
    float Number() const override { return float(Shown().stroke_width) / 65536; }
    void Change(float number) override
    {
        canvas* const document = current_document();
        if (!m_moving && !tool_changes_default_look() && document)
            begin_look_change(*document);
        if (!m_moving)
            m_look = shown_look();
        m_moving = true;
        m_look.stroke_width = nearest_fixed(number);
        if (!tool_changes_default_look() && document)
            change_look(*document, m_look, only(ShapeAttribute::StrokeWidth));
    }
    void Finish() override
    {
        if (!std::exchange(m_moving, false))
            return;
        if (tool_changes_default_look())
            change_shown_look(m_look, ShapeAttribute::StrokeWidth);
        else
            record_look_change(m_look, only(ShapeAttribute::StrokeWidth));
    }

private:
    ShapeLook Shown() const { return m_moving ? m_look : shown_look(); }

    ShapeLook m_look;
    bool m_moving = false;
};

} // namespace

std::vector<PropertyItem> make_shape_items()
{
    constexpr int choice = 90, colour = 28, slider = 130;
    std::vector<PropertyItem> items;
    for (const SectionObjects& objects : sections) {
        const auto add = [&](std::unique_ptr<PaletteItem> item, int width) {
            items.push_back({std::move(item), width, {objects.section}});
        };
        add(make_switch(L"Fill", objects.filled, &ShapeLook::filled, ShapeAttribute::Filled), choice);
        add(std::make_unique<ShapeColour>(L"Fill Color", objects.fill_colour, &ShapeLook::fill_colour,
                                          ShapeAttribute::FillColour, take_default_fill_colour),
            colour);
        add(make_switch(L"Stroke", objects.stroked, &ShapeLook::stroked, ShapeAttribute::Stroked), choice);
        add(std::make_unique<ShapeColour>(L"Stroke Color", objects.stroke_colour, &ShapeLook::stroke_colour,
                                          ShapeAttribute::StrokeColour, take_default_stroke_colour),
            colour);
    }
    items.push_back(
        {std::make_unique<StrokeWidth>(), slider, {PropertySection::NewShape, PropertySection::ShapeSelection}});
    return items;
}
