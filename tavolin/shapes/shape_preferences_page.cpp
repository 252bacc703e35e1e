#include "tavolin/shapes/shape_preferences_page.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/port_graphics.h"
#include "tavolin/base/dialogs/edit_control_helper.h"
#include "tavolin/base/dialogs/number_items.h"
#include "tavolin/base/dialogs/preference_page.h"
#include "tavolin/colour/colour_choice.h"
#include "tavolin/colour/lent_colours.h"
#include "tavolin/interface/palette_item.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace
{

constexpr Fixed one = 0x10000;
constexpr int16_t least_distance = 1, greatest_distance = 999;

struct Switch {
    int16_t item;
    bool ShapePreferences::*value;
};
constexpr Switch switches[] = {{3, &ShapePreferences::fill_open},      {4, &ShapePreferences::stroke_open},
                               {5, &ShapePreferences::fill_closed},    {6, &ShapePreferences::stroke_closed},
                               {10, &ShapePreferences::large_handles}, {26, &ShapePreferences::pick_hidden}};

struct Swatch {
    int16_t item;
    uint32_t ShapePreferences::*colour;
};
constexpr Swatch swatches[] = {{7, &ShapePreferences::anchor_colour},
                               {8, &ShapePreferences::selected_anchor_colour},
                               {9, &ShapePreferences::handle_colour}};

class ShapePage : public PreferencePage
{
public:
    explicit ShapePage(ShapePreferences& preferences)
        : PreferencePage(dialog_id, kPage, PreferencePageNumber::Shapes), m_preferences(preferences), m_fields(Dialog())
    {
        if (!IsOpen())
            return;
        for (const int16_t line : lines)
            InstallUserItem(line);
        for (const Swatch& swatch : swatches)
            InstallUserItem(swatch.item);
        for (const Switch& row : switches)
            SetControlValue(row.item, m_preferences.*row.value);
        SetItemNumber(kDistance, (m_preferences.pick_distance + one / 2) / one);
        m_fields.AddIntField(kDistance, least_distance, greatest_distance, 1);
    }

private:
    enum Item : int16_t { kPage = 21, kDistance = 25 };
    static constexpr int16_t dialog_id = 233;
    static constexpr int16_t lines[] = {12, 19, 20, 22};

    void DrawItem(int16_t item) override
    {
        const auto* const swatch = std::ranges::find(swatches, item, &Swatch::item);
        if (swatch == std::end(swatches)) {
            DrawSeparator(item);
            return;
        }
        Rect place = {};
        GetDialogItem(Dialog(), item, nullptr, nullptr, &place);
        const RECT frame = {place.left, place.top, place.right, place.bottom};
        PortGraphics graphics(*Dialog());
        graphics.FillRect(frame, 0xFF000000 | m_preferences.*swatch->colour);
        graphics.FrameRect(frame, swatch == m_edited ? theme::accent : theme::border);
    }

    Request PageItemHit(int16_t item, const EventRecord& event) override
    {
        if (std::ranges::find(switches, item, &Switch::item) != std::end(switches))
            SetControlValue(item, !GetControlValue(item));
        const auto* const swatch = std::ranges::find(swatches, item, &Swatch::item);
        if (swatch != std::end(swatches))
            EditColour(*swatch, event);
        return Request::GoOn;
    }

    // The Colors palette goes on with it.
    void EditColour(const Swatch& swatch, const EventRecord& event)
    {
        uint32_t& colour = m_preferences.*swatch.colour;
        const bool twice = is_double_click(std::exchange(m_last_click, event), event) && m_edited == &swatch;
        m_edited = &swatch;
        if (twice)
            pick_color_dialog(colour, colour);
        for (const Swatch& each : swatches)
            DrawItem(each.item);
        if (!m_colours)
            m_colours.emplace(colour, current_colors().additional.rgb,
                              [this](bool is_main, uint32_t chosen) { TakeColour(is_main, chosen); });
        m_colours->Show(colour, current_colors().additional.rgb);
        select_main_color(true);
    }

    void TakeColour(bool is_main, uint32_t colour)
    {
        if (!is_main)
            return;
        m_preferences.*m_edited->colour = colour;
        DrawItem(m_edited->item);
    }

    bool FilterKey(uint8_t, const EventRecord& event) override { return m_fields.HandleArrowKey(kDistance, event); }

    // A distance that cannot be stays what it was.
    bool Accept() override
    {
        for (const Switch& row : switches)
            m_preferences.*row.value = GetControlValue(row.item);
        double distance = 0;
        if (get_item_real_checked(ItemHandle(kDistance), distance, least_distance, greatest_distance, false))
            m_preferences.pick_distance = Fixed(distance) * one;
        return true;
    }

    ShapePreferences& m_preferences;
    EditControlHelper m_fields;
    const Swatch* m_edited = nullptr;
    EventRecord m_last_click = {};
    std::optional<LentColours> m_colours;
};

} // namespace

int16_t shape_preferences_page(ShapePreferences& preferences)
{
    return ShapePage(preferences).RunPage();
}
