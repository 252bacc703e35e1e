#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "platform/drawing/graphics.h"
#include "platform/drawing/theme.h"
#include "tavolin/base/dialogs/mouse_waits.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/colour/colour_choices.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/preset_popup.h"
#include "tavolin/effects/surface/woodcut.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/value_descriptors.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace
{

constexpr EffectName name = {303, 607};
constexpr const char *keyword = "woodcut", *match_keyword = "match_color", *fill_keyword = "fill_color",
                     *end_keyword = "end_woodcut";
constexpr Fixed one = 0x10000;

// --- Scripts: the settings, then the colours. They are the recorded ones, wherever they came from.

struct RecordedSize {
    const char* keyword;
    float Woodcut::*value;
    float most;
};
constexpr RecordedSize recorded_sizes[] = {{"black_edge", &Woodcut::black_edge, 100},
                                           {"erosion_edge", &Woodcut::erosion_edge, 100},
                                           {"heaviness", &Woodcut::heaviness, 1},
                                           {"color_edge", &Woodcut::colour_edge, 100}};

void record_woodcut(const Woodcut& woodcut, WoodcutColours source)
{
    record_with([&](ScriptSession& session) {
        const auto count = int16_t(woodcut.matched.size());
        session_put_header(session, {name.opcode, 0, 34 + 8 * count});
        for (const RecordedSize& size : recorded_sizes)
            session_put_bytes(session, &(woodcut.*size.value), sizeof(float), ScriptValueType::Longs);
        for (const int16_t value : {woodcut.erosion_time, count, int16_t(source), int16_t(woodcut.prints_black),
                                    int16_t(woodcut.prints_colours)})
            session_put_short(session, value);
        for (const std::vector<uint32_t>* const colours : {&woodcut.matched, &woodcut.printed})
            for (const uint32_t colour : *colours)
                session_put_long(session, int32_t(colour));
    });
}

bool read_colours(ScriptSession& session, size_t count, std::vector<uint32_t>& colours)
{
    for (size_t i = 0; i < count; ++i) {
        int32_t colour = 0;
        if (!session_get_long(session, colour))
            return false;
        colours.push_back(uint32_t(colour) & 0xFFFFFF);
    }
    return true;
}

bool read_woodcut(const ScriptCall& call, Woodcut& woodcut)
{
    ScriptSession& session = *call.session;
    for (const RecordedSize& size : recorded_sizes)
        if (!session_get_bytes(session, &(woodcut.*size.value), sizeof(float), ScriptValueType::Longs) ||
            !std::isfinite(woodcut.*size.value))
            return false;
    int16_t black = 0, colours = 0;
    for (int16_t* const value :
         {&woodcut.erosion_time, &woodcut.colour_count, &woodcut.colour_source, &black, &colours})
        if (!session_get_short(session, *value))
            return false;
    woodcut.prints_black = black != 0;
    woodcut.prints_colours = colours != 0;
    const int count = woodcut.colour_count;
    return count >= 1 && count <= int(most_woodcut_colours) && call.header.length >= 34 + 8 * count &&
           read_colours(session, size_t(count), woodcut.matched) &&
           read_colours(session, size_t(count), woodcut.printed);
}

void describe_woodcut(ScriptPosition position)
{
    for (const RecordedSize& size : recorded_sizes) {
        script_describe_float_pair(size.keyword, position, 0, size.most);
        position += 4;
    }
    script_describe_short_pair("erosion_time", position, 0, 20);
    script_describe_short_pair("n_colors", position + 2, 1, most_woodcut_colours);
    script_describe_short_pair("color_source", position + 4, 0, 2);
    script_describe_flag("output_black", position + 6);
    script_describe_flag("output_color", position + 8);
}

bool parse_colours(ScriptTextCursor& text, const char* line, size_t count, std::vector<uint32_t>& colours)
{
    for (size_t i = 0; i < count; ++i) {
        uint32_t colour = 0;
        if (!text.NextLineExpecting(line) || !text.ReadColour(colour) || !text.ExpectEnd())
            return false;
        colours.push_back(colour);
    }
    return true;
}

bool parse(const ScriptCall& call)
{
    ScriptTextCursor& text = *call.text;
    Woodcut woodcut;
    int16_t black = 0, colours = 0;
    const auto read_size = [&text](const char* word, float& size, double most) {
        double number = 0;
        const bool done = text.ReadDouble(word, number, 0, most);
        size = float(number);
        return done;
    };
    if (!read_size("black_edge", woodcut.black_edge, 100) ||
        !text.ReadShort("erosion_time", woodcut.erosion_time, 0, 20) ||
        !read_size("erosion_edge", woodcut.erosion_edge, 100) || !read_size("heaviness", woodcut.heaviness, 1) ||
        !text.ReadShort("color_source", woodcut.colour_source, 0, 2) ||
        !text.ReadShort("n_colors", woodcut.colour_count, 1, most_woodcut_colours) ||
        !read_size("color_edge", woodcut.colour_edge, 100) || !text.ReadShort("output_black", black, 0, 1) ||
        !text.ReadShort("output_color", colours, 0, 1) || !text.ExpectEnd())
        return false;
    const auto count = size_t(woodcut.colour_count);
    if (!parse_colours(text, match_keyword, count, woodcut.matched) ||
        !parse_colours(text, fill_keyword, count, woodcut.printed) || !text.NextLineExpecting(end_keyword))
        return false;
    woodcut.prints_black = black != 0;
    woodcut.prints_colours = colours != 0;
    const RecordInto into(*call.session);
    record_woodcut(woodcut, WoodcutColours(woodcut.colour_source));
    return true;
}

void print(const Woodcut& woodcut)
{
    char line[300];
    std::snprintf(line, sizeof line,
                  "woodcut black_edge %8.5f erosion_time %d erosion_edge %8.5f heaviness %8.5f color_source %d "
                  "n_colors %d color_edge %8.5f output_black %d output_color %d",
                  double(woodcut.black_edge), woodcut.erosion_time, double(woodcut.erosion_edge),
                  double(woodcut.heaviness), woodcut.colour_source, woodcut.colour_count, double(woodcut.colour_edge),
                  woodcut.prints_black, woodcut.prints_colours);
    script_print_line(line);
    const auto print_colours = [](const char* word, const std::vector<uint32_t>& colours) {
        for (const uint32_t colour : colours)
            script_print_line(std::string("  ") + word + ' ' + script_colour(colour));
    };
    print_colours(match_keyword, woodcut.matched);
    print_colours(fill_keyword, woodcut.printed);
    script_print_line(end_keyword);
}

Woodcut& last_woodcut()
{
    static Woodcut last;
    return last;
}

void run_woodcut(const Woodcut& woodcut)
{
    last_woodcut() = woodcut;
    if (run_effect(name, print_woodcut(woodcut)))
        record_woodcut(woodcut, WoodcutColours::AsTheyAre);
}

bool woodcut_script(const ScriptCall& call)
{
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(keyword, woodcut_script);
        register_script_opcode(name.opcode, woodcut_script, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        return parse(call);
    case ScriptMode::Describe:
        describe_woodcut(session_tell(*call.session));
        return session_skip_record(*call.session, call.header);
    default:
        break;
    }
    Woodcut woodcut;
    if (!read_woodcut(call, woodcut))
        return false;
    if (call.mode == ScriptMode::PrintText)
        print(woodcut);
    else if (const auto target = EffectTarget::Find(); target && find_woodcut_colours(woodcut, *target))
        run_woodcut(woodcut);
    return true;
}

const ScriptCommands commands = {woodcut_script};

// --- Presets: the settings without the colours

constexpr size_t preset_size = 24;

std::vector<uint8_t> preset_of(const Woodcut& woodcut)
{
    std::vector<uint8_t> preset(preset_size);
    preset[0] = woodcut.prints_black;
    preset[1] = woodcut.prints_colours;
    put_native(preset, 2, woodcut.colour_source);
    put_native(preset, 4, woodcut.colour_count);
    put_native(preset, 6, woodcut.erosion_time);
    put_native(preset, 8, woodcut.black_edge);
    put_native(preset, 12, woodcut.erosion_edge);
    put_native(preset, 16, woodcut.heaviness);
    put_native(preset, 20, woodcut.colour_edge);
    return preset;
}

void load_preset(std::span<const uint8_t> preset, Woodcut& woodcut)
{
    if (preset.size() < preset_size)
        return;
    woodcut.prints_black = preset[0] != 0;
    woodcut.prints_colours = preset[1] != 0;
    woodcut.colour_source = get_native<int16_t>(preset, 2);
    woodcut.colour_count = get_native<int16_t>(preset, 4);
    woodcut.erosion_time = get_native<int16_t>(preset, 6);
    size_t place = 8;
    for (const auto size : {&Woodcut::black_edge, &Woodcut::erosion_edge, &Woodcut::heaviness, &Woodcut::colour_edge}) {
        if (const auto value = get_native<float>(preset, place); std::isfinite(value))
            woodcut.*size = value;
        place += sizeof(float);
    }
}

// --- The colours as a grid of swatches

struct SwatchGrid {
    SwatchGrid(const Rect& place, size_t count) : place(place)
    {
        const auto room = [&place](int pitch) {
            return size_t(rect_width(place) / pitch) * size_t(rect_height(place) / pitch);
        };
        while (room(pitch + 1) >= std::max<size_t>(count, 1))
            ++pitch;
        columns = rect_width(place) / pitch;
    }

    RECT SwatchAt(size_t index) const
    {
        const int left = place.left + int(index) % columns * pitch, top = place.top + int(index) / columns * pitch;
        return {left + 1, top + 1, left + pitch - 1, top + pitch - 1};
    }
    size_t IndexAt(Point point) const // may be beyond the last one
    {
        const int column = (point.h - place.left) / pitch, row = (point.v - place.top) / pitch;
        return column < columns ? size_t(row) * size_t(columns) + size_t(column) : SIZE_MAX;
    }

    const Rect place;
    int pitch = 3;
    int columns = 0;
};

// --- The dialog

enum Item : int16_t {
    kPreview = 3,
    kPresets = 5,
    kSave = 6,
    kPrintsBlack = 7,
    kPrintsColours = 8,
    kFirstBlackSlider = 9,
    kFromPicture = 13,
    kFromColourSet = 14,
    kColourCount = 15,
    kColourEdge = 16,
    kSwatches = 17
};

int16_t rounded(Fixed value)
{
    return int16_t((value + one / 2) >> 16);
}

class WoodcutDialog
{
public:
    explicit WoodcutDialog(Woodcut& woodcut) : m_woodcut(woodcut), m_dialog(dialog_id, print_woodcut(woodcut))
    {
        if (!m_dialog.IsReady())
            return;
        {
            const BusyCursor busy;
            FindColours();
        }
        m_dialog.AddPreview(kPreview);
        m_dialog.counts_around = 130;
        m_dialog.AddPreviewColours(
            [this](uint32_t colour) { SelectSwatch(nearest_colour(m_woodcut.matched, colour)); });
        m_dialog.AddCheckBox(kPrintsBlack, m_prints_black);
        m_dialog.AddCheckBox(kPrintsColours, m_prints_colours);
        m_dialog.AddRadios(kFromPicture, 2, m_source);
        AddSliders();
        m_dialog.AddOwnItem(kSwatches,
                            {.draw = [this](Graphics& graphics, const Rect& place) { Draw(graphics, place); },
                             .press = [this](Point press) { return PressSwatches(press); }});
        m_presets.emplace(m_dialog, kPresets, presets_menu, preset_type);
        m_dialog.AddButton(kSave, [this] { m_presets->Save(preset_of(m_woodcut)); });
        ShowSettings();
        m_dialog.changed = [this] { TakeChange(); };
        m_choices.emplace(FollowedColour::Selected, [this](uint32_t rgb) { TakeColour(rgb); });
    }
    WoodcutDialog(const WoodcutDialog&) = delete;
    WoodcutDialog& operator=(const WoodcutDialog&) = delete;

    bool Run() { return m_dialog.Run(); }

private:
    static constexpr int16_t dialog_id = 530, presets_menu = 531;
    static constexpr OSType preset_type = 'WCPS';
    static constexpr size_t none = SIZE_MAX;
    enum Source : int16_t { kPicture = 0, kColourSet = 1 }; // in the order of the buttons

    void AddSliders()
    {
        constexpr DialogSlider::Range size = {one, 100 * one, one / 10};
        m_black_sliders = {&m_dialog.AddSlider(9, size, m_black_edge, slider_text_1dp, 152),
                           &m_dialog.AddSlider(10, {0, 20 * one, one}, m_erosion_time, slider_text_whole, 153),
                           &m_dialog.AddSlider(11, size, m_erosion_edge, slider_text_1dp, 154),
                           &m_dialog.AddSlider(12, {0, one, one / 1000}, m_heaviness, slider_text_percent, 155)};
        m_count_slider =
            &m_dialog.AddSlider(kColourCount, {one, 256 * one, one}, m_colour_count, slider_text_whole, 157);
        m_edge_slider = &m_dialog.AddSlider(kColourEdge, {0, 100 * one, one / 10}, m_colour_edge, slider_text_1dp, 158);
    }

    // From the woodcut to the controls
    void ShowSettings()
    {
        const auto fixed = [](double value, double least, double most) {
            return nearest_fixed(std::clamp(value, least, most));
        };
        m_black_edge = fixed(double(m_woodcut.black_edge), 1, 100);
        m_erosion_time = fixed(m_woodcut.erosion_time, 0, 20);
        m_erosion_edge = fixed(double(m_woodcut.erosion_edge), 1, 100);
        m_heaviness = fixed(double(m_woodcut.heaviness), 0, 1);
        m_colour_count = fixed(m_woodcut.colour_count, 1, 256);
        m_colour_edge = fixed(double(m_woodcut.colour_edge), 0, 100);
        m_prints_black = m_woodcut.prints_black;
        m_prints_colours = m_woodcut.prints_colours;
        m_source = m_woodcut.colour_source == int16_t(WoodcutColours::ColourSet) ? kColourSet : kPicture;
        m_dialog.RefreshItems();
        EnableControls();
    }

    // And back
    void TakeChange()
    {
        if (const std::vector<uint8_t> preset = m_presets->NewChoice(); !preset.empty()) {
            load_preset(preset, m_woodcut);
            ShowSettings();
        }
        m_woodcut.black_edge = float(m_black_edge) / 65536;
        m_woodcut.erosion_time = rounded(m_erosion_time);
        m_woodcut.erosion_edge = float(m_erosion_edge) / 65536;
        m_woodcut.heaviness = float(m_heaviness) / 65536;
        m_woodcut.colour_edge = float(m_colour_edge) / 65536;
        m_woodcut.colour_count = rounded(m_colour_count);
        m_woodcut.prints_black = m_prints_black != 0;
        m_woodcut.prints_colours = m_prints_colours != 0;
        m_woodcut.colour_source = int16_t(m_source == kColourSet ? WoodcutColours::ColourSet : WoodcutColours::Picture);
        EnableControls();
        if (m_woodcut.colour_source != m_found_source || m_woodcut.colour_count != m_found_count)
            FindColours();
        m_dialog.DrawOwnItem(kSwatches);
    }

    void EnableControls()
    {
        for (DialogSlider* const slider : m_black_sliders)
            slider->Enable(m_prints_black != 0);
        m_count_slider->Enable(m_prints_colours && m_source == kPicture);
        m_edge_slider->Enable(m_prints_colours != 0);
        m_dialog.EnableControl(kFromPicture, m_prints_colours != 0);
        m_dialog.EnableControl(kFromColourSet, m_prints_colours != 0);
    }

    // The painter's own changes of the colours go with the old ones.
    void FindColours()
    {
        m_found_source = m_woodcut.colour_source;
        m_found_count = m_woodcut.colour_count;
        m_selected = none;
        find_woodcut_colours(m_woodcut, *m_dialog.Target());
    }

    void Draw(Graphics& graphics, const Rect& place) const
    {
        graphics.FillRect({place.left, place.top, place.right, place.bottom}, theme::face);
        if (!m_woodcut.prints_colours)
            return;
        const SwatchGrid grid(place, m_woodcut.printed.size());
        for (size_t i = 0; i < m_woodcut.printed.size(); ++i) {
            const RECT swatch = grid.SwatchAt(i);
            if (i == m_selected)
                graphics.FillRect({swatch.left - 1, swatch.top - 1, swatch.right + 1, swatch.bottom + 1}, 0xFFFF0000);
            graphics.FillRect(swatch, 0xFF000000 | m_woodcut.printed[i]);
        }
    }

    bool PressSwatches(Point press)
    {
        const SwatchGrid grid(m_dialog.PlaceOf(kSwatches), m_woodcut.printed.size());
        do {
            if (MacPtInRect(press, &grid.place))
                SelectSwatch(grid.IndexAt(press));
        } while (wait_click_or_drag(press) != MouseWait::Released);
        return false;
    }

    // The current colour becomes that of the swatch, and changes it from then on.
    void SelectSwatch(size_t index)
    {
        if (!m_woodcut.prints_colours || index >= m_woodcut.printed.size() || index == m_selected)
            return;
        m_selected = none;
        set_selected_color_rgb(m_woodcut.printed[index]);
        m_selected = index;
        m_dialog.DrawOwnItem(kSwatches);
    }

    void TakeColour(uint32_t rgb)
    {
        if (m_selected == none)
            return;
        m_woodcut.printed[m_selected] = rgb;
        m_dialog.DrawOwnItem(kSwatches);
    }

    Woodcut& m_woodcut;
    Fixed m_black_edge = 0, m_erosion_time = 0, m_erosion_edge = 0, m_heaviness = 0, m_colour_count = 0,
          m_colour_edge = 0;
    int16_t m_prints_black = 0, m_prints_colours = 0, m_source = kPicture;
    int16_t m_found_source = 0, m_found_count = 0; // of the present colours
    size_t m_selected = none;
    EffectDialog m_dialog;
    std::array<DialogSlider*, 4> m_black_sliders = {};
    DialogSlider *m_count_slider = nullptr, *m_edge_slider = nullptr;
    std::optional<PresetPopup> m_presets;
    std::optional<ColourChoices> m_choices;
};

} // namespace

void woodcut_command()
{
    Woodcut woodcut = last_woodcut();
    if (woodcut.colour_source == int16_t(WoodcutColours::AsTheyAre)) // left by a script
        woodcut.colour_source = int16_t(WoodcutColours::Picture);
    if (WoodcutDialog(woodcut).Run())
        run_woodcut(woodcut);
}
