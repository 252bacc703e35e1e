#include "tavolin/cloning/underpainting_palette.h"

#include "tavolin/base/texts/string_table.h"
#include "tavolin/brushes/control_items.h"
#include "tavolin/cloning/auto_painting.h"
#include "tavolin/cloning/clone_documents.h"
#include "tavolin/cloning/colour_schemes.h"
#include "tavolin/cloning/photo_painting.h"
#include "tavolin/cloning/photograph_panel.h"
#include "tavolin/cloning/underpainting.h"
#include "tavolin/cloning/underpainting_presets.h"
#include "tavolin/document/canvas.h"
#include "tavolin/interface/button_item.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/interface/value_commands.h"
#include "tavolin/upcalls/document_windows.h"

#include <algorithm>
#include <numbers>

namespace
{

std::wstring palette_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Underpainting Palette", key);
}

// The values of the last try may be final by now; the new one is the first of others.
Underpainting& next_try()
{
    get_underpainting().Settle();
    return get_underpainting();
}

void show_try()
{
    get_underpainting().Refresh();
    refresh_underpainting_controls();
}

void show_smart_blur()
{
    show_try();
    keep_smart_blur();
}

// A slider shows 0 for what changes nothing.
template <double UnderpaintingValues::*value, double neutral = 0.0, double unit = 1.0>
std::unique_ptr<PaletteItem> make_slider(const wchar_t* title, NumberForm form, float least, float greatest,
                                         int16_t object, void (*show)() = show_try)
{
    return make_value_slider({title, form, least, greatest, false,
                              [] { return float((get_underpainting().values.*value - neutral) / unit); },
                              [](float shown) { next_try().values.*value = double(shown) * unit + neutral; }, show,
                              object});
}

std::unique_ptr<PaletteItem> make_edge_slider()
{
    return make_value_slider(
        {L"Edge Width", NumberForm::Percent, 0, 1, false, [] { return float(get_underpainting().edge_amount); },
         [](float shown) { next_try().edge_amount = double(shown); }, show_try, objects::edge_slider});
}

// 0: no change; from 1: a preset.
constexpr int own_values = -1;

int current_preset()
{
    if (get_underpainting().values == UnderpaintingValues{})
        return 0;
    const UnderpaintingPreset* const chosen = chosen_underpainting_preset();
    return chosen ? int(chosen - underpainting_presets().data()) + 1 : own_values;
}

std::unique_ptr<PaletteItem> make_preset_choice()
{
    ChoiceRow row;
    row.title = L"Preset";
    row.object = objects::underpainting_style;
    row.choices = [] {
        std::vector<Choice> choices = {{0, palette_text(L"Unchanged")}};
        for (int number = 1; const UnderpaintingPreset& preset : underpainting_presets())
            choices.push_back({number++, utf8_to_w(preset.name)});
        if (current_preset() == own_values)
            choices.push_back({own_values, palette_text(L"Own Values")});
        return choices;
    };
    row.current = current_preset;
    row.choose = [](int number) {
        if (number != own_values)
            choose_underpainting_preset(number ? underpainting_presets()[size_t(number - 1)].values
                                               : UnderpaintingValues{});
    };
    return make_choice(std::move(row));
}

// Behind the schemes stand the other documents, whose colours a picture can take over.
std::unique_ptr<PaletteItem> make_scheme_choice()
{
    constexpr int first_document = colour_scheme_count + 2;
    ChoiceRow row;
    row.title = L"Color Scheme";
    row.object = objects::up_color_scheme;
    row.choices = [] {
        std::vector<Choice> choices;
        for (int scheme = 0; scheme <= colour_scheme_count; ++scheme)
            choices.push_back({scheme, colour_scheme_name(scheme)});
        for (int number = first_document; const canvas* document : open_documents()) {
            if (document != current_document())
                choices.push_back({number, document->file_name.GetWide()});
            ++number;
        }
        return choices;
    };
    row.current = [] {
        const Underpainting& underpainting = get_underpainting();
        const auto& documents = open_documents();
        const auto model = std::ranges::find(documents, underpainting.model);
        return model == documents.end() ? int(underpainting.scheme) : int(model - documents.begin()) + first_document;
    };
    row.choose = [](int chosen) {
        const bool is_document = chosen >= first_document;
        next_try().scheme = is_document ? int16_t(0) : int16_t(chosen);
        get_underpainting().model = is_document ? open_documents()[size_t(chosen - first_document)] : nullptr;
        show_try();
    };
    return make_choice(std::move(row));
}

std::unique_ptr<PaletteItem> make_edge_choice()
{
    ChoiceRow row;
    row.title = L"Edges";
    row.object = objects::edge_effect_type;
    row.choices = [] {
        std::vector<Choice> choices;
        for (const auto& [edge, name] : {std::pair{FadedEdge::None, L"Straight"},
                                         {FadedEdge::Rectangle, L"Soft"},
                                         {FadedEdge::Oval, L"Oval"},
                                         {FadedEdge::Jagged, L"Torn"}})
            choices.push_back({int(edge), palette_text(name)});
        return choices;
    };
    row.current = [] { return int(get_underpainting().edge); };
    row.choose = [](int edge) {
        next_try().edge = FadedEdge(edge);
        show_try();
    };
    return make_choice(std::move(row));
}

std::unique_ptr<PaletteItem> make_button(const char* icon, const wchar_t* help, void (*press)(), int16_t object)
{
    return std::make_unique<ButtonItem>(
        icon, palette_text(help), [press](const EventRecord&) { press(); }, object);
}

} // namespace

std::wstring colour_scheme_name(int scheme)
{
    static constexpr const wchar_t* names[] = {L"Own Colors", L"One Color", L"Faded", L"Evening",
                                               L"Strong",     L"Daylight",  L"Sepia", L"Autumn"};
    static_assert(std::size(names) == colour_scheme_count + 1);
    return palette_text(names[scheme]);
}

UnderpaintingPalette::UnderpaintingPalette()
{
    RestDuringDialogs();
    constexpr int choice = 24, slider = 36, button = 28;
    constexpr auto turn = float(std::numbers::pi);
    using Values = UnderpaintingValues;
    const auto add = [this](std::unique_ptr<PaletteItem> item, int width = 0) {
        return PaletteRow::Cell{Add(std::move(item)), width};
    };
    m_rows = {
        {{add(make_preset_choice()),
          add(make_button("NewLayer", L"Add Preset", add_underpainting_preset, objects::up_add_preset), button),
          add(make_button("DeleteLayer", L"Delete Preset", delete_underpainting_preset, objects::up_delete_preset),
              button)},
         button},
        {{add(make_scheme_choice())}, choice},
        {{add(make_slider<&Values::smart_blur>(L"Smart Blur", NumberForm::Percent, 0, 1, objects::smart_blur_slider,
                                               show_smart_blur)),
          add(make_slider<&Values::hue, 0.0, 0.5 / std::numbers::pi>(L"Hue", NumberForm::Degrees, -turn, turn,
                                                                     objects::up_set_hue))},
         slider},
        {{add(make_slider<&Values::saturation>(L"Saturation", NumberForm::Percent, -1, 1, objects::up_set_saturation)),
          add(make_slider<&Values::value>(L"Value", NumberForm::Percent, -1, 1, objects::up_set_value))},
         slider},
        {{add(make_slider<&Values::contrast, 50.0, 50.0>(L"Contrast", NumberForm::Percent, -1, 1,
                                                         objects::up_set_contrast)),
          add(make_slider<&Values::brightness, 50.0, 50.0>(L"Brightness", NumberForm::Percent, -1, 1,
                                                           objects::up_set_brightness))},
         slider},
        {{add(make_edge_choice())}, choice},
        {{add(make_edge_slider()),
          add(make_button("Cloner", L"Quick Clone", quick_clone_from_preferences, objects::underpainting_palette),
              button),
          add(make_button("Reset", L"Reset", revert_underpainting, objects::underpainting_limbo), button),
          add(make_button("Commit", L"Apply", commit_underpainting, objects::underpainting_limbo), button)},
         slider},
    };
    refresh_underpainting_controls();
}

int UnderpaintingPalette::HeightFor(int) const
{
    return height_of_rows(m_rows);
}

void UnderpaintingPalette::Layout(int width, int)
{
    place_rows(m_rows, width);
}

void refresh_underpainting_controls()
{
    Underpainting& underpainting = get_underpainting();
    underpainting.Settle();
    const bool possible = can_prepare_underpainting();
    for (const int16_t object :
         {objects::smart_blur_slider, objects::up_color_scheme, objects::underpainting_style, objects::up_add_preset,
          objects::up_set_hue, objects::up_set_saturation, objects::up_set_value, objects::up_set_contrast,
          objects::up_set_brightness, objects::edge_effect_type})
        EnableObjects(possible, object, false);
    EnableObjects(possible && chosen_underpainting_preset(), objects::up_delete_preset, false);
    EnableObjects(possible && underpainting.edge != FadedEdge::None, objects::edge_slider, false);
    EnableObjects(current_document() != nullptr, objects::underpainting_palette, false);
    const bool prepares_photograph = paints_from_photographs() && underpainting.ChangesPicture();
    EnableObjects(underpainting.IsPending() || prepares_photograph, objects::underpainting_limbo, false);
    for (int16_t object = objects::smart_blur_slider; object <= objects::edge_effect_type; ++object)
        RedrawObjects(object, false);
    show_photograph();
}

namespace
{

const ValueCommands commands = {
    {745, nullptr, set_in_palette<objects::smart_blur_slider>},
    {766, nullptr, set_in_palette<objects::edge_slider>},
    {767, nullptr, set_in_palette<objects::edge_effect_type>},
    {768, nullptr, set_in_palette<objects::underpainting_style>},
    {769, nullptr, set_in_palette<objects::up_add_preset>},
    {770, nullptr, set_in_palette<objects::up_delete_preset>},
    {771, nullptr, set_in_palette<objects::up_set_hue>},
    {772, nullptr, set_in_palette<objects::up_set_saturation>},
    {773, nullptr, set_in_palette<objects::up_set_value>},
    {774, nullptr, set_in_palette<objects::up_set_contrast>},
    {775, nullptr, set_in_palette<objects::up_set_brightness>},
    {776, nullptr, set_in_palette<objects::up_set_colorscheme>},
};

} // namespace
