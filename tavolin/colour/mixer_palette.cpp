#include "tavolin/colour/mixer_palette.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/colour/mixer_colours.h"
#include "tavolin/colour/mixer_commands.h"
#include "tavolin/colour/mixer_files.h"
#include "tavolin/colour/mixer_pad.h"
#include "tavolin/colour/mixer_panel.h"
#include "tavolin/colour/mixer_pickup.h"
#include "tavolin/interface/button_item.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/slider_item.h"
#include "tavolin/interface/value_commands.h"
#include "tavolin/upcalls/command_menus.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr int margin = 10, gap = 6, button_size = 26, slider_height = 34, usual_height = 290, least_height = 180;

std::wstring mixer_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Mixer Palette", key);
}

// A click takes a colour; with Ctrl it puts the painter's there.
class ColourRow : public PaletteItem
{
public:
    ColourRow() : PaletteItem(objects::mixer_colors) {}

    void Draw(Graphics& graphics) override
    {
        const RECT& place = Place();
        const MixerRow row = Row();
        const int size = theme::scaled(MixerRow::square), line = theme::scaled(1);
        for (int i = 0; i < row.count; ++i) {
            const int left = place.left + int(std::lround(float(i) * row.pitch * float(theme::scale())));
            const RECT square = {left, place.top, left + size, place.top + size};
            const int colour = row.colours[size_t(i)];
            graphics.FillRect(square, 0xFF000000 | mixer_colours()[size_t(colour)]);
            if (colour == selected_mixer_colour()) {
                graphics.FrameRect(square, 0xFF000000, 2 * line);
                graphics.FrameRect({square.left + line, square.top + line, square.right - line, square.bottom - line},
                                   0xFFFFFFFF, line);
            } else
                graphics.FrameRect(square, theme::border, line);
        }
    }

    void Click(const EventRecord& event) override
    {
        const int colour = ColourAt(event.where);
        if (colour < 0)
            return;
        if (event.modifiers & cmdKey) {
            note_mixer_change();
            mixer_color_store(colour, current_colors().selected->rgb);
        } else
            set_selected_color_rgb(mixer_colours()[size_t(colour)]);
        mixer_color_select(colour);
    }

    std::wstring HelpText() const override { return mixer_text(L"Colors"); }
    std::wstring HelpTextAt(Point point) const override
    {
        const int colour = ColourAt(point);
        if (colour < 0)
            return HelpText();
        const uint32_t rgb = mixer_colours()[size_t(colour)];
        return L"R:" + std::to_wstring(rgb >> 16 & 0xFF) + L" G:" + std::to_wstring(rgb >> 8 & 0xFF) + L" B:" +
               std::to_wstring(rgb & 0xFF) + L"\n" + HelpText();
    }

private:
    int ColourAt(Point point) const { return Row().ColourAt(float(point.h - Place().left) / float(theme::scale())); }
    MixerRow Row() const { return mixer_row(int(float(Place().right - Place().left) / float(theme::scale()))); }
};

class ToolButton : public ButtonItem
{
public:
    ToolButton(const char* icon, const wchar_t* help, MixerTool tool)
        : ButtonItem(
              icon, mixer_text(help), [tool](const EventRecord&) { CColorMixerPad::Instance().SetTool(tool); },
              objects::mixer_tool),
          m_tool(tool)
    {
    }
    void SetShortValue(int16_t value) override { SetState(MixerTool(value) == m_tool); }

private:
    const MixerTool m_tool;
};

class BrushSizeSlider : public SliderItem
{
public:
    BrushSizeSlider() : SliderItem(mixer_text(L"Size"), objects::mixer_brush_size) {}

protected:
    NumberScale Scale() const override { return {least_mixer_brush, greatest_mixer_brush, NumberForm::Whole}; }
    float Number() const override { return CColorMixerPad::Instance().BrushSize(); }
    void Change(float number) override { CColorMixerPad::Instance().SetBrushSize(number); }
    void Finish() override { record_mixer_brush_size(); }
};

class DirtyBrushButton : public ButtonItem
{
public:
    DirtyBrushButton()
        : ButtonItem(
              "DirtyBrush", mixer_text(L"Dirty Brush"), [](const EventRecord&) { switch_dirty_brush(); },
              objects::dirty_brush)
    {
        SetState(dirty_brush_mode());
    }
};

} // namespace

MixerPalette::MixerPalette()
{
    m_colours = Add(std::make_unique<ColourRow>());
    m_pad = Add(std::make_unique<PanelItem>(objects::mixer_pad, std::make_unique<CColorMixerBuddy>()));
    const auto add_tool = [this](const char* icon, const wchar_t* help, MixerTool tool) {
        m_tools.push_back(Add(std::make_unique<ToolButton>(icon, help, tool)));
    };
    add_tool("Brush", L"Oil", MixerTool::Oil);
    add_tool("PaletteKnife", L"Smear", MixerTool::Smear);
    add_tool("Dropper", L"Pick Color", MixerTool::PickColour);
    add_tool("PickColors", L"Pick Many", MixerTool::PickMany);
    add_tool("Magnifier", L"Zoom", MixerTool::Zoom);
    add_tool("Hand", L"Pan", MixerTool::Pan);
    m_dirty_brush = Add(std::make_unique<DirtyBrushButton>());
    m_clear = Add(std::make_unique<ButtonItem>("DeleteLayer", mixer_text(L"Clear"),
                                               [](const EventRecord&) { clear_mixer_pad(); }));
    m_brush_size = Add(std::make_unique<BrushSizeSlider>());
}

int MixerPalette::HeightFor(int) const
{
    return theme::scaled(usual_height);
}

int MixerPalette::LeastHeight() const
{
    return theme::scaled(least_height);
}

MenuHandle MixerPalette::Menu() const
{
    constexpr int16_t palette_kind = 35;
    return get_palette_menu(palette_kind);
}

void MixerPalette::Layout(int width, int height)
{
    const int edge = theme::scaled(margin), between = theme::scaled(gap), right = width - edge;
    const int square = theme::scaled(MixerRow::square), button = theme::scaled(button_size);
    m_colours->SetPlace({edge, edge, right, edge + square});

    const int slider_top = height - edge - theme::scaled(slider_height), tools_top = slider_top - between - button;
    const int pad_top = edge + square + between;
    m_pad->SetPlace({edge, pad_top, right, std::max(pad_top, tools_top - between)});
    int left = edge;
    for (PaletteItem* const tool : m_tools) {
        tool->SetPlace({left, tools_top, left + button, tools_top + button});
        left += button;
    }
    m_clear->SetPlace({right - button, tools_top, right, tools_top + button});
    m_dirty_brush->SetPlace({right - 2 * button, tools_top, right - button, tools_top + button});
    m_brush_size->SetPlace({edge, slider_top, right, height - edge});
}

namespace
{

const ValueCommands commands = {
    {200, nullptr, [](const palette_obj&) { CColorMixerPad::Instance().ZoomIn(); }},
    {201, nullptr, [](const palette_obj&) { CColorMixerPad::Instance().ZoomOut(); }},
    {422, nullptr, set_in_palette<objects::mixer_brush_size>},
    {423, nullptr, set_in_palette<objects::mixer_tool>},
};

} // namespace
