#include "tavolin/selection/colour_fill.h"

#include "bristlon/store/clone.h"
#include "riplib/picture_database.h"
#include "tavolin/app/toolbox/alerts.h"
#include "tavolin/cloning/clone_source.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/commands/interface_state.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/rects.h"
#include "tavolin/interface/cursors.h"
#include "tavolin/interface/objects.h"
#include "tavolin/materials/weave_library.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/painting/stroke_state.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/undo_steps.h"
#include "tavolin/selection/channels.h"
#include "tavolin/selection/fill_area.h"
#include "tavolin/selection/layer_mask.h"
#include "tavolin/selection/mask_values.h"

#include <algorithm>
#include <memory>
#include <vector>

namespace
{

enum BucketObject : int16_t { kSmoothEdges = 91, kFeather = 92, kTolerance = 93, kSource = 181 };
constexpr uint16_t limit_opcode = 88, click_opcode = 117, options_opcode = 266;
enum FillMessage : int16_t {
    kNoCloneSource = 52, // stop alerts
    kWaterColorLayerOnly = 130,
    kLiquidInkLayerOnly = 627, // message
};

BucketOptions options;

class PictureToFill : public FillTarget
{
public:
    explicit PictureToFill(picture& target) : m_target(target) {}

    Rect Place() const override
    {
        return moved_rect({0, 0, m_target.height, m_target.width}, m_target.origin_h, m_target.origin_v);
    }
    bool HasTransparency() const override { return !m_target.is_canvas; }
    void Read(int row, int column, int count, uint32_t* pixels) const override
    {
        m_target.pixels->pb_get(row, column, count, pixels);
    }
    void Write(int row, int column, int count, const uint32_t* pixels) const override
    {
        m_target.pixels->pb_put(row, column, count, pixels);
    }

private:
    picture& m_target;
};

// Colours become values by their brightness.
class MaskToFill : public FillTarget
{
public:
    explicit MaskToFill(const MaskValues& mask) : m_mask(mask) {}

    Rect Place() const override { return m_mask.Place(); }
    void Read(int row, int column, int count, uint32_t* pixels) const override
    {
        std::vector<uint8_t> values(static_cast<size_t>(count));
        m_mask.Read(row + Place().top, column + Place().left, count, values.data());
        std::ranges::transform(values, pixels, [](uint8_t value) { return value * 0x010101u; });
    }
    void Write(int row, int column, int count, const uint32_t* pixels) const override
    {
        std::vector<uint8_t> values(static_cast<size_t>(count));
        std::transform(pixels, pixels + count, values.begin(), [](uint32_t pixel) {
            return uint8_t(((pixel >> 16 & 0xFF) * 30 + (pixel >> 8 & 0xFF) * 59 + (pixel & 0xFF) * 11 + 50) / 100);
        });
        m_mask.Write(row + Place().top, column + Place().left, count, values.data());
    }

private:
    const MaskValues& m_mask;
};

Point origin_of(const picture& target)
{
    return {paint_target_origin_v(&target), paint_target_origin_h(&target)};
}

// The pixels of flowing paint are rendered anew from what flows: a fill would not last.
bool takes_colour(const picture& target)
{
    if (target.type == CruiserType::WaterColor)
        stop_alert(kWaterColorLayerOnly);
    else if (target.type == CruiserType::LiquidInk)
        show_alert_message(kLiquidInkLayerOnly);
    else
        return true;
    return false;
}

// --- Scripts. Points and rectangles are those of the picture that is filled.

std::optional<Rect> played_limit; // for the next click

void record_options()
{
    record_script_header({options_opcode, 0, 18});
    for (const int value : {0, int(options.source), options.tolerance, options.feather, int(options.smooth_edges)})
        record_script_short(int16_t(value));
}

void record_limit(const Rect& limit)
{
    record_script_header({limit_opcode, 0, 16});
    for (const int16_t side : {limit.top, limit.left, limit.bottom, limit.right})
        record_script_short(side);
}

void record_click(Point point)
{
    record_script_header({click_opcode, 0, 12});
    record_script_short(point.h);
    record_script_short(point.v);
}

void play_options(std::span<const int16_t> values)
{
    const auto level = [](int16_t value) { return std::clamp<int>(value, 0, 255); };
    const auto source = FillSource(values[1]);
    const bool known = source == FillSource::CloneSource || source == FillSource::Weave;
    set_bucket_options({known ? source : FillSource::Colour, level(values[2]), level(values[3]), values[4] != 0});
    played_limit.reset();
}

void play_limit(std::span<const int16_t> values)
{
    played_limit = Rect{values[0], values[1], values[2], values[3]};
}

void play_click(std::span<const int16_t> values)
{
    canvas* const document = current_document();
    const picture* const target = current_paint_layer();
    if (!target)
        return;
    const Point origin = origin_of(*target);
    std::optional<Rect> limit = std::exchange(played_limit, {});
    if (limit)
        limit = moved_rect(*limit, origin.h, origin.v);
    fill_like_colour(document, {to_short(values[1] + origin.v), to_short(values[0] + origin.h)}, limit);
}

struct BucketCommand {
    const char* keyword;
    uint16_t opcode;
    struct Value {
        const char* name;
        int16_t least, most;
    };
    std::array<Value, 5> values; // unnamed ones are none
    void (*play)(std::span<const int16_t> values);

    size_t Count() const
    {
        return size_t(std::ranges::count_if(values, [](const Value& one) { return one.name; }));
    }
};
constexpr int16_t far_away = 32767;
constexpr BucketCommand options_record = {
    "paint_bucket_options_5",
    options_opcode,
    {{{"layer", 0, 255}, {"with", 0, 255}, {"tolerance", 0, 255}, {"feather", 0, 255}, {"antialias", 0, 1}}},
    play_options};
constexpr BucketCommand limit_record = {"paint_bucket_limit_rect",
                                        limit_opcode,
                                        {{{"top", -far_away, far_away},
                                          {"left", -far_away, far_away},
                                          {"bottom", -far_away, far_away},
                                          {"right", -far_away, far_away}}},
                                        play_limit};
constexpr BucketCommand click_record = {
    "paint_bucket_click_3", click_opcode, {{{"x", -far_away, far_away}, {"y", -far_away, far_away}}}, play_click};

bool run_bucket_command(const ScriptCall& call, const BucketCommand& command, ScriptCommandProc proc)
{
    const size_t count = command.Count();
    std::array<int16_t, 5> values = {};
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(command.keyword, proc);
        register_script_opcode(command.opcode, proc,
                               command.opcode == options_opcode ? ScriptNeeds::Quiet : ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        for (size_t i = 0; i < count; ++i) {
            const BucketCommand::Value& value = command.values[i];
            if (!call.text->ReadShort(value.name, values[i], value.least, value.most))
                return false;
        }
        if (!call.text->ExpectEnd())
            return false;
        session_put_header(*call.session, {command.opcode, 0, int32_t(8 + 2 * count)});
        for (size_t i = 0; i < count; ++i)
            session_put_short(*call.session, values[i]);
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    default:
        break;
    }
    std::string line = command.keyword;
    for (size_t i = 0; i < count; ++i) {
        if (!session_get_short(*call.session, values[i]))
            return false;
        line += std::string(" ") + command.values[i].name + " " + std::to_string(values[i]);
    }
    if (call.mode == ScriptMode::PrintText)
        return script_print_line(line);
    command.play(std::span(values).first(count));
    return true;
}

bool options_command(const ScriptCall& call)
{
    return run_bucket_command(call, options_record, options_command);
}

bool limit_command(const ScriptCall& call)
{
    return run_bucket_command(call, limit_record, limit_command);
}

bool click_command(const ScriptCall& call)
{
    return run_bucket_command(call, click_record, click_command);
}

const ScriptCommands commands = {options_command, limit_command, click_command};

} // namespace

const BucketOptions& bucket_options()
{
    return options;
}

void set_bucket_options(const BucketOptions& wanted)
{
    options = wanted;
    SetObjectsValue(kFeather, options.feather * 65536, true);
    SetObjectsValue(kTolerance, options.tolerance * 65536, true);
    SetObjectsState(kSmoothEdges, options.smooth_edges, true);
    SetObjectsShortValue(kSource, int16_t(options.source), true);
}

void fill_like_colour(canvas* document, Point point, const std::optional<Rect>& limit)
{
    const bool clones = options.source == FillSource::CloneSource;
    if (clones && !clone_points().clone_source) {
        stop_alert(kNoCloneSource);
        return;
    }
    const MaskValues mask(*document);
    picture* const painted = prepare_paint_target() ? stroke_state().paint_picture : nullptr;
    if (!painted || (!mask.Exist() && !takes_colour(*painted)))
        return;
    std::unique_ptr<FillTarget> target;
    if (mask.Exist())
        target = std::make_unique<MaskToFill>(mask);
    else
        target = std::make_unique<PictureToFill>(*painted);
    const Rect place = target->Place();
    if (!MacPtInRect(point, &place))
        return;
    const Point seed = {to_short(point.v - place.top), to_short(point.h - place.left)};
    const Rect inside = moved_rect(limit ? common_rect(*limit, place) : place, -place.left, -place.top);
    const busy_cursor busy;
    FillArea area(*document, *target, inside, {options.tolerance, options.feather, options.smooth_edges});
    area.FindFrom(seed);
    if (is_empty_rect(area.Bounds()))
        return;

    const Rect filled = moved_rect(area.Bounds(), place.left, place.top);
    const bool on_layer = !mask.Exist() && painted != document;
    if (mask.Exist())
        prepare_undo_of_mask(*document, filled, click_opcode);
    else if (on_layer)
        prepare_undo_layer(document, painted, false, click_opcode);
    else
        prepare_undo(document, false, click_opcode);
    if (!mask.Exist())
        undo_entry_alias_rect(area.Bounds());
    area.Paint([&](int row, int column, int count, uint32_t* pixels) {
        if (clones)
            clone_get(to_short(row + place.top), to_short(column + place.left), to_short(count), pixels);
        else if (options.source == FillSource::Weave && weave_is_loaded())
            weave_get_run(row + place.top, column + place.left, count, pixels);
        else
            std::fill_n(pixels, count, current_colors().main.rgb);
        std::for_each_n(pixels, count, [](uint32_t& pixel) { pixel &= 0xFFFFFF; });
    });
    if (on_layer)
        painted->bounds = is_empty_rect(painted->bounds) ? filled : united_rects(painted->bounds, filled);
    finish_undo_step();
    mark_document_modified(document, true);
    document->RefreshViewRect(filled);
    refresh_channels_palette();
    update_last_effect_items();

    record_options();
    if (limit)
        record_limit(inside);
    record_click(seed);
}
