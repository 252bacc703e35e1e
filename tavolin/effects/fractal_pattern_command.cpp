#include "platform/drawing/bitmap.h"
#include "platform/drawing/graphics.h"
#include "riplib/picture_database.h"
#include "riplib/rip.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/colour/colour_sources.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/fractal_pattern.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/settings_commands.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/upcalls/document_windows.h"

#include <algorithm>
#include <array>
#include <bit>
#include <charconv>
#include <cmath>
#include <new>
#include <string_view>

namespace
{

constexpr SettingsCommand record = {"make_fractal_texture", 146, ScriptNeeds::Nothing};
constexpr Fixed one = 0x10000;

FractalSettings last;

std::vector<ScriptSetting> settings_of(FractalSettings& settings)
{
    return {short_setting("edge", settings.edge, {64, 2048}),
            double_setting("power", settings.power, {-3, 1}),
            double_setting("feature_size", settings.feature_size, {0, 1}),
            double_setting("softness", settings.softness, {0, 1}),
            long_setting("angle", settings.angle, {0, 411776}).MayBeMissing(),
            double_setting("thinness", settings.thinness, {0, 1}).MayBeMissing()};
}

// Texts may tell the angle in radians. The lines that scripts print hold the stored number.
void take_radians(ScriptTextCursor& text)
{
    constexpr std::string_view word = " angle ";
    constexpr double whole_turn = 6.2832;
    std::string line = ' ' + ScriptTextCursor(text).ScanRest();
    size_t start = line.find(word);
    if (start != std::string::npos)
        start = line.find_first_not_of(' ', start + word.size());
    if (start == std::string::npos)
        return;
    double angle = 0;
    const char* const first = line.data() + start;
    const auto [end, error] = std::from_chars(first, line.data() + line.size(), angle);
    if (error != std::errc() || !(angle > 0) || angle > whole_turn)
        return;
    line.replace(start, size_t(end - first), std::to_string(std::lround(angle * one)));
    text = ScriptTextCursor(line);
}

// Empty when the painter stopped it, or after a message.
std::vector<uint32_t> make_with_progress(const FractalSettings& settings)
{
    constexpr int16_t messages = 1, progress_title = 401;
    const BusyCursor busy;
    try {
        const ProgressScope progress(indexed_text(messages, progress_title));
        return make_fractal(settings, [](float done) { return !progress_update(done, true); });
    } catch (const std::bad_alloc&) {
        show_alert_message(message_out_of_memory);
        return {};
    }
}

bool make_fractal_pattern_document(const FractalSettings& settings)
{
    const std::vector<uint32_t> pixels = make_with_progress(settings);
    const int edge = settings.edge;
    canvas* const document =
        pixels.empty() ? nullptr : new_document(edge, edge, make_default_document_name(), 0xFFFFFF, true);
    if (!document)
        return false;
    for (int v = 0; v < edge; ++v)
        document->pixels->pb_put_nomask(v, 0, edge, &pixels[size_t(v) * size_t(edge)]);
    document->paper_color = get_current_paper_color();
    if (!open_document_window(document))
        return false;
    tell_document_changed(*document);
    return true;
}

void run_make_fractal_pattern()
{
    if (make_fractal_pattern_document(last))
        record_settings(record, settings_of(last));
}

bool fractal_script(const ScriptCall& call)
{
    FractalSettings settings = last;
    if (call.mode != ScriptMode::PlayBack) {
        settings.angle = 0;
        settings.thinness = 0;
    }
    if (call.mode == ScriptMode::ParseText)
        take_radians(*call.text);
    const bool done = run_settings_command(call, record, fractal_script, settings_of(settings), [&] {
        settings.edge = int16_t(std::bit_floor(unsigned(std::clamp<int>(settings.edge, 64, 2048))));
        last = settings;
        run_make_fractal_pattern();
    });
    if (call.mode == ScriptMode::Register)
        set_script_opcode_flags(record.opcode, ScriptAttributes::SwitchesPicture | ScriptAttributes::EndsMapping);
    return done;
}

const ScriptCommands commands = {fractal_script};

// --- The dialog

enum Item : int16_t {
    kPreview = 3,
    kPower = 4,
    kFeatureSize = 5,
    kSoftness = 6,
    kAngle = 7,
    kThinness = 8,
    kFirstEdge = 9,
    kColours = 15,
};

constexpr int16_t least_edge = 128;
constexpr int edge_count = 5;

// Larger patterns need more memory than there may be.
int possible_edges()
{
    constexpr uint64_t kept_free = 150000;
    const uint64_t memory = RIP_instance().GetTotalMemForApp();
    const uint64_t left = memory > kept_free ? memory - kept_free : 0;
    return left >= 38600000 ? 5 : left >= 9650000 ? 4 : left >= 2420000 ? 3 : 2;
}

class FractalPreview
{
public:
    void Make(FractalSettings settings)
    {
        constexpr double least = 1.0 / 64;
        settings.edge = side;
        settings.feature_size = std::max(settings.feature_size, least);
        settings.thinness = std::max(settings.thinness, least);
        const std::vector<uint32_t> pixels = make_fractal(settings, [](float) { return true; });
        std::ranges::transform(pixels, m_bitmap.Row(0), [](uint32_t pixel) { return pixel | 0xFF000000; });
    }

    void Draw(Graphics& graphics, const Rect& place) const
    {
        graphics.DrawBitmap(
            m_bitmap,
            {float(place.left), float(place.top), float(place.right - place.left), float(place.bottom - place.top)},
            {0, 0, side, side});
    }

private:
    static constexpr int16_t side = 128;
    NativeBitmap m_bitmap{side, side};
};

} // namespace

void make_fractal_pattern_command()
{
    constexpr int16_t dialog_id = 64, colours_menu = 12;
    constexpr int16_t power_title = 113, size_title = 114, softness_title = 115, angle_title = 102,
                      thinness_title = 939;

    FractalSettings settings = last;
    EffectDialog dialog(dialog_id, nullptr, std::nullopt);
    const auto slider = [&dialog](int16_t item, Fixed least, Fixed most, double& value, Fixed& shown, int16_t title) {
        shown = Fixed(std::lround(value * one));
        dialog.AddSlider(item, {least, most, one / 256}, shown, slider_text_percent, title);
    };
    std::array<Fixed, 4> shown = {};
    slider(kPower, -3 * one, one, settings.power, shown[0], power_title);
    slider(kFeatureSize, one / 1000, one, settings.feature_size, shown[1], size_title);
    slider(kSoftness, 0, one, settings.softness, shown[2], softness_title);
    dialog.AddSlider(kAngle, {0, 411776, 1143}, settings.angle, slider_text_radians, angle_title);
    slider(kThinness, one / 50, one, settings.thinness, shown[3], thinness_title);

    const int edges = possible_edges();
    auto edge = int16_t(std::countr_zero(unsigned(settings.edge / least_edge)));
    if (settings.edge < least_edge)
        edge = -1; // of a script
    else if (edge >= edges)
        edge = 1;
    dialog.AddRadios(kFirstEdge, edge_count, edge);
    for (int i = edges; i < edge_count; ++i)
        dialog.EnableControl(int16_t(kFirstEdge + i), false);
    auto colours = int16_t(settings.colours);
    dialog.AddPopup(kColours, colours_menu, colours);

    FractalPreview preview;
    preview.Make(settings);
    dialog.AddOwnItem(kPreview,
                      {.draw = [&](Graphics& graphics, const Rect& place) { preview.Draw(graphics, place); }});
    dialog.changed = [&] {
        const auto [power, feature_size, softness, thinness] = shown;
        settings.power = power / double(one);
        settings.feature_size = feature_size / double(one);
        settings.softness = softness / double(one);
        settings.thinness = thinness / double(one);
        settings.colours = FractalColours(colours);
        if (edge >= 0)
            settings.edge = int16_t(least_edge << edge);
        preview.Make(settings);
        dialog.DrawOwnItem(kPreview);
    };
    if (!dialog.RunModal())
        return;
    if (edge >= 0)
        settings.edge = int16_t(least_edge << edge);
    settings.feature_size = std::max(settings.feature_size, 2.0 / settings.edge); // no wave is shorter than two pixels
    last = settings;
    run_make_fractal_pattern();
}
