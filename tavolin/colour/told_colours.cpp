#include "tavolin/colour/told_colours.h"

#include "bristlon/shared/pixels.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/colour/mixer_pickup.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/scripts/body_commands.h"
#include "tavolin/scripts/number_commands.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/upcalls/scripted_work.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace
{

// --- The open set, as three bytes for each colour

constexpr BodyScriptCommand set_record = {"color_set", 357, 0};

std::optional<ColorSet> played_set;
std::optional<std::vector<uint8_t>> told_set; // by all recordings; none: they may differ

void set_played(std::optional<ColorSet> set)
{
    played_set = std::move(set);
    hand_to_brushes(painted_color_set());
}

std::vector<uint8_t> bytes_of(const ColorSet& set)
{
    std::vector<uint8_t> bytes;
    for (const ColourSquare& square : set.squares)
        for (const int shift : {16, 8, 0})
            bytes.push_back(uint8_t(square.rgb >> shift));
    return bytes;
}

bool set_command(const ScriptCall& call)
{
    return run_body_script_command(call, set_record, set_command, [](const ScriptBody& body) {
        ColorSet set;
        const std::vector<uint8_t>& bytes = body.bytes;
        for (size_t i = 0; i + 3 <= bytes.size() && set.squares.size() < ColorSet::most_squares; i += 3)
            set.squares.emplace_back().rgb = uint32_t(bytes[i] << 16 | bytes[i + 1] << 8 | bytes[i + 2]);
        set_played(std::move(set));
        tell_painted_color_set();
        return true;
    });
}

const PlaybackWatcher set_watcher([](PlaybackMode) {},
                                  [](bool) {
                                      if (played_set)
                                          set_played({});
                                  });

// --- The mixer's paint: which of it there is, then the colours

constexpr BodyScriptCommand mixer_record = {"mixer_paint", 358, 0};
enum MixerParts : uint16_t { kStrip = 1, kReversed = 2, kGrid = 4, kDirtyBrush = 8 };

template <class Paint, class Use>
void for_each_told_colour(Paint& paint, const Use& use)
{
    if (paint.has_strip)
        std::ranges::for_each(paint.strip, use);
    if (paint.has_grid)
        for (auto& column : paint.grid)
            std::ranges::for_each(column, use);
}

std::vector<uint8_t> bytes_of(const MixerPaint& paint)
{
    BigEndianWriter record;
    record.Add(uint16_t(paint.has_strip * kStrip | paint.reversed * kReversed | paint.has_grid * kGrid |
                        paint.dirty_brush * kDirtyBrush));
    for_each_told_colour(paint, [&record](uint32_t colour) { record.Add(colour); });
    return record.bytes();
}

MixerPaint paint_of(const std::vector<uint8_t>& bytes)
{
    BigEndianReader record(bytes);
    const auto parts = record.Get<uint16_t>();
    MixerPaint paint;
    paint.has_strip = parts & kStrip;
    paint.reversed = parts & kReversed;
    paint.has_grid = parts & kGrid;
    paint.dirty_brush = parts & kDirtyBrush;
    for_each_told_colour(paint, [&record](uint32_t& colour) { colour = record.Get<uint32_t>(); });
    return paint;
}

bool mixer_command(const ScriptCall& call)
{
    return run_body_script_command(call, mixer_record, mixer_command, [](const ScriptBody& body) {
        set_mixer_paint(paint_of(body.bytes));
        take_mixer_change(); // strokes tell no more of it
        record_mixer_paint();
        return true;
    });
}

// --- The main colour as hue controls have it, which its red, green and blue don't tell exactly

constexpr ScriptNumberField tone_fields[] = {{"hue", ScriptNumber::Short, 0, 255},
                                             {"saturation", ScriptNumber::Short, 0, 255},
                                             {"lightness", ScriptNumber::Short, 0, 255}};
constexpr NumberScriptCommand tone_record = {"color_tone", 359, ScriptNeeds::Quiet, tone_fields};

void record_tone(uint32_t hls)
{
    record_script_numbers(tone_record, {int32_t(hls >> 24), int32_t(hls >> 16 & 0xFF), int32_t(hls >> 8 & 0xFF)});
}

bool tone_command(const ScriptCall& call)
{
    return run_number_script_command(call, tone_record, tone_command, [](ScriptNumbers told) {
        const auto byte = [told](size_t at) { return uint32_t(std::clamp(told[at], 0, 255)); };
        current_colors().main.hls = byte(0) << 24 | byte(1) << 16 | byte(2) << 8;
        record_tone(current_colors().main.hls);
    });
}

bool brush_varies_tones()
{
    const ColorVariabilityProc vary = engine_state().color_variability_proc;
    return vary && vary(BrushCMPMessage::IsActive, nullptr, nullptr) &&
           vary(BrushCMPMessage::WorksInHLS, nullptr, nullptr);
}

const ScriptCommands commands = {set_command, mixer_command, tone_command};

} // namespace

const ColorSet& painted_color_set()
{
    return played_set ? *played_set : color_set();
}

void tell_painted_color_set()
{
    if (!is_script_recording())
        return;
    std::vector<uint8_t> now = bytes_of(painted_color_set());
    if (told_set == now)
        return;
    record_script_body(set_record, {{}, now});
    told_set = std::move(now);
}

void tell_color_set_again()
{
    told_set.reset();
}

void tell_color_tone()
{
    const PaintColour& main = current_colors().main;
    if (is_script_recording() && main.hls != rgb_to_hls(main.chosen) && brush_varies_tones())
        record_tone(main.hls);
}

void tell_mixer_paint()
{
    if (!is_script_recording() || !take_mixer_change())
        return;
    record_mixer_paint();
    record_start_random(); // bristles grow anew when they get other paint
}

void record_mixer_paint()
{
    record_script_body(mixer_record, {{}, bytes_of(mixer_paint())});
}
