#include "tavolin/palettes/scripts_palette.h"

#include "platform/drawing/bitmap.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/interface/button_item.h"
#include "tavolin/interface/drop_down_list.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/scroll_bar_item.h"
#include "tavolin/materials/look_selector.h"
#include "tavolin/materials/looks.h"
#include "tavolin/scripts/painters_scripts.h"
#include "tavolin/scripts/script_list.h"
#include "tavolin/scripts/script_transport.h"
#include "tavolin/upcalls/command_menus.h"

#include <algorithm>

namespace
{

constexpr int margin = 8, selector_height = 36, button_size = 30, usual_height = 320, least_height = 220,
              picture_side = 30;

std::wstring palette_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Scripts Palette", key);
}

std::shared_ptr<const NativeBitmap> picture_of(const StoredScript& script)
{
    const std::optional<ScriptThumbnail> pixels = read_script_thumbnail(script);
    if (!pixels)
        return nullptr;
    NativeBitmap picture(script_thumbnail_side, script_thumbnail_side);
    std::ranges::transform(*pixels, picture.Row(0), [](uint32_t pixel) { return pixel | 0xFF000000; });
    return scaled_bitmap(picture, picture_side, picture_side);
}

class ScriptSelector : public CDropDownListControl
{
public:
    ScriptSelector() : CDropDownListControl(objects::current_script) {}
    std::wstring HelpText() const override { return palette_text(L"Script"); }

protected:
    CellInfo CurrentCell() const override
    {
        const std::string& name = selected_script();
        return {name, name.empty() ? palette_text(L"Choose Script") : utf8_to_wide(name), nullptr, nullptr};
    }

    // Automatic recordings are found in the list of all scripts.
    std::vector<CellInfo> Cells() const override
    {
        std::vector<CellInfo> cells;
        for (const ScriptListItem& script : list_scripts())
            if (!script.automatic && !script.name.empty())
                cells.push_back({script.name, utf8_to_wide(script.name), picture_of(script.script), nullptr});
        std::ranges::stable_sort(cells, {}, &CellInfo::name);
        return cells;
    }

    void SelectionChanged(const CellInfo& chosen) override { select_script_by_name(chosen.name); }
};

class ScriptScrollBar : public ScrollBarItem
{
public:
    ScriptScrollBar() : ScrollBarItem(objects::script_list) {}

protected:
    Range GetRange() const override
    {
        const ScriptListRange range = script_list_range();
        return {range.rows, range.seen, range.first};
    }
    void MoveTo(int row) override { scroll_script_list(row); }
};

struct TransportButton {
    int16_t object;
    const char* icon;
    const wchar_t* help;
    void (*press)();
};
constexpr TransportButton transport_buttons[] = {
    {kNoObjectId, "ScriptStop", L"Stop", press_stop_button}, {288, "ScriptPlay", L"Play", press_play_button},
    {287, "ScriptPause", L"Pause", press_pause_button},      {290, "ScriptStep", L"Step", press_step_button},
    {289, "ScriptRecord", L"Record", press_record_button},
};

} // namespace

ScriptsPalette::ScriptsPalette() : m_selector(Add(std::make_unique<ScriptSelector>()))
{
    RestDuringDialogs();
    WorkDuringPlayback();
    for (const TransportButton& button : transport_buttons)
        m_buttons.push_back(Add(std::make_unique<ButtonItem>(
            button.icon, palette_text(button.help), [&button](const EventRecord&) { button.press(); }, button.object)));
    m_list = Add(std::make_unique<PanelItem>(objects::script_list, std::make_unique<ScriptItemList>()));
    m_scroll_bar = Add(std::make_unique<ScriptScrollBar>());
    m_look_selector = Add(make_look_selector());
    m_save_look_button = Add(std::make_unique<ButtonItem>("NewLayer", palette_text(L"Save Look"),
                                                          [](const EventRecord&) { save_look_command(); }));
    show_script_transport();
}

int ScriptsPalette::HeightFor(int) const
{
    return theme::scaled(usual_height);
}

int ScriptsPalette::LeastHeight() const
{
    return theme::scaled(least_height);
}

MenuHandle ScriptsPalette::Menu() const
{
    constexpr int16_t palette_kind = 31;
    return get_palette_menu(palette_kind);
}

void ScriptsPalette::Layout(int width, int height)
{
    const int edge = theme::scaled(margin), size = theme::scaled(button_size), right = width - edge;
    const int selector_bottom = edge + theme::scaled(selector_height);
    m_selector->SetPlace({edge, edge, right, selector_bottom});
    const int top = selector_bottom + edge / 2, bottom = top + size;
    int left = edge;
    for (PaletteItem* const button : m_buttons) {
        button->SetPlace({left, top, left + size, bottom});
        left += size + edge / 2;
    }
    const int looks_bottom = height - edge, looks_top = looks_bottom - theme::scaled(selector_height);
    m_look_selector->SetPlace({edge, looks_top, right - size - edge / 2, looks_bottom});
    m_save_look_button->SetPlace({right - size, looks_top, right, looks_bottom});
    const int bar = theme::scaled(theme::scroll_bar_width), list_top = bottom + edge / 2;
    const int list_bottom = std::max(list_top, looks_top - edge / 2);
    m_list->SetPlace({edge, list_top, right - bar, list_bottom});
    m_scroll_bar->SetPlace({right - bar, list_top, right, list_bottom});
}
