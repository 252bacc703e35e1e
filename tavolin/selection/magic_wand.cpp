#include "tavolin/selection/magic_wand.h"

#include "bristlon/shared/pixels.h"
#include "riplib/picture_database.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/composited_pixels.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/pixels/box_blur.h"
#include "tavolin/document/pixels/colour_blending.h"
#include "tavolin/document/pixels/seed_fill.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/row_bands.h"
#include "tavolin/engine/paint_layer.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/scripts/number_commands.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/rect_mapping.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/value_descriptors.h"
#include "tavolin/selection/wand_colours.h"

#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

namespace
{

constexpr uint16_t options_opcode = 268;

struct Wand {
    WandOptions options;
    WandColours colours;
    const canvas* document = nullptr; // that the rest belongs to
    const picture* target = nullptr;
    Point seed = {};           // pixels of the document, like the limit
    std::vector<Point> others; // that gave colours
    std::optional<Rect> limit;
};

Wand& wand()
{
    static Wand state;
    return state;
}

// The document, or the layer that takes paint.
picture* wand_target(canvas* document)
{
    picture* const painted = current_paint_layer();
    return painted && document == current_document() ? painted : document;
}

Rect area_of(const picture& target)
{
    return moved_rect(target.Whole(), target.origin_h, target.origin_v);
}

// Reads rows of the target as they are needed, in places of the document, and remembers what was found.
class WandRegion
{
public:
    WandRegion(const canvas& document, const picture& target, const Rect& limit, const WandColours& colours)
        : m_target(target),
          m_origin{target.origin_v, target.origin_h},
          m_colours(colours),
          m_whole(common_rect(area_of(target), document.Whole())),
          m_area(common_rect(m_whole, limit)),
          m_rows(size_t(std::max(rect_height(m_area), 0)))
    {
    }

    void FindFrom(Point seed)
    {
        if (is_empty_rect(m_area) || !MacPtInRect(seed, &m_area))
            return;
        if (!seed_fill(
                seed.h, seed.v, [this](int h, int v) { return Inside(h, v); },
                [this](int h1, int h2, int v) { Mark(h1, h2, v); }))
            throw std::bad_alloc();
    }

    void FindAll()
    {
        const RowBands bands(m_area);
        std::vector<Rect> found(bands.Count());
        bands.ForEach([&](size_t band, int first, int end) {
            for (int v = first; v < end; ++v) {
                Row& row = RowAt(v);
                row.found = row.like;
                const auto is_found = [](uint8_t value) { return value != 0; };
                const auto left = std::ranges::find_if(row.found, is_found) - row.found.begin();
                const auto right =
                    std::find_if(row.found.rbegin(), row.found.rend(), is_found).base() - row.found.begin();
                if (left < right)
                    found[band] = WithRun(found[band], int(left), int(right), v);
            }
        });
        for (const Rect& part : found)
            if (!is_empty_rect(part))
                m_found = is_empty_rect(m_found) ? part : united_rects(m_found, part);
    }

    // How much of each pixel is selected.
    void Read(int row, int column, int count, uint8_t* coverage) const
    {
        const std::vector<uint8_t>& found = m_rows[size_t(row - m_area.top)].found;
        if (found.empty())
            std::fill_n(coverage, count, uint8_t(0));
        else
            std::copy_n(found.begin() + (column - m_area.left), count, coverage);
    }

    // At the edges of what was found, each pixel takes the average of its surroundings, as far as there is anything:
    // neither what lies beyond the picture nor the clear parts of a layer make it softer.
    void ReadSmoothly(int row, int column, int count, uint8_t* coverage) const
    {
        std::vector<int16_t> around[3];
        for (int step = -1; step <= 1; ++step)
            around[step + 1] = Surroundings(row + step, column - 1, count + 2);
        for (int i = 0; i < count; ++i) {
            int sum = 0, counted = 0;
            bool at_edge = false;
            for (const std::vector<int16_t>& line : around)
                for (int h = i; h < i + 3; ++h) {
                    const int16_t value = line[size_t(h)];
                    if (value == nothing)
                        continue;
                    sum += value;
                    ++counted;
                    at_edge = at_edge || value == 0;
                }
            const int own = std::max<int>(around[1][size_t(i + 1)], 0);
            coverage[i] = uint8_t(own != 0 && at_edge ? sum / counted : own);
        }
    }

    const Rect& Found() const { return m_found; }

private:
    struct Row {
        std::vector<uint8_t> like;  // how much each pixel's colour belongs to the set
        std::vector<uint8_t> found; // the same, of those that were found
        std::vector<bool> clear;    // where a layer has no paint
    };

    static constexpr int16_t nothing = -1;

    // How much of each pixel was found, or that there is nothing.
    std::vector<int16_t> Surroundings(int v, int column, int count) const
    {
        std::vector<int16_t> line(size_t(count), nothing);
        if (v < m_whole.top || v >= m_whole.bottom)
            return line;
        const int first = std::max<int>(column, m_whole.left), end = std::min<int>(column + count, m_whole.right);
        std::fill(line.begin() + (first - column), line.begin() + (end - column), int16_t(0));
        if (v < m_area.top || v >= m_area.bottom || m_rows[size_t(v - m_area.top)].found.empty())
            return line;
        const Row& row = m_rows[size_t(v - m_area.top)];
        for (int h = std::max<int>(first, m_area.left); h < std::min<int>(end, m_area.right); ++h) {
            const size_t place = size_t(h - m_area.left);
            line[size_t(h - column)] = row.found[place] == 0 && row.clear[place] ? nothing : row.found[place];
        }
        return line;
    }

    Row& RowAt(int v)
    {
        Row& row = m_rows[size_t(v - m_area.top)];
        if (!row.like.empty())
            return row;
        std::vector<uint32_t> pixels(size_t(rect_width(m_area)));
        read_layer_row(&m_target, v - m_origin.v, m_area.left - m_origin.h, int(pixels.size()), pixels.data());
        row.like.resize(pixels.size());
        row.found.resize(pixels.size());
        row.clear.resize(pixels.size());
        if (!m_target.is_canvas)
            std::transform(pixels.begin(), pixels.end(), row.clear.begin(),
                           [](uint32_t pixel) { return pixel >> 24 == 0xFF; });
        std::ranges::transform(pixels, row.like.begin(), [this](uint32_t pixel) {
            return m_colours.Membership(m_target.is_canvas ? pixel : pixel_over_white(pixel));
        });
        return row;
    }

    Rect WithRun(const Rect& area, int first, int end, int v) const
    {
        const Rect run = {int16_t(v), int16_t(m_area.left + first), int16_t(v + 1), int16_t(m_area.left + end)};
        return is_empty_rect(area) ? run : united_rects(area, run);
    }

    bool Inside(int h, int v)
    {
        if (h < m_area.left || h >= m_area.right || v < m_area.top || v >= m_area.bottom)
            return false;
        const Row& row = RowAt(v);
        const size_t place = size_t(h - m_area.left);
        return row.found[place] == 0 && row.like[place] != 0;
    }

    void Mark(int h1, int h2, int v)
    {
        Row& row = RowAt(v);
        const int first = h1 - m_area.left, end = h2 - m_area.left + 1;
        std::copy(row.like.begin() + first, row.like.begin() + end, row.found.begin() + first);
        m_found = WithRun(m_found, first, end, v);
    }

    const picture& m_target;
    const Point m_origin; // in the document
    const WandColours& m_colours;
    const Rect m_whole; // what there is of the target
    const Rect m_area;  // where the wand looks
    std::vector<Row> m_rows;
    Rect m_found = {};
};

uint32_t colour_at(const picture& target, Point point)
{
    const uint32_t pixel = picture_get_wet_pixel(&target, point.h - target.origin_h, point.v - target.origin_v);
    return target.is_canvas ? pixel : pixel_over_white(pixel);
}

bool is_like(uint32_t a, uint32_t b, int tolerance)
{
    return std::max({std::abs(red_of(a) - red_of(b)), std::abs(green_of(a) - green_of(b)),
                     std::abs(blue_of(a) - blue_of(b))}) <= tolerance;
}

// --- Scripts

// What a press alone does not tell: other places that gave colours, and where the wand looks. Both stand before it.
constexpr ScriptNumberField place_fields[] = {{"h", ScriptNumber::Long}, {"v", ScriptNumber::Long}};
constexpr NumberScriptCommand place_record = {"magic_wand_color", 350, ScriptNeeds::Picture | ScriptNeeds::Quiet,
                                              place_fields};
constexpr ScriptNumberField limit_fields[] = {{"top"}, {"left"}, {"bottom"}, {"right"}};
constexpr NumberScriptCommand limit_record = {"magic_wand_limit", 351, ScriptNeeds::Picture | ScriptNeeds::Quiet,
                                              limit_fields};

constexpr double farthest = 100'000'000;
constexpr ScriptNumberField down_fields[] = {{"h", ScriptNumber::Long, 0, farthest},
                                             {"v", ScriptNumber::Long, 0, farthest}};
constexpr NumberScriptCommand down_record = {"magic_wand_down", 267, ScriptNeeds::Picture, down_fields};

void record_wand(const Wand& used, SelectionMode mode, bool contiguous)
{
    const int16_t left = used.target->origin_h, top = used.target->origin_v;
    record_painted_from({top, left});
    for (const Point place : used.others)
        record_script_numbers(place_record, {place.h - left, place.v - top});
    if (const auto& limit = used.limit)
        record_script_numbers(limit_record, {limit->top, limit->left, limit->bottom, limit->right});
    record_script_header({options_opcode, 0, 20});
    record_script_long(used.options.tolerance * 65536);
    record_script_long(used.options.feather * 65536);
    record_script_short(int16_t(used.options.smooth_edges + 2 * contiguous));
    record_script_short(int16_t(mode));
    record_script_numbers(down_record, {used.seed.h - left, used.seed.v - top}); // pixels of the target
}

constexpr auto last_mode = int16_t(SelectionMode::Intersect);

struct PlayedPress { // what scripts tell before the next one
    SelectionMode mode = SelectionMode::Replace;
    std::vector<Point> others; // pixels of the target
    std::optional<Rect> limit;
};

PlayedPress& played_press()
{
    static PlayedPress next;
    return next;
}

bool place_command(const ScriptCall& call)
{
    return run_number_script_command(call, place_record, place_command, [](ScriptNumbers told) {
        played_press().others.push_back({to_short(told[1]), to_short(told[0])});
    });
}

bool limit_command(const ScriptCall& call)
{
    return run_number_script_command(call, limit_record, limit_command, [&call](ScriptNumbers told) {
        Rect limit = {int16_t(told[0]), int16_t(told[1]), int16_t(told[2]), int16_t(told[3])};
        rect_mapping_map_rect(playback_mapping(call), limit);
        played_press().limit = limit;
    });
}

struct OptionsRecord {
    Fixed tolerance = 0, feather = 0;
    int16_t flags = 0, mode = 0;
};

bool parse_options(const ScriptCall& call)
{
    int32_t tolerance = 0, feather = 0;
    int16_t flags = 0, mode = 0;
    ScriptTextCursor& text = *call.text;
    if (!text.ReadLong("tolerance", tolerance, 0, 255) || !text.ReadLong("feather", feather, 0, 255) ||
        !text.ReadShort("antialias", flags, 0, 3) || !text.ReadShort("sel_style", mode, 0, last_mode) ||
        !text.ExpectEnd())
        return false;
    session_put_header(*call.session, {options_opcode, 0, 20});
    session_put_long(*call.session, tolerance * 65536);
    session_put_long(*call.session, feather * 65536);
    session_put_short(*call.session, flags);
    session_put_short(*call.session, mode);
    return true;
}

void describe_options(ScriptPosition start)
{
    constexpr Fixed most = 255 * 65536;
    script_describe_long("tolerance", start, 0, most);
    script_describe_long("feather", start + 4, 0, most);
    script_describe_short_pair("antialias", start + 8, 0, 3);
    script_describe_short_pair("sel_style", start + 10, 0, last_mode);
}

bool options_command(const ScriptCall& call)
{
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("magic_wand_options", options_command);
        register_script_opcode(options_opcode, options_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        return parse_options(call);
    case ScriptMode::Describe:
        describe_options(session_tell(*call.session));
        return true;
    default:
        break;
    }
    OptionsRecord record;
    if (!session_get_long(*call.session, record.tolerance) || !session_get_long(*call.session, record.feather) ||
        !session_get_short(*call.session, record.flags) || !session_get_short(*call.session, record.mode))
        return false;
    const auto whole = [](Fixed value) {
        return int(std::clamp((int64_t(value) + 0x8000) >> 16, int64_t(0), int64_t(255)));
    };
    if (call.mode == ScriptMode::PrintText)
        return script_print_line("magic_wand_options tolerance " + std::to_string(whole(record.tolerance)) +
                                 " feather " + std::to_string(whole(record.feather)) + " antialias " +
                                 std::to_string(record.flags) + " sel_style " + std::to_string(record.mode));
    set_wand_options({whole(record.tolerance), whole(record.feather), bool(record.flags & 1), bool(record.flags & 2)});
    played_press().mode = SelectionMode(std::clamp<int16_t>(record.mode, 0, last_mode));
    return true;
}

bool down_command(const ScriptCall& call)
{
    return run_number_script_command(call, down_record, down_command, [&call](ScriptNumbers told) {
        const std::optional<Point> recorded_origin = take_painted_from(call);
        canvas* const document = current_document();
        const picture* const target = wand_target(document);
        const PlayedPress press = std::exchange(played_press(), {});
        const Point origin = recorded_origin.value_or(Point{target->origin_v, target->origin_h});
        const auto place_of = [&](int32_t h, int32_t v) {
            Point place = {to_short(v + origin.v), to_short(h + origin.h)};
            rect_mapping_map_point(playback_mapping(call), place);
            return place;
        };
        const Point seed = place_of(told[0], told[1]);
        if (const Rect area = area_of(*target); !MacPtInRect(seed, &area))
            return;
        magic_wand_begin(document, seed);
        for (const Point other : press.others)
            magic_wand_add(document, place_of(other.h, other.v));
        const std::optional<Rect> painters = std::exchange(wand().limit, press.limit);
        magic_wand_select(document, press.mode);
        wand().limit = painters;
    });
}

const ScriptCommands commands = {options_command, down_command, place_command, limit_command};
const KeptWhilePlaying<wand_options, set_wand_options> painters_options;
const PlaybackWatcher watcher([](PlaybackMode) { played_press() = {}; }, [](bool) {});

} // namespace

const WandOptions& wand_options()
{
    return wand().options;
}

void set_wand_options(const WandOptions& options)
{
    wand().options = options;
    SetObjectsValue(objects::wand_tolerance, options.tolerance * 65536, true);
    SetObjectsValue(objects::wand_feather, options.feather * 65536, true);
    SetObjectsState(objects::wand_smooth_edges, options.smooth_edges, true);
    SetObjectsState(objects::wand_contiguous, options.contiguous, true);
}

void reset_magic_wand()
{
    Wand& now = wand();
    now.colours.Clear();
    now.document = nullptr;
    now.target = nullptr;
    now.limit.reset();
}

void magic_wand_begin(canvas* document, Point point)
{
    Wand& now = wand();
    const picture* const target = wand_target(document);
    if (now.document != document)
        now.limit.reset();
    now.document = document;
    const Rect area = area_of(*target);
    now.target = MacPtInRect(point, &area) ? target : nullptr; // a drag that comes in from outside selects nothing
    now.seed = point;
    now.colours.Clear();
    magic_wand_add(document, point);
    now.others.clear();
}

// With its neighbours, if they are like it: what lies beyond an edge was not meant.
void magic_wand_add(canvas* document, Point point)
{
    Wand& now = wand();
    if (now.document != document || now.target != wand_target(document))
        return;
    const Rect area = area_of(*now.target);
    const bool is_new = now.others.empty() || now.others.back() != point; // pens move by less than a pixel, too
    if (!MacPtInRect(point, &area) || !is_new)
        return;
    now.others.push_back(point);
    const uint32_t clicked = colour_at(*now.target, point);
    now.colours.Add(clicked);
    constexpr Point steps[] = {{0, -1}, {0, 1}, {-1, 0}, {1, 0}};
    for (const Point step : steps) {
        const Point place = {int16_t(point.v + step.v), int16_t(point.h + step.h)};
        if (!MacPtInRect(place, &area))
            continue;
        const uint32_t beside = colour_at(*now.target, place);
        if (is_like(clicked, beside, now.options.tolerance))
            now.colours.Add(beside);
    }
}

void magic_wand_limit(canvas* document, const std::optional<Rect>& area)
{
    Wand& now = wand();
    if (now.document != document) {
        now.colours.Clear();
        now.document = document;
        now.target = wand_target(document);
    }
    now.limit = area;
}

void magic_wand_select(canvas* document, SelectionMode mode, bool connected)
{
    Wand& now = wand();
    if (now.document != document || now.target != wand_target(document) || now.colours.IsEmpty())
        return;
    now.colours.Grow(now.options.tolerance, now.options.feather);
    const Rect whole = document->Whole();
    const Rect limit = now.limit.value_or(whole);
    WandRegion region(*document, *now.target, limit, now.colours);
    const bool contiguous = now.options.contiguous || connected;
    if (contiguous && MacPtInRect(now.seed, &limit))
        region.FindFrom(now.seed);
    else
        region.FindAll();
    ByteArea covered(region.Found());
    const int left = covered.bounds.left, width = rect_width(covered.bounds);
    RowBands(covered.bounds).ForEach([&](size_t, int first, int end) {
        for (int v = first; v < end; ++v)
            now.options.smooth_edges ? region.ReadSmoothly(v, left, width, covered.Row(v))
                                     : region.Read(v, left, width, covered.Row(v));
    });
    const auto read = [&covered](int row, int, int count, uint8_t* coverage) {
        std::copy_n(covered.Row(row), count, coverage);
    };
    if (select_covered(document, covered.bounds, read, mode))
        record_wand(now, mode, contiguous);
}
