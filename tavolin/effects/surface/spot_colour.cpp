#include "tavolin/effects/surface/spot_colour.h"

#include "platform/toolbox/port_scopes.h"
#include "riplib/picture_database.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/colour/colour_choices.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/composited_pixels.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/float_field.h"
#include "tavolin/effects/surface/colour_affinity.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/scripts/settings_commands.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/recorded_group.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/drawn_layers.h"

#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "nxcore/strings/wide_string.h"

#include <algorithm>
#include <new>
#include <optional>

namespace
{

constexpr SettingsCommand record = {"spot_color", 306};
constexpr int16_t messages = 1;

struct Settings {
    float edge = 1; // softness of the shapes
    float threshold = 0.28f;
    AffinityWeights weights;
    uint32_t colour = 0; // that is looked for
    uint32_t ink = 0;
};

std::vector<ScriptSetting> settings_of(Settings& settings)
{
    return {single_setting("edge", settings.edge, {0, 100}),
            single_setting("threshold", settings.threshold, {0, 3}),
            single_setting("dist_weighting", settings.weights.distance, {0, 1}),
            single_setting("hue_weighting", settings.weights.hue, {0, 1}),
            single_setting("sat_weighting", settings.weights.chroma, {0, 1}),
            single_setting("lum_weighting", settings.weights.lightness, {0, 1}),
            colour_setting("1", settings.colour),
            colour_setting("2", settings.ink)};
}

// How transparent the ink is at each pixel.
class InkShape
{
public:
    InkShape(const EffectSurface& surface, const Settings& settings)
        : m_field(surface, [affinity = ColourAffinity(settings.colour, settings.weights), far = settings.weights.Sum()](
                               uint32_t pixel) { return pixel >= clear_pixel ? far : affinity.Of(pixel); }),
          m_threshold(settings.weights.Sum() * settings.threshold)
    {
        m_field.Blur(settings.edge);
    }

    void Read(int v, std::span<uint8_t> transparency) const
    {
        m_field.ReadCoverage(v, m_field.Area().left, m_threshold, transparency);
    }

private:
    FloatField m_field;
    const float m_threshold;
};

uint32_t inked(uint32_t pixel, uint32_t ink, int transparency)
{
    return change_colors(pixel, ink,
                         [transparency](int32_t under, int32_t over) {
                             return under + (((over - under) * (255 - transparency)) >> 8);
                         }) |
           (pixel & 0xFF000000);
}

EffectWork show_ink(const Settings& settings)
{
    return [&settings](EffectSurface& surface) {
        const InkShape shape(surface, settings);
        std::vector<uint8_t> transparency(size_t(rect_width(surface.Area())));
        std::vector<uint32_t> pixels(transparency.size());
        for (int v = surface.Area().top; v < surface.Area().bottom; ++v) {
            surface.Read(v, surface.Area().left, pixels);
            shape.Read(v, transparency);
            for (size_t i = 0; i < pixels.size(); ++i)
                if (transparency[i] < 255)
                    pixels[i] = inked(pixels[i], settings.ink, transparency[i]);
            surface.Write(v, surface.Area().left, pixels);
        }
        return true;
    };
}

// --- The layer of ink

// Named after the colour.
int16_t name_of_ink(uint32_t ink)
{
    enum Name : int16_t { kGrey = 612, kRed, kGreen, kBlue, kYellow, kCyan, kMagenta, kWhite, kBlack };
    const uint32_t hls = rgb_to_hls(ink);
    const uint32_t hue = hls >> 24, saturation = hls >> 16 & 0xFF, lightness = hls >> 8 & 0xFF;
    if (lightness < 25)
        return kBlack;
    if (lightness > 230)
        return kWhite;
    if (saturation < 50)
        return kGrey;
    constexpr struct {
        uint32_t end;
        Name name;
    } hues[] = {{23, kBlue}, {64, kMagenta}, {108, kRed}, {151, kYellow}, {192, kGreen}, {235, kCyan}, {256, kBlue}};
    return std::ranges::find_if(hues, [hue](const auto& part) { return hue < part.end; })->name;
}

layer* new_ink_layer(canvas& document, const Rect& area, uint32_t ink)
{
    NewLayerOptions options;
    options.with_undo = options.select = false;
    options.fill = clear_pixel | ink;
    layer* const made = new_layer_in_rect(&document, area, options);
    if (!made) {
        show_alert_message(message_no_new_layer);
        return nullptr;
    }
    TNxStringUTF8 name;
    get_ind_string_utf8(name, messages, name_of_ink(ink));
    made->name = make_numbered_layer_name(&document, name);
    made->auto_method = false; // its look is the ink's, not left to the first brush
    undo_entry_add_object(made);
    return made;
}

// Where less is selected, there is less ink, and none on clear pixels.
void put_ink(const EffectTarget& target, const InkShape& shape, uint32_t ink, layer& made)
{
    const Rect area = target.Area();
    const Point origin = target.Origin();
    std::vector<uint8_t> transparency(size_t(rect_width(area))), unselected(transparency.size());
    std::vector<uint32_t> pixels(transparency.size());
    for (int v = area.top; v < area.bottom; ++v) {
        shape.Read(v, transparency);
        target.Read(v, area.left, pixels);
        std::ranges::transform(transparency, pixels, transparency.begin(),
                               [](uint8_t ink, uint32_t pixel) { return std::max(ink, uint8_t(pixel >> 24)); });
        target.ReadUnselected(v, area.left, unselected);
        for (size_t i = 0; i < pixels.size(); ++i)
            pixels[i] = ink | uint32_t(255 - (255 - transparency[i]) * (255 - unselected[i]) / 255) << 24;
        made.pixels->pb_put(v + origin.v - made.origin_v, area.left + origin.h - made.origin_h, int(pixels.size()),
                            pixels.data());
    }
    layer_content_bounds(&made, false);
}

// Within the newest undo step. False: stopped, or no memory; then there is no new layer.
bool add_ink(const EffectTarget& target, Settings settings)
{
    constexpr int16_t progress_title = 611;
    const BusyCursor busy;
    layer* made = nullptr;
    try {
        const ProgressScope progress(indexed_text(messages, progress_title));
        const TargetSurface source(target);
        const InkShape shape(source, settings);
        const Rect area = moved_rect(target.Area(), target.Origin().h, target.Origin().v);
        if (!progress_update(0.8f, true) && (made = new_ink_layer(target.Document(), area, settings.ink)))
            put_ink(target, shape, settings.ink, *made);
    } catch (const std::bad_alloc&) {
        show_alert_message(message_out_of_memory);
    }
    if (!made)
        return false;
    made->SetLinkUrl(settings_text(record, settings_of(settings)).substr(0, 255));
    note_layer_changed(&target.Document(), made);
    return true;
}

void run_spot_color(Settings settings)
{
    const auto target = EffectTarget::Find();
    if (!target)
        return;
    DocumentChange change(target->Document());
    prepare_undo_layers(int16_t(record.opcode), &target->Document());
    if (!add_ink(*target, settings))
        return;
    change.Finish();
    record_settings(record, settings_of(settings));
}

bool spot_color_script(const ScriptCall& call)
{
    Settings settings;
    return run_settings_command(call, record, spot_color_script, settings_of(settings),
                                [&] { run_spot_color(settings); });
}

const ScriptCommands commands = {spot_color_script};

// --- The dialog

struct Slider {
    float& (*value)(Settings& settings);
    Fixed most, step;
    int16_t title;
    DialogSlider::ValueText text = slider_text_percent;
};
constexpr Fixed one = 0x10000;
constexpr Slider sliders[] = {
    {[](Settings& settings) -> float& { return settings.edge; }, 100 * one, one / 10, 160, slider_text_2dp},
    {[](Settings& settings) -> float& { return settings.threshold; }, 3 * one, one / 1000, 162},
    {[](Settings& settings) -> float& { return settings.weights.distance; }, one, one / 1000, 166},
    {[](Settings& settings) -> float& { return settings.weights.hue; }, one, one / 1000, 165},
    {[](Settings& settings) -> float& { return settings.weights.chroma; }, one, one / 1000, 167},
    {[](Settings& settings) -> float& { return settings.weights.lightness; }, one, one / 1000, 168}};

// Each press of Apply adds a layer; all of them are one step of Undo.
class SpotColourDialog
{
public:
    SpotColourDialog() : m_settings(last), m_dialog(dialog_id, show_ink(m_settings))
    {
        m_settings.colour = m_settings.ink = current_colors().main.rgb;
        if (!m_dialog.IsReady())
            return;
        m_dialog.AddPreview(kPreview);
        m_dialog.counts_around = 130;
        AddSliders();
        m_dialog.AddColour(kColour, m_settings.colour, colour_prompt);
        m_dialog.AddColour(kInk, m_settings.ink, colour_prompt);
        m_dialog.AddButton(kApply, [this] { AddInk(); });
        m_dialog.AddPicturePlaces(picking_cursor, [this](Point place) { PickColour(place); });
        m_dialog.changed = [this] { TakeSettings(); };
        m_dialog.accepting = [this] { return !m_has_changed || AskToApply(); };
        m_choices.emplace(FollowedColour::Main, [this](uint32_t rgb) { TakeInk(rgb); });
    }
    SpotColourDialog(const SpotColourDialog&) = delete;
    SpotColourDialog& operator=(const SpotColourDialog&) = delete;

    void Run()
    {
        if (!m_dialog.IsReady())
            return;
        const bool accepted = m_dialog.Run();
        if (accepted)
            last = m_settings;
        if (accepted && !m_applied.empty()) { // what was stopped left nothing to undo
            m_change->Finish();
            const RecordedAsOneStep one_step{int16_t(record.opcode)};
            for (Settings& applied : m_applied) // not before: a script must not bring what was cancelled
                record_settings(record, settings_of(applied));
        }
        m_change.reset();
    }

private:
    static constexpr int16_t dialog_id = 533, colour_prompt = 385, picking_cursor = 204;
    enum Item : int16_t { kPreview = 3, kFirstSlider = 4, kColour = 10, kInk = 11, kApply = 12 };

    void AddSliders()
    {
        for (size_t i = 0; i < std::size(sliders); ++i) {
            const Slider& slider = sliders[i];
            m_values[i] = nearest_fixed(slider.value(m_settings));
            m_dialog.AddSlider(int16_t(kFirstSlider + i), {0, slider.most, slider.step}, m_values[i], slider.text,
                               slider.title);
        }
    }

    void TakeSettings()
    {
        for (size_t i = 0; i < std::size(sliders); ++i)
            sliders[i].value(m_settings) = float(m_values[i]) / 65536;
        m_has_changed = !m_has_just_applied;
        m_has_just_applied = false;
    }

    void PickColour(Point place)
    {
        m_settings.colour = m_settings.ink =
            get_composited_pixel(&m_dialog.Target()->Document(), place.h, place.v) & 0xFFFFFF;
        set_selected_color_rgb(m_settings.colour);
        m_dialog.RefreshItem(kColour);
        m_dialog.RefreshItem(kInk);
    }

    void AddInk()
    {
        constexpr int16_t same_colour_again = 531, no = 1;
        m_has_just_applied = true;
        const bool is_known = std::ranges::count(m_applied, m_settings.colour, &Settings::ink) > 0;
        if (is_known && caution_alert(same_colour_again) == no)
            return;
        if (!m_change) {
            m_change.emplace(m_dialog.Target()->Document());
            prepare_undo_layers(int16_t(record.opcode), &m_dialog.Target()->Document());
        }
        if (!add_ink(*m_dialog.Target(), m_settings))
            return;
        m_applied.push_back(m_settings);
        tell_document_changed(m_dialog.Target()->Document()); // the dialog stays open
    }

    // The ink follows the painter's colour.
    void TakeInk(uint32_t rgb)
    {
        m_settings.ink = rgb;
        m_has_changed = true;
        const CurrentPort port(m_dialog.Dialog());
        m_dialog.RefreshItem(kInk);
        m_dialog.ShowPreview();
    }

    // False: the dialog stays.
    bool AskToApply()
    {
        constexpr int16_t not_applied = 537, apply = 1, stay = 2;
        const int16_t answer = stop_alert(not_applied);
        if (answer == apply)
            AddInk();
        return answer != stay;
    }

    static inline Settings last;

    Settings m_settings;
    EffectDialog m_dialog;
    std::array<Fixed, std::size(sliders)> m_values = {};
    std::optional<ColourChoices> m_choices;
    std::vector<Settings> m_applied;                       // a layer of ink each
    bool m_has_changed = true, m_has_just_applied = false; // since the last layer of ink
    std::optional<DocumentChange> m_change;                // from the first one on
};

} // namespace

void spot_color_command()
{
    SpotColourDialog().Run();
}
