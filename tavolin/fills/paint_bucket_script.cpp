#include "tavolin/fills/paint_bucket_script.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/mask_values.h"
#include "tavolin/document/rects.h"
#include "tavolin/engine/paint_layer.h"
#include "tavolin/fills/paint_bucket.h"
#include "tavolin/layers/layer_conversion.h"
#include "tavolin/materials/current_gradation.h"
#include "tavolin/materials/fill_source.h"
#include "tavolin/scripts/number_commands.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/selection/erasing.h"

#include <algorithm>
#include <array>

namespace
{

constexpr uint16_t options_needs = ScriptNeeds::Quiet;
std::optional<Rect> played_limit; // for the next click
ToldFill played_fill = ToldFill::LikeColours;

void forget_played_options()
{
    played_limit.reset();
    played_fill = ToldFill::LikeColours;
}
const PlaybackWatcher watcher([](PlaybackMode) { forget_played_options(); }, [](bool) {});

FillSource source_of(int32_t number)
{
    return number >= 0 && number <= int32_t(FillSource::Weave) ? FillSource(number) : FillSource::Colour;
}

// --- Options

constexpr ScriptNumberField option_fields[] = {{"layer", ScriptNumber::Short, 0, 255},
                                               {"with", ScriptNumber::Short, 0, 255},
                                               {"tolerance", ScriptNumber::Short, 0, 255},
                                               {"feather", ScriptNumber::Short, 0, 255},
                                               {"antialias", ScriptNumber::Short, 0, 1}};
constexpr NumberScriptCommand options = {"paint_bucket_options_5", 266, options_needs, option_fields};
constexpr uint16_t threshold_control = 50; // of lines

void record_options()
{
    const BucketOptions& now = bucket_options();
    if (now.between_lines)
        record_control_long(threshold_control, now.line_threshold);
    record_script_numbers(options,
                          {now.between_lines, int32_t(fill_source()), now.tolerance, now.feather, now.smooth_edges});
}

void play_options(bool between_lines, FillSource source, const std::array<int32_t, 3>& range)
{
    BucketOptions changed = bucket_options();
    changed.between_lines = between_lines;
    changed.tolerance = std::clamp(range[0], 0, 255);
    changed.feather = std::clamp(range[1], 0, 255);
    changed.smooth_edges = range[2] != 0;
    set_bucket_options(changed);
    set_fill_source(source);
    forget_played_options();
    record_options();
}

bool options_command(const ScriptCall& call)
{
    return run_number_script_command(call, options, options_command, [](ScriptNumbers values) {
        play_options(values[0] == 1, source_of(values[1]), {values[2], values[3], values[4]});
    });
}

// Older scripts filled exactly one colour, and with no gradient.
constexpr NumberScriptCommand options_3 = {"paint_bucket_options_3", 116, options_needs,
                                           std::span(option_fields).first(2)};

bool options_3_command(const ScriptCall& call)
{
    return run_number_script_command(call, options_3, options_3_command, [](ScriptNumbers values) {
        const FillSource source = source_of(values[1]);
        play_options(values[0] == 1, source == FillSource::Gradation ? FillSource::Colour : source, {});
    });
}

constexpr ScriptNumberField first_option_fields[] = {{"what", ScriptNumber::Short, 0, 20},
                                                     {"with", ScriptNumber::Short, 0, 20},
                                                     {"direction", ScriptNumber::Short, 0, 8}};
constexpr NumberScriptCommand first_options = {"paint_bucket_options", 51, options_needs, first_option_fields};

// These had their own numbers, and their gradient always ran between the two current colours.
void play_first_options(ScriptNumbers values)
{
    constexpr int32_t gradient = 2, clone_source = 3;
    constexpr int32_t directions = 8, eighth = Gradation::full_turn / 8, upwards = 2;
    if (values[1] == gradient) {
        Gradation plain;
        plain.of_current_colours = true;
        plain.colours = {0, 0};
        plain.angle = current_gradation().angle;
        set_current_gradation(plain);
    }
    if (values[2] >= 0 && values[2] < directions) {
        Gradation turned = current_gradation();
        turned.angle = (values[2] + upwards) % directions * eighth;
        set_current_gradation(turned);
    }
    const bool known = values[0] >= 0 && values[0] <= int32_t(ToldFill::BetweenLines);
    const ToldFill told = known ? ToldFill(values[0]) : ToldFill::Everything;
    play_options(told == ToldFill::BetweenLines,
                 values[1] == gradient       ? FillSource::Gradation
                 : values[1] == clone_source ? FillSource::CloneSource
                                             : FillSource::Colour,
                 {});
    if (told == ToldFill::LikeColours || told == ToldFill::BetweenLines)
        return;
    played_fill = told;
    record_script_numbers(first_options, values); // newer ones don't know it
}

bool first_options_command(const ScriptCall& call)
{
    return run_number_script_command(call, first_options, first_options_command, play_first_options);
}

// --- Places

constexpr double far_away = 32767;
constexpr ScriptNumberField limit_fields[] = {{"top", ScriptNumber::Short, -far_away, far_away},
                                              {"left", ScriptNumber::Short, -far_away, far_away},
                                              {"bottom", ScriptNumber::Short, -far_away, far_away},
                                              {"right", ScriptNumber::Short, -far_away, far_away}};
constexpr NumberScriptCommand limiting = {"paint_bucket_limit_rect", 88, ScriptNeeds::Picture, limit_fields};

constexpr ScriptNumberField click_fields[] = {{"x", ScriptNumber::Short, -far_away, far_away},
                                              {"y", ScriptNumber::Short, -far_away, far_away}};
constexpr NumberScriptCommand clicking = {"paint_bucket_click_3", bucket_click_name, ScriptNeeds::Picture,
                                          click_fields};
constexpr NumberScriptCommand first_clicking = {"paint_bucket_click", 52, ScriptNeeds::Picture, click_fields};

// In the document.
struct PlayedClick {
    Point place;
    std::optional<Rect> limit;
};

// Nothing where that cannot be painted on.
std::optional<PlayedClick> find_click(canvas& document, const ScriptCall& call, ScriptNumbers place)
{
    const std::optional<Point> recorded_origin = take_painted_from(call);
    const std::optional<Rect> limit = std::exchange(played_limit, {});
    const bool on_mask = MaskValues(document).Exist();
    if (refuse_locked_target(document))
        return {};
    if (cruiser* const current = document.current_layer; !on_mask && current && current->type != CruiserType::Group)
        commit_dynamic_layer(current); // as the painter had agreed to
    const picture* const target = current_paint_layer();
    if (!target)
        return {};
    const Point origin = recorded_origin.value_or(Point{target->origin_v, target->origin_h});
    PlayedClick click = {{to_short(place[1] + origin.v), to_short(place[0] + origin.h)}, limit};
    rect_mapping_map_point(playback_mapping(call), click.place);
    if (click.limit) {
        click.limit = moved_rect(*click.limit, origin.h, origin.v);
        rect_mapping_map_rect(playback_mapping(call), *click.limit);
    }
    return click;
}

void play_click(canvas& document, const ScriptCall& call, ScriptNumbers place)
{
    if (const std::optional<PlayedClick> click = find_click(document, call, place))
        fill_from_point(&document, click->place, click->limit);
}

bool limit_command(const ScriptCall& call)
{
    return run_number_script_command(call, limiting, limit_command, [](ScriptNumbers sides) {
        played_limit = Rect{to_short(sides[0]), to_short(sides[1]), to_short(sides[2]), to_short(sides[3])};
    });
}

bool click_command(const ScriptCall& call)
{
    return run_number_script_command(call, clicking, click_command,
                                     [&call](ScriptNumbers place) { play_click(*current_document(), call, place); });
}

bool first_click_command(const ScriptCall& call)
{
    return run_number_script_command(call, first_clicking, first_click_command, [&call](ScriptNumbers place) {
        canvas& document = *current_document();
        BucketOptions exact = bucket_options();
        exact.tolerance = exact.feather = 0;
        exact.smooth_edges = false;
        set_bucket_options(exact);
        if (played_fill == ToldFill::LikeColours)
            return play_click(document, call, place);
        if (const std::optional<PlayedClick> click = find_click(document, call, place)) {
            fill_as_told(document, click->place, played_fill);
            record_painted_from({}); // whatever it was
            record_script_numbers(first_clicking, {click->place.h, click->place.v});
        }
    });
}

// --- What else older scripts have

bool threshold_command(const ScriptCall& call)
{
    constexpr char keyword[] = "mask_threshold_slider";
    int32_t value = 0;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(keyword, threshold_command);
        register_script_control(threshold_control, threshold_command, true);
        return true;
    case ScriptMode::ParseText:
        return script_parse_control_value(call, threshold_control, ControlForm::Percent);
    case ScriptMode::PrintText:
        return session_get_long(*call.session, value) &&
               script_print_control_value(keyword, value, ControlForm::Percent);
    case ScriptMode::PlayBack: {
        if (!session_get_long(*call.session, value))
            return false;
        BucketOptions changed = bucket_options();
        changed.line_threshold = std::clamp(value, 0, 0x10000);
        set_bucket_options(changed);
        return true;
    }
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

// Told which colours a fill took in; it finds them itself.
struct ColourLimits {
    static constexpr uint16_t opcode = 75;
    static constexpr int32_t record_size = 278; // with a byte that makes it even
    static constexpr const char* names[] = {"hue", "saturation", "value"};

    std::array<int16_t, 6> ends = {}; // least and most of each
    bool wraps = false;               // hues from the most on over the end to the least

    std::array<uint8_t, 256> Hues() const
    {
        std::array<uint8_t, 256> hues = {};
        for (int hue = 0; hue < 256; ++hue)
            hues[size_t(hue)] = wraps ? hue < ends[0] || hue >= ends[1] : hue >= ends[0] && hue <= ends[1];
        return hues;
    }

    bool Parse(ScriptTextCursor& text)
    {
        for (size_t i = 0; i < std::size(names); ++i) {
            if (!text.ExpectKeyword(names[i]) || !text.ReadShort("min", ends[2 * i], 0, 255) ||
                !text.ReadShort("max", ends[2 * i + 1], 0, 255))
                return false;
            if (i == 0)
                wraps = text.MatchKeyword("wraps");
        }
        return text.ExpectEnd();
    }

    void Print() const
    {
        std::string line = "seed_fill_data";
        for (size_t i = 0; i < std::size(names); ++i)
            line += std::string(" ") + names[i] + " min " + std::to_string(ends[2 * i]) + " max " +
                    std::to_string(ends[2 * i + 1]) + (i == 0 && wraps ? " wraps" : "");
        script_print_line(line);
    }
};

bool colour_limits_command(const ScriptCall& call)
{
    ColourLimits limits;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("seed_fill_data", colour_limits_command);
        register_script_opcode(ColourLimits::opcode, colour_limits_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText: {
        if (!limits.Parse(*call.text))
            return false;
        session_put_header(*call.session, {ColourLimits::opcode, 0, ColourLimits::record_size});
        for (const int16_t end : limits.ends)
            session_put_short(*call.session, end);
        const auto wraps = uint8_t(limits.wraps);
        session_put_bytes(*call.session, &wraps, 1, ScriptValueType::Bytes);
        const std::array<uint8_t, 256> hues = limits.Hues();
        session_put_bytes(*call.session, hues.data(), int32_t(hues.size()), ScriptValueType::Bytes);
        session_put_bytes(*call.session, &wraps, 1, ScriptValueType::Bytes);
        return true;
    }
    case ScriptMode::PrintText: {
        uint8_t wraps = 0;
        for (int16_t& end : limits.ends)
            if (!session_get_short(*call.session, end))
                return false;
        if (!session_get_bytes(*call.session, &wraps, 1, ScriptValueType::Bytes) ||
            !session_get_bytes(*call.session, nullptr, 257, ScriptValueType::Bytes))
            return false;
        limits.wraps = wraps != 0;
        limits.Print();
        return true;
    }
    default:
        return session_skip_record(*call.session, call.header);
    }
}

// A rectangle that takes a colour. Scripts have it as a record only.
bool rectangle_command(const ScriptCall& call)
{
    constexpr uint16_t opcode = 14;
    if (call.mode == ScriptMode::Register) {
        register_script_opcode(opcode, rectangle_command, ScriptNeeds::Picture);
        return true;
    }
    if (call.mode != ScriptMode::PlayBack)
        return session_skip_record(*call.session, call.header);
    int32_t colour = 0;
    std::array<int16_t, 4> sides = {};
    const bool complete = session_get_long(*call.session, colour) && std::ranges::all_of(sides, [&](int16_t& side) {
                              return session_get_short(*call.session, side);
                          });
    canvas* const document = current_document();
    if (!complete || !document)
        return false;
    Rect area = {sides[0], sides[1], sides[2], sides[3]};
    rect_mapping_map_rect(playback_mapping(call), area);
    area = common_rect(area, document->Whole());
    if (is_empty_rect(area))
        return true;
    erase_selected_area(*document, *document, area, uint32_t(colour),
                        call.header.word2 ? ErasedPart::Selected : ErasedPart::WholeRectangle);
    document->RefreshViewRect(area);
    return true;
}

const ScriptCommands commands = {options_command,   options_3_command,     first_options_command,
                                 limit_command,     click_command,         first_click_command,
                                 threshold_command, colour_limits_command, rectangle_command};

} // namespace

void record_bucket_click(Point place, const std::optional<Rect>& limit)
{
    record_options();
    if (limit)
        record_script_numbers(limiting, {limit->top, limit->left, limit->bottom, limit->right});
    record_script_numbers(clicking, {place.h, place.v});
}
