#include "tavolin/colour/colours_palette.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/random_numbers.h"
#include "tavolin/colour/colour_choice.h"
#include "tavolin/colour/colour_readout.h"
#include "tavolin/colour/colour_return.h"
#include "tavolin/colour/colour_sliders.h"
#include "tavolin/colour/colour_wheel.h"
#include "tavolin/colour/colours_form.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/colour/printable_colours.h"
#include "tavolin/colour/wheel_drawing.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/pixels/colour_blending.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/interface/button_item.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/interface/value_commands.h"
#include "tavolin/upcalls/brush_feedback.h"
#include "tavolin/upcalls/command_menus.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/shown_colours.h"

#include <utility>

namespace
{

constexpr int margin = 10, gap = 6, swatch_width = 46, row_height = 36, swap_size = 28;
constexpr int corner_size = 28, slider_height = 18;

std::wstring colour_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Colors Palette", key);
}

// As the brush would lay it down now.
uint32_t displayed(uint32_t rgb)
{
    if (target_is_mask(current_document()))
        return (rgb & 0xFF) * 0x010101;
    cmyk_preview_color(&rgb);
    return brush_clones_colour() ? luminance_gray(rgb) : rgb;
}

// These tools lay no colour of their own, whatever their brushes would do with it.
bool lays_main_colour(ToolKind tool)
{
    using enum ToolKind;
    return tool != Eraser && tool != Dodge && tool != Burn && tool != RubberStamp;
}

bool colour_varies()
{
    if (!lays_main_colour(current_tool_kind()))
        return false;
    const ColorVariabilityProc vary = engine_state().color_variability_proc;
    return vary && vary(BrushCMPMessage::IsActive, nullptr, nullptr);
}

// One of the two colours. A click selects it, a second one opens the dialog of colours.
class Swatch : public PaletteItem
{
public:
    Swatch(int16_t object_id, bool is_main) : PaletteItem(object_id), m_is_main(is_main) {}

    void Draw(Graphics& graphics) override
    {
        const RECT& place = Place();
        const bool selected = main_color_is_selected() == m_is_main;
        const int frame = theme::scaled(selected ? 2 : 1);
        const RECT inside = {place.left + frame, place.top + frame, place.right - frame, place.bottom - frame};
        const uint32_t rgb = m_is_main ? current_colors().main.chosen : current_colors().additional.chosen;
        graphics.FillRect(inside, 0xFF000000 | displayed(rgb));
        const bool tracked = m_is_main && current_colors().tracking_main;
        const int middle = (inside.left + inside.right) / 2;
        if (m_is_main && colour_varies())
            DrawVariedColour(graphics, {inside.left, inside.top, tracked ? middle : inside.right, inside.bottom});
        if (tracked)
            graphics.FillRect({middle, inside.top, inside.right, inside.bottom},
                              0xFF000000 | displayed(current_colors().tracking_old));
        graphics.FrameRect(place, selected ? theme::accent : theme::border, frame);
    }

    void Click(const EventRecord& event) override
    {
        if (is_double_click(std::exchange(m_last_click, event), event))
            m_is_main ? choose_main_color() : choose_additional_color();
        else if (main_color_is_selected() != m_is_main)
            select_main_color(m_is_main);
    }

    std::wstring HelpText() const override { return colour_text(m_is_main ? L"Main Color" : L"Additional Color"); }

    bool Take(const palette_obj&) override
    {
        select_main_color(m_is_main);
        return true;
    }

private:
    // Without disturbing the numbers that painting uses.
    static void DrawVariedColour(Graphics& graphics, const RECT& place)
    {
        const RepeatableRandomNumbers numbers;
        const int width = place.right - place.left;
        std::vector<uint32_t> row(size_t(std::max(width, 0)));
        for (int y = place.top; y < place.bottom; ++y) {
            for (uint32_t& pixel : row)
                pixel = displayed(varied_main_color());
            graphics.CopyPixels(place.left, y, width, 1, row.data(), width);
        }
    }

    const bool m_is_main;
    EventRecord m_last_click{};
};

// The selected colour in numbers; a click shows them otherwise.
class Readout : public PaletteItem
{
public:
    Readout() : PaletteItem(objects::color_readout) {}

    void Draw(Graphics& graphics) override
    {
        const RECT& place = Place();
        const float line = float(place.bottom - place.top) / 3, width = float(place.right - place.left);
        graphics.SetFont({{}, float(theme::scaled(theme::small_text_size))});
        for (int i = 0; i < 3; ++i) {
            const FRect text = {float(place.left), float(place.top) + float(i) * line, width, line};
            graphics.DrawString(color_readout_label(i), text, theme::text,
                                {Align::Near, Align::Centre, false, false, false});
            graphics.DrawString(color_readout_text(i), text, theme::text,
                                {Align::Far, Align::Centre, false, false, false});
        }
    }

    void Click(const EventRecord& event) override
    {
        if (event.message != kTipBounced)
            display_as_hsv_command(event.modifiers);
    }
    std::wstring HelpText() const override { return colour_text(L"Readout"); }
};

// Its text follows the colour.
class WheelItem : public PanelItem
{
public:
    WheelItem() : PanelItem(objects::current_color, std::make_unique<CColorWheelBuddy>()) {}

    void Redraw(bool now) override
    {
        PanelItem::Redraw(now);
        if (Palette() && wheel_tells_numbers())
            Palette()->UpdateHelpText(*this, HelpText());
    }
};

} // namespace

ColoursPalette::ColoursPalette() : m_listener(listen_to_brush_selection(redraw_color_objects))
{
    m_wheel = Add(std::make_unique<WheelItem>());
    m_main_swatch = Add(std::make_unique<Swatch>(objects::current_color, true));
    m_additional_swatch = Add(std::make_unique<Swatch>(objects::background_color, false));
    m_swap_button = Add(std::make_unique<ButtonItem>(
        "SwapColors", colour_text(L"Swap Colors"), [](const EventRecord&) { swap_colors(); }, objects::swap_colors));
    m_readout = Add(std::make_unique<Readout>());
    for (int i = 0; i < 3; ++i)
        m_sliders[i] = Add(std::make_unique<ColourSlider>(i));
}

ColoursPalette::~ColoursPalette()
{
    stop_listening_to_brush_selection(m_listener);
}

int ColoursPalette::HeightFor(int width) const
{
    switch (colours_form()) {
    case ColoursForm::WithoutNumbers:
        return width;
    case ColoursForm::WithoutWheel:
        return theme::scaled(2 * margin) + theme::scaled(row_height);
    case ColoursForm::Whole:
        break;
    }
    return width + 2 * theme::scaled(gap) + theme::scaled(row_height) + 3 * theme::scaled(slider_height);
}

MenuHandle ColoursPalette::Menu() const
{
    constexpr int16_t palette_kind = 17;
    return get_palette_menu(palette_kind);
}

void ColoursPalette::Layout(int width, int)
{
    const int edge = theme::scaled(margin);
    const RECT wheel_place = {edge, edge, width - edge, width - edge};
    const ColoursForm form = colours_form();
    m_wheel->SetShown(form != ColoursForm::WithoutWheel);
    m_readout->SetShown(form == ColoursForm::WithoutWheel);
    for (PaletteItem* const slider : m_sliders)
        slider->SetShown(form == ColoursForm::Whole);
    m_wheel->SetPlace(wheel_place);
    if (form == ColoursForm::WithoutNumbers)
        LayoutCorners(wheel_place);
    else
        LayoutRow(form == ColoursForm::Whole ? wheel_place.bottom + theme::scaled(gap) : edge, width);
    LayoutSliders(wheel_place.bottom + theme::scaled(row_height) + 2 * theme::scaled(gap), width);
}

void ColoursPalette::LayoutCorners(const RECT& wheel_place)
{
    const auto& [left, top, right, bottom] = wheel_place;
    const int size = theme::scaled(corner_size);
    m_main_swatch->SetPlace({left, bottom - size, left + size, bottom});
    m_additional_swatch->SetPlace({right - size, bottom - size, right, bottom});
    m_swap_button->SetPlace({left, top, left + size, top + size});
}

void ColoursPalette::LayoutRow(int top, int width)
{
    const int edge = theme::scaled(margin), between = theme::scaled(gap);
    const int bottom = top + theme::scaled(row_height);
    const int swatch = theme::scaled(swatch_width), button = theme::scaled(swap_size);
    int left = edge;
    m_main_swatch->SetPlace({left, top, left + swatch, bottom});
    left += swatch + between;
    m_additional_swatch->SetPlace({left, top, left + swatch, bottom});
    left += swatch + between;
    m_swap_button->SetPlace(
        {left, top + (bottom - top - button) / 2, left + button, top + (bottom - top + button) / 2});
    left += button + 2 * between;
    m_readout->SetPlace({left, top, width - edge, bottom});
}

void ColoursPalette::LayoutSliders(int top, int width)
{
    const int edge = theme::scaled(margin), height = theme::scaled(slider_height);
    for (PaletteItem* const slider : m_sliders) {
        slider->SetPlace(slider->IsShown() ? RECT{edge, top, width - edge, top + height} : RECT{});
        top += height;
    }
}

namespace
{

// In percent; no item of a palette has these numbers.
void tell_hue_saturation_value()
{
    const PaintColour* const selected = current_colors().selected;
    if (!selected)
        return;
    SetObjectsShortValue(objects::color_hue, int16_t((selected->hls >> 24) * 100 >> 8), false);
    SetObjectsShortValue(objects::color_saturation, int16_t((selected->hls >> 16 & 0xFF) * 100 / 255), false);
    SetObjectsShortValue(objects::color_value, int16_t((selected->hls >> 8 & 0xFF) * 100 / 255), false);
}

} // namespace

void redraw_color_objects()
{
    tell_hue_saturation_value();
    for (const int16_t object : {objects::current_color, objects::color_readout, objects::background_color,
                                 objects::color_red, objects::color_green, objects::color_blue})
        RedrawObjects(object, !ColourReturn::IsOn()); // lent ones are gone before anybody sees them
}

namespace
{

const ValueCommands commands = {
    {303, nullptr, set_in_palette<objects::background_color>}, {304, nullptr, set_in_palette<objects::color_blue>},
    {366, nullptr, set_in_palette<objects::current_color>},    {411, nullptr, set_in_palette<objects::color_green>},
    {460, nullptr, set_in_palette<objects::color_red>},
};

} // namespace
