#include "tavolin/shapes/shape_blends.h"

#include "bristlon/shared/pixels.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/number_items.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/layers/layer_copies.h"
#include "tavolin/layers/layer_rows.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/value_descriptors.h"
#include "tavolin/shapes/point_selection.h"
#include "tavolin/shapes/shape_edit.h"
#include "tavolin/upcalls/interface_state.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdio>
#include <memory>
#include <vector>

namespace
{

constexpr uint16_t blend_opcode = 209;
constexpr Fixed fine = 0x1000; // tolerance of lengths

// --- What can be blended

const list_members<const cruiser> members_of(const cruiser& group)
{
    return list_members<const cruiser>(static_cast<const cruiser_group&>(group).members);
}

template <class Members, class Test>
bool all_pairs(const Members& a, const Members& b, const Test& test)
{
    auto left = a.begin();
    auto right = b.begin();
    while (left != a.end() && right != b.end()) {
        if (!test(*left, *right))
            return false;
        ++left;
        ++right;
    }
    return left == a.end() && right == b.end();
}

bool are_alike(const shape& a, const shape& b)
{
    return a.IsOpen() == b.IsOpen() && !a.points.empty() && !b.points.empty() &&
           all_pairs(list_members<const shape>(a.children), list_members<const shape>(b.children), are_alike);
}

bool are_alike_items(const cruiser& a, const cruiser& b)
{
    if (a.type != b.type)
        return false;
    if (a.type == CruiserType::Shape)
        return are_alike(static_cast<const shape&>(a), static_cast<const shape&>(b));
    return a.type == CruiserType::Group && all_pairs(members_of(a), members_of(b), are_alike_items);
}

int depth_of(const cruiser& item)
{
    int depth = 0;
    for (const cruiser* around = group_around(item); around; around = group_around(*around))
        ++depth;
    return depth;
}

// --- Matching outlines

std::vector<double> ends_of_segments(const shape& object)
{
    std::vector<double> ends;
    double length = 0;
    for (int i = 0; i < segment_count(object); ++i) {
        const std::vector<CurveVertex> line = flatten_segment(outline_segment(object, i), fine);
        for (size_t k = 1; k < line.size(); ++k)
            length += std::hypot(double(line[k].point.x) - line[k - 1].point.x,
                                 double(line[k].point.y) - line[k - 1].point.y);
        ends.push_back(length);
    }
    for (double& end : ends)
        end = length > 0 ? end / length : 1;
    if (!ends.empty())
        ends.back() = 1;
    return ends;
}

// Both outlines get anchors at the same parts of their lengths.
void match_arc_length(shape& a, shape& b)
{
    constexpr double near = 0.01;
    constexpr Fixed least_part = 256;
    std::vector<double> ends_a = ends_of_segments(a), ends_b = ends_of_segments(b);
    const auto split = [=](shape& object, std::vector<double>& ends, size_t index, double at) {
        const double start = index ? ends[index - 1] : 0, length = ends[index] - start;
        const Fixed part = length > 0 ? Fixed((at - start) / length * 65536) : 0x8000;
        if (!split_segment(object, int(index), std::clamp<Fixed>(part, least_part, 0xFFFF)))
            return false;
        ends.insert(ends.begin() + ptrdiff_t(index), at);
        return true;
    };
    for (size_t i = 0; i < ends_a.size() && i < ends_b.size(); ++i) {
        if (std::abs(ends_a[i] - ends_b[i]) <= near)
            continue;
        const bool done = ends_a[i] > ends_b[i] ? split(a, ends_a, i, ends_b[i]) : split(b, ends_b, i, ends_a[i]);
        if (!done)
            return;
    }
}

// The lowest point of a closed outline becomes its first one.
void align_start(shape& object)
{
    constexpr Fixed near_end = 256;
    if (object.IsOpen() || object.points.empty())
        return;
    int lowest = 0;
    Fixed part = 0, y = INT32_MIN;
    for (int i = 0; i < segment_count(object); ++i)
        for (const CurveVertex& vertex : flatten_segment(outline_segment(object, i), fine))
            if (vertex.point.y > y) {
                lowest = i;
                part = vertex.t;
                y = vertex.point.y;
            }
    if (part == 0x10000) { // an anchor, which begins the next segment
        lowest = following_point(object, lowest);
        part = 0;
    }
    const auto is_level = [&](int segment) {
        const CurveSegment line = outline_segment(object, segment);
        return line.IsStraight() && line.start.y == line.end.y;
    };
    if (part == 0 && is_level(lowest)) {
        part = 0x8000;
    } else if (part == 0 && is_level(preceding_point(object, lowest))) {
        lowest = preceding_point(object, lowest);
        part = 0x8000;
    }
    const bool splits = part > near_end && part <= 0x10000 - near_end && split_segment(object, lowest, part);
    const size_t start = size_t(lowest + (splits || part > 0x10000 - near_end)) % object.points.size();
    std::ranges::rotate(object.points, object.points.begin() + ptrdiff_t(start));
}

// --- Between two items of the same structure

class Blender
{
public:
    Blender(const BlendSettings& settings, cruiser& from, cruiser& to) : m_settings(settings), m_from(from), m_to(to)
    {
        Prepare(from, to);
    }

    // The group of the steps; null: no memory.
    cruiser_group* MakeSteps()
    {
        cruiser_group* const group = new_cruiser_group();
        for (int i = 1; group && i <= m_settings.count; ++i) {
            cruiser* const step = copy_layer_to_new_layer(&m_from, nullptr);
            if (!step) {
                group->Release();
                return nullptr;
            }
            const double part = double(i) / (m_settings.count + 1);
            Interpolate(*step, m_to, {RampAt(part), part});
            step->selected = false;
            put_layer(*step, top_of(*group));
        }
        return group;
    }

private:
    struct Parts {
        double shape, colour;
    };

    void Prepare(cruiser& from, cruiser& to)
    {
        if (from.type == CruiserType::Group) {
            all_pairs(list_members<cruiser>(static_cast<cruiser_group&>(from).members),
                      list_members<cruiser>(static_cast<cruiser_group&>(to).members), [this](cruiser& a, cruiser& b) {
                          Prepare(a, b);
                          return true;
                      });
            return;
        }
        auto &a = static_cast<shape&>(from), &b = static_cast<shape&>(to);
        // What only one of them has grows out of nothing.
        const auto share = [](shape& with, shape& without, uint32_t flag) {
            if (!(with.flags & flag) || without.flags & flag)
                return;
            without.flags |= flag;
            if (flag == shape_flag::stroked) {
                without.stroke_width = 0;
                without.stroke_color = with.stroke_color;
            } else {
                without.fill_opacity = 0;
                without.fill_color = with.fill_color;
            }
        };
        for (const uint32_t flag : {shape_flag::stroked, shape_flag::filled}) {
            share(a, b, flag);
            share(b, a, flag);
        }
        if (m_settings.by_length)
            MatchOutlines(a, b);
    }

    void MatchOutlines(shape& a, shape& b)
    {
        if (m_settings.align_starts) {
            align_start(a);
            align_start(b);
        }
        match_arc_length(a, b);
        all_pairs(list_members<shape>(a.children), list_members<shape>(b.children), [this](shape& c, shape& d) {
            MatchOutlines(c, d);
            return true;
        });
    }

    double RampAt(double part) const
    {
        const double p = m_settings.perspective;
        const double b = p == 1 ? part : std::log(part * (p - 1) + 1) / std::log(p);
        switch (m_settings.ramp) {
        case BlendRamp::SlowStart:
            return b * b;
        case BlendRamp::SlowEnd:
            return 1 - (1 - b) * (1 - b);
        case BlendRamp::SlowBoth:
            return 3 * b * b - 2 * b * b * b;
        default:
            return b;
        }
    }

    void Interpolate(cruiser& step, cruiser& to, Parts parts) const
    {
        if (step.type == CruiserType::Group) {
            auto& group = static_cast<cruiser_group&>(step);
            all_pairs(list_members<cruiser>(group.members),
                      list_members<cruiser>(static_cast<cruiser_group&>(to).members), [&](cruiser& a, cruiser& b) {
                          Interpolate(a, b, parts);
                          return true;
                      });
            update_group_bounds(group);
            return;
        }
        auto& drawn = static_cast<shape&>(step);
        Interpolate(drawn, static_cast<shape&>(to), parts);
        shape_set_winding(drawn, true);
        refresh_shape(drawn);
    }

    void Interpolate(shape& step, shape& to, Parts parts) const
    {
        const auto between = [](double a, double b, double part) { return a + part * (b - a); };
        const auto opacity = [&](uint16_t a, uint16_t b) {
            return uint16_t(std::clamp(between(a, b, parts.colour) + 0.5, 0.0, 65535.0));
        };
        const auto place = [&](TNxPoint a, TNxPoint b) {
            return TNxPoint{Fixed(std::lround(between(a.x, b.x, parts.shape))),
                            Fixed(std::lround(between(a.y, b.y, parts.shape)))};
        };
        step.fill_color = blend_color(step.fill_color, to.fill_color, parts.colour, m_settings.colours);
        step.stroke_color = blend_color(step.stroke_color, to.stroke_color, parts.colour, m_settings.colours);
        step.stroke_width = Fixed(std::lround(between(step.stroke_width, to.stroke_width, parts.shape)));
        step.fill_opacity = opacity(step.fill_opacity, to.fill_opacity);
        step.stroke_opacity = opacity(step.stroke_opacity, to.stroke_opacity);
        step.points.resize(std::min(step.points.size(), to.points.size()));
        for (size_t i = 0; i < step.points.size(); ++i) {
            const ShapePoint& other = to.points[i];
            step.points[i].anchor = place(step.points[i].anchor, other.anchor);
            step.points[i].c1 = place(step.points[i].c1, other.c1);
            step.points[i].c2 = place(step.points[i].c2, other.c2);
        }
        all_pairs(list_members<shape>(step.children), list_members<shape>(to.children), [&](shape& a, shape& b) {
            Interpolate(a, b, parts);
            return true;
        });
    }

    const BlendSettings m_settings;
    cruiser& m_from;
    cruiser& m_to;
};

std::wstring name_of_blend(int number)
{
    constexpr int16_t name_texts = 25, blend_name = 7;
    std::wstring name;
    get_ind_string_w(name, name_texts, blend_name);
    const size_t place = name.find(L"%d");
    return place == std::wstring::npos ? name : name.replace(place, 2, std::to_wstring(number));
}

// --- "blend"

BlendSettings& last_settings()
{
    static BlendSettings settings;
    return settings;
}

// What scripts bring may be anything.
BlendSettings sound(BlendSettings settings)
{
    settings.perspective = std::isfinite(settings.perspective) ? std::clamp(settings.perspective, 0.01f, 100.0f) : 1;
    settings.count = std::clamp<int16_t>(settings.count, 1, 100);
    settings.ramp = BlendRamp(std::clamp<int16_t>(int16_t(settings.ramp), 1, 4));
    settings.colours = BlendColours(std::clamp<int16_t>(int16_t(settings.colours), 1, 3));
    return settings;
}

struct BlendRecord {
    int32_t perspective = 0; // the bits of a float
    int16_t values[5] = {};

    explicit BlendRecord(const BlendSettings& from = {})
        : perspective(std::bit_cast<int32_t>(from.perspective)),
          values{from.count, int16_t(from.ramp), int16_t(from.colours), from.by_length, from.align_starts}
    {
    }
    BlendSettings Settings() const
    {
        return sound({std::bit_cast<float>(perspective), values[0], BlendRamp(values[1]), BlendColours(values[2]),
                      values[3] != 0, values[4] != 0});
    }
};
constexpr int32_t blend_length = 22;

// The values behind the perspective.
struct BlendField {
    const char* keyword;
    int16_t least, most;
};
constexpr BlendField blend_fields[] = {
    {"count", 1, 100}, {"ramp_kind", 1, 4}, {"color_space", 1, 3}, {"arc_length", 0, 1}, {"align_starts", 0, 1}};
constexpr float least_perspective = 0.01f, most_perspective = 100;

bool read_blend(ScriptSession& session, BlendRecord& record)
{
    return session_get_long(session, record.perspective) &&
           std::ranges::all_of(record.values, [&](int16_t& value) { return session_get_short(session, value); });
}

bool parse_blend(const ScriptCall& call)
{
    double perspective = 1;
    if (!call.text->ReadDouble("perspective", perspective, 0.01, 100))
        return false;
    BlendRecord record;
    record.perspective = std::bit_cast<int32_t>(float(perspective));
    for (size_t i = 0; i < std::size(blend_fields); ++i) {
        const BlendField& field = blend_fields[i];
        if (!call.text->ReadShort(field.keyword, record.values[i], field.least, field.most))
            return false;
    }
    if (!call.text->ExpectEnd())
        return false;
    session_put_header(*call.session, {blend_opcode, 0, blend_length});
    session_put_long(*call.session, record.perspective);
    for (const int16_t value : record.values)
        session_put_short(*call.session, value);
    return true;
}

void describe_blend(ScriptPosition position)
{
    script_describe_float_pair("perspective", position, least_perspective, most_perspective);
    position += 4;
    for (const BlendField& field : blend_fields) {
        script_describe_short_pair(field.keyword, position, field.least, field.most);
        position += 2;
    }
}

void print_blend(const BlendRecord& record)
{
    const auto& v = record.values;
    char line[160];
    std::snprintf(line, sizeof line,
                  "blend perspective %8.5f count %d ramp_kind %d color_space %d arc_length %d align_starts %d",
                  double(std::bit_cast<float>(record.perspective)), v[0], v[1], v[2], v[3], v[4]);
    script_print_line(line);
}

bool script_blend(const ScriptCall& call)
{
    BlendRecord record;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("blend", script_blend);
        register_script_opcode(blend_opcode, script_blend, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        return parse_blend(call);
    case ScriptMode::PrintText:
        if (!read_blend(*call.session, record))
            return false;
        print_blend(record);
        return true;
    case ScriptMode::PlayBack:
        if (!read_blend(*call.session, record))
            return false;
        blend_selected(*current_document(), record.Settings());
        return true;
    case ScriptMode::Describe:
        describe_blend(session_tell(*call.session));
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {script_blend};

// --- The dialog

class BlendDialog : public CDialogHandler
{
public:
    explicit BlendDialog(const BlendSettings& start) : CDialogHandler({.dialog = 303}), settings(start)
    {
        if (!IsOpen())
            return;
        SetItemNumber(kCount, settings.count);
        set_item_text_fixed(ItemHandle(kPerspective), settings.perspective, 2);
        ShowChoices();
        SelectDialogItemText(Dialog(), kCount, 0, whole_text);
    }

    BlendSettings settings;

private:
    static constexpr int16_t whole_text = 32767;
    enum Item : int16_t {
        kCountLabel = 3,
        kCount = 4,
        kPerspectiveLabel = 5,
        kPerspective = 6,
        kFirstRamp = 7,
        kFirstColours = 11,
        kByLength = 14,
        kAlignStarts = 15,
    };

    void ShowChoices()
    {
        for (int16_t i = 0; i < 4; ++i)
            SetControlValue(int16_t(kFirstRamp + i), int16_t(settings.ramp) == i + 1);
        for (int16_t i = 0; i < 3; ++i)
            SetControlValue(int16_t(kFirstColours + i), int16_t(settings.colours) == i + 1);
        SetControlValue(kByLength, settings.by_length);
        SetControlValue(kAlignStarts, settings.align_starts);
    }

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item == kCountLabel || item == kPerspectiveLabel)
            SelectDialogItemText(Dialog(), int16_t(item + 1), 0, whole_text);
        else if (item >= kFirstRamp && item < kFirstColours)
            settings.ramp = BlendRamp(item - kFirstRamp + 1);
        else if (item >= kFirstColours && item < kByLength)
            settings.colours = BlendColours(item - kFirstColours + 1);
        else if (item == kByLength)
            settings.by_length = !settings.by_length;
        else if (item == kAlignStarts)
            settings.align_starts = !settings.align_starts;
        ShowChoices();
        return Request::GoOn;
    }

    bool Accept() override
    {
        double count = 0, perspective = 0;
        if (!get_item_real_checked(ItemHandle(kCount), count, 1, 100, true) ||
            !get_item_real_checked(ItemHandle(kPerspective), perspective, 0.01, 100, true))
            return false;
        settings.count = int16_t(count);
        settings.perspective = float(perspective);
        return true;
    }
};

} // namespace

bool can_blend_shapes(canvas& document)
{
    const std::vector<cruiser*> rows = selected_layer_rows(document);
    if (rows.size() < 2)
        return false;
    const int depth = depth_of(*rows[0]);
    return std::ranges::all_of(
        rows, [&](const cruiser* row) { return depth_of(*row) == depth && are_alike_items(*rows[0], *row); });
}

void blend_selected(canvas& document, const BlendSettings& settings)
{
    if (!can_blend_shapes(document))
        return;
    const std::vector<cruiser*> rows = selected_layer_rows(document);
    {
        ShapeEdit edit(document, blend_opcode);
        for (size_t i = rows.size() - 1; i > 0; --i) {
            const OwnedCruiser<cruiser> from(copy_layer_to_new_layer(rows[i - 1], nullptr)),
                to(copy_layer_to_new_layer(rows[i], nullptr));
            cruiser_group* const steps = from && to ? Blender(settings, *from, *to).MakeSteps() : nullptr;
            if (!steps)
                break;
            steps->name = TNxStringUTF8(name_of_blend(++document.blend_counter));
            steps->selected = true;
            update_group_bounds(*steps);
            edit.Add(*steps, place_of(place_outside_locks(*rows[i])));
            // Matched outlines have more points than the ones that were selected.
            for_each_shape_in(*steps, [&](shape& step) {
                if (shape_has_selection(step))
                    layer_select_all_points(document, step);
            });
        }
    }
    const BlendRecord record(settings);
    record_script_header({blend_opcode, 0, blend_length});
    record_script_long(record.perspective);
    for (const int16_t value : record.values)
        record_script_short(value);
}

void blend_command()
{
    canvas* const document = current_document();
    if (!document || !can_blend_shapes(*document))
        return;
    const ModalMenuBar modal;
    BlendDialog dialog(last_settings());
    if (!dialog.IsOpen() || !dialog.RunModal())
        return;
    last_settings() = dialog.settings;
    blend_selected(*document, dialog.settings);
}

uint32_t blend_color(uint32_t from, uint32_t to, double part, BlendColours colours)
{
    const auto weight = int32_t(part * 65536 + 0.5);
    const auto mix = [weight](int32_t a, int32_t b) { return a + ((weight * (b - a) + 0x8000) >> 16); };
    const auto channel = [](uint32_t colour, int shift) { return int32_t(colour >> shift & 0xFF); };
    if (colours == BlendColours::Rgb)
        return uint32_t(mix(channel(from, 16), channel(to, 16)) << 16 | mix(channel(from, 8), channel(to, 8)) << 8 |
                        mix(channel(from, 0), channel(to, 0)));
    const uint32_t a = rgb_to_hls(from), b = rgb_to_hls(to);
    const int32_t hue = channel(a, 24);
    int32_t towards = channel(b, 24);
    if (colours == BlendColours::HueUpwards && towards < hue)
        towards += 256;
    if (colours == BlendColours::HueDownwards && towards > hue)
        towards -= 256;
    const uint32_t mixed = uint32_t(mix(hue, towards) & 0xFF) << 24 |
                           uint32_t(mix(channel(a, 16), channel(b, 16))) << 16 |
                           uint32_t(mix(channel(a, 8), channel(b, 8))) << 8;
    return hls_to_rgb(mixed) & 0xFFFFFF;
}
