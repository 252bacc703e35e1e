#include "tavolin/effects/esoterica/place_elements.h"

#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/random.h"
#include "platform/toolbox/events.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/user_abort.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/inverting_pen.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/effect_target.h"
#include "tavolin/effects/esoterica/sphere_points.h"
#include "tavolin/engine/stroke_state.h"
#include "tavolin/painting/dab_painting.h"
#include "tavolin/scripts/hex_data.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstdio>
#include <new>

namespace
{

constexpr uint16_t elements_opcode = 261;
constexpr char keyword[] = "place_elements";
constexpr int16_t title_list = 400, progress_title = 8;

struct Settings {
    int16_t steps = 100; // of spreading the points
    int16_t points = 53; // on each sphere
    int16_t levels = 2;
    double size = 1;       // of smaller spheres
    double distance = 2.5; // how many radii fit into the picture
    double ambient = 0.7;  // light on what faces away from it
    int16_t power = 3;
    int16_t shows_steps = 1;
    int16_t delay = 2; // ticks after each step
    int16_t outside = 1;
};

struct Element {
    Point place; // in the document
    float depth;
    SpacePoint direction;
};

Settings& last_settings()
{
    static Settings last;
    return last;
}

// --- The record: settings, then the elements, so that others see the same

constexpr size_t element_size = 20;
constexpr int32_t settings_length = 62, longest_record = 0xFFFFFF;

// In the order of the stream and of the text.
template <class Short, class Real>
bool for_each_setting(Settings& settings, const Short& number, const Real& real)
{
    return number("niterations", settings.steps, 0, 1000) && number("npoints", settings.points, 4, 1000) &&
           number("nlevels", settings.levels, 1, 3) && real("radius_fraction", settings.size, 2) &&
           real("win_oversizing", settings.distance, 10) && real("ambient_amt", settings.ambient, 2) &&
           number("dot_power", settings.power, 0, 10) && number("display_iterations", settings.shows_steps, 0, 1) &&
           number("delay_time", settings.delay, 0, 30) && number("cull_interiors", settings.outside, 0, 1);
}

void put_number(std::vector<uint8_t>& bytes, uint32_t number, int size)
{
    for (int shift = 8 * (size - 1); shift >= 0; shift -= 8)
        bytes.push_back(uint8_t(number >> shift));
}

std::vector<uint8_t> bytes_of(const std::vector<Element>& elements)
{
    std::vector<uint8_t> bytes;
    bytes.reserve(elements.size() * element_size);
    for (const auto& [place, depth, direction] : elements) {
        put_number(bytes, uint16_t(place.v), 2);
        put_number(bytes, uint16_t(place.h), 2);
        for (const float value : {depth, direction.x, direction.y, direction.z})
            put_number(bytes, std::bit_cast<uint32_t>(value), 4);
    }
    return bytes;
}

// Without those that stand nowhere.
std::vector<Element> elements_of(const std::vector<uint8_t>& bytes)
{
    std::vector<Element> elements;
    for (size_t at = 0; at + element_size <= bytes.size(); at += element_size) {
        const auto number = [&](size_t from, size_t size) {
            uint32_t value = 0;
            for (size_t i = 0; i < size; ++i)
                value = value << 8 | bytes[at + from + i];
            return value;
        };
        const auto real = [&](size_t from) { return std::bit_cast<float>(number(from, 4)); };
        const Element element = {
            {int16_t(number(0, 2)), int16_t(number(2, 2))}, real(4), {real(8), real(12), real(16)}};
        if (std::isfinite(element.depth) && std::isfinite(element.direction.z))
            elements.push_back(element);
    }
    return elements;
}

void record_place_elements(Settings settings, const std::vector<Element>& elements)
{
    const std::vector<uint8_t> bytes = bytes_of(elements);
    if (bytes.size() > size_t(longest_record - settings_length))
        return;
    record_painted_from({});
    record_script_header({elements_opcode, 0, settings_length + int32_t(bytes.size())});
    for_each_setting(
        settings, [](const char*, int16_t value, int, int) { return record_script_short(value), true; },
        [](const char*, double value, int) { return record_script_double(value), true; });
    record_script_long(int32_t(bytes.size()));
    record_script_bytes(bytes.data(), int32_t(bytes.size()), ScriptValueType::Bytes);
}

bool parse_elements(const ScriptCall& call)
{
    constexpr int32_t largest = 100000000;
    Settings settings;
    ScriptTextCursor& text = *call.text;
    int32_t size = 0;
    std::vector<uint8_t> bytes;
    if (!for_each_setting(
            settings,
            [&](const char* word, int16_t& value, int least, int most) {
                return text.ReadShort(word, value, int16_t(least), int16_t(most));
            },
            [&](const char* word, double& value, int most) { return text.ReadDouble(word, value, 0, most); }) ||
        !text.ReadLong("size", size, 0, largest) || !text.ExpectEnd() ||
        !script_read_hex_data(text, size_t(size), bytes))
        return false;
    bytes.resize(bytes.size() + bytes.size() % 2);
    session_put_header(*call.session, {elements_opcode, 0, settings_length + int32_t(bytes.size())});
    for_each_setting(
        settings, [&](const char*, int16_t value, int, int) { return session_put_short(*call.session, value), true; },
        [&](const char*, double value, int) { return session_put_double(*call.session, value), true; });
    session_put_long(*call.session, size);
    session_put_bytes(*call.session, bytes.data(), int32_t(bytes.size()), ScriptValueType::Bytes);
    return true;
}

bool read_elements(const ScriptCall& call, Settings& settings, std::vector<uint8_t>& bytes)
{
    int32_t size = 0;
    if (!for_each_setting(
            settings, [&](const char*, int16_t& value, int, int) { return session_get_short(*call.session, value); },
            [&](const char*, double& value, int) {
                return session_get_double(*call.session, value) && std::isfinite(value);
            }) ||
        !session_get_long(*call.session, size) || size < 0 || size > call.header.length - settings_length)
        return false;
    bytes.resize(size_t(size));
    return size == 0 || session_get_bytes(*call.session, bytes.data(), size, ScriptValueType::Bytes);
}

bool print_elements(Settings settings, const std::vector<uint8_t>& bytes)
{
    const std::string gap = ' ' + std::string(10, '\t');
    std::string line = keyword;
    const auto lead = [&](const char* word) {
        const bool starts_part = word == std::string("radius_fraction") || word == std::string("display_iterations");
        line += (starts_part ? gap : "") + ' ' + word + ' ';
    };
    for_each_setting(
        settings,
        [&](const char* word, int16_t value, int, int) {
            lead(word);
            line += std::to_string(value);
            return true;
        },
        [&](const char* word, double value, int) {
            char number[400];
            std::snprintf(number, sizeof number, "%8.5f", value);
            lead(word);
            line += number;
            return true;
        });
    if (!script_print_line(line + " size " + std::to_string(bytes.size())))
        return false;
    script_print_hex_data(bytes);
    return true;
}

// --- Placing them

// Crosses out the points in the document's window, and a second time brings back what was there.
void invert_points(const canvas& document, const SphereView& view, Point origin, const std::vector<SpacePoint>& points)
{
    if (!document.window)
        return;
    const InvertingPen pen(document);
    for (const SpacePoint& point : points) {
        const Point place = view.PlaceOf(point);
        const Point mark = document.PictureToWindowPoint({to_short(place.v + origin.v), to_short(place.h + origin.h)});
        pen.WindowRect({to_short(mark.v - 1), to_short(mark.h - 1), to_short(mark.v + 2), to_short(mark.h + 2)});
    }
}

// False: the painter presses Escape.
bool spread_points(const Settings& settings, const canvas& document, const SphereView& view, Point origin,
                   std::vector<SpacePoint>& points)
{
    clear_user_abort();
    for (int step = 0; step < settings.steps; ++step) {
        push_apart(points, settings.power);
        if (!settings.shows_steps)
            continue;
        invert_points(document, view, origin, points);
        for (int tick = 0; tick < settings.delay && !user_abort_pressed(); ++tick)
            Delay(1, nullptr);
        invert_points(document, view, origin, points);
        if (user_abort_pressed())
            return false;
    }
    return true;
}

std::vector<Element> find_elements(const Settings& settings, const EffectTarget& target)
{
    std::vector<SpacePoint> points = random_directions(settings.points);
    const SphereView seen(target.Area(), float(settings.distance));
    const Point origin = target.Origin();
    std::vector<Element> elements;
    if (!spread_points(settings, target.Document(), seen, origin, points))
        return elements;
    for_each_sphere_point(points, {settings.levels, float(settings.size), settings.outside != 0},
                          [&](SpacePoint place, SpacePoint direction) {
                              const Point inside = seen.PlaceOf(place);
                              elements.push_back({{to_short(inside.v + origin.v), to_short(inside.h + origin.h)},
                                                  seen.DepthOf(place),
                                                  direction});
                              return true;
                          });
    return elements;
}

// The nearer, the larger; and lit from above.
SingleDab dab_of(const Element& element, float nearness, float ambient)
{
    const auto fixed = [](float value) { return to_fixed(std::clamp(value, 0.0f, 4.0f)); };
    SingleDab dab;
    dab.size = fixed(nearness);
    dab.angle = random_u16();
    dab.grain = fixed(element.direction.z < 0 ? ambient : ambient + element.direction.z * (1 - ambient));
    for (Fixed& rank : dab.hose_ranks)
        rank = random_u16();
    return dab;
}

Point origin_of_target()
{
    return {paint_target_origin_v(nullptr), paint_target_origin_h(nullptr)};
}

void paint_elements(const Settings& settings, std::vector<Element> elements)
{
    DabPainting painting(int16_t(elements_opcode), title_list, progress_title);
    if (!painting.IsReady())
        return;
    const Point origin = origin_of_target();
    std::ranges::stable_sort(elements, std::greater(), &Element::depth);
    const float farthest = elements.empty() ? 0 : elements.front().depth;
    const float range = elements.empty() ? 0 : farthest - elements.back().depth;
    for (size_t i = 0; i < elements.size(); ++i) {
        const Element& element = elements[i];
        const float nearness = range > 0 ? (farthest - element.depth) / range : 1;
        if (!painting.Lay({(element.place.h - origin.h) * 65536, (element.place.v - origin.v) * 65536},
                          dab_of(element, nearness, float(settings.ambient)), float(i) / float(elements.size())))
            return;
    }
    painting.Finish();
    record_place_elements(settings, elements);
}

bool elements_script(const ScriptCall& call)
{
    Settings settings;
    std::vector<uint8_t> bytes;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(keyword, elements_script);
        register_script_opcode(elements_opcode, elements_script, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        return parse_elements(call);
    case ScriptMode::PrintText:
        return read_elements(call, settings, bytes) && print_elements(settings, bytes);
    case ScriptMode::PlayBack: {
        if (!read_elements(call, settings, bytes))
            return false;
        last_settings() = settings;
        std::vector<Element> elements = elements_of(bytes);
        const Point origin = take_painted_from(call).value_or(origin_of_target());
        for (Element& element : elements) {
            element.place = {to_short(element.place.v + origin.v), to_short(element.place.h + origin.h)};
            rect_mapping_map_corner(playback_mapping(call), element.place);
        }
        paint_elements(settings, std::move(elements));
        return true;
    }
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {elements_script};

// --- The dialog

// A number as a slider has it.
struct SliderValue {
    int16_t item;
    DialogSlider::Range range;
    DialogSlider::ValueText text;
    double value;
    Fixed shown = 0;
};

bool ask_for_elements(Settings& settings)
{
    constexpr int16_t dialog_id = 403, first_title = 145;
    constexpr Fixed one = 0x10000;
    enum Item : int16_t { kSteps = 3, kShowsSteps = 4, kOutside = 5, kFirstLevel = 13 };

    EffectDialog dialog(dialog_id, nullptr, std::nullopt);
    if (!dialog.IsOpen())
        return false;
    dialog.AddNumber(kSteps, settings.steps, 0, 1000);
    dialog.AddCheckBox(kShowsSteps, settings.shows_steps);
    dialog.AddCheckBox(kOutside, settings.outside);
    std::array<SliderValue, 5> sliders = {{
        {8, {4 * one, 100 * one, one}, slider_text_whole, double(settings.points)},
        {9, {0, 2 * one, one / 100}, slider_text_2dp, settings.size},
        {10, {2 * one, 10 * one, one / 10}, slider_text_1dp, settings.distance},
        {11, {0, one, one / 100}, slider_text_2dp, settings.ambient},
        {12, {one, 10 * one, one}, slider_text_whole, double(settings.delay)},
    }};
    for (size_t i = 0; i < sliders.size(); ++i) {
        SliderValue& slider = sliders[i];
        slider.shown = std::clamp(to_fixed(slider.value), slider.range.minimum, slider.range.maximum);
        dialog.AddSlider(slider.item, slider.range, slider.shown, slider.text, int16_t(first_title + i));
    }
    auto level = int16_t(std::clamp<int>(settings.levels, 1, 3) - 1);
    dialog.AddRadios(kFirstLevel, 3, level);
    constexpr int16_t whole_text = 32767;
    SelectDialogItemText(dialog.Dialog(), kSteps, 0, whole_text);
    if (!dialog.RunModal())
        return false;
    const auto whole = [&](size_t slider) { return int16_t((sliders[slider].shown + one / 2) >> 16); };
    settings.points = whole(0);
    settings.size = sliders[1].shown / double(one);
    settings.distance = sliders[2].shown / double(one);
    settings.ambient = sliders[3].shown / double(one);
    settings.delay = whole(4);
    settings.levels = int16_t(level + 1);
    return true;
}

} // namespace

void place_elements_command()
{
    Settings settings = last_settings();
    if (!current_document() || !ask_for_elements(settings))
        return;
    last_settings() = settings;
    const std::optional<EffectTarget> found = EffectTarget::Find();
    if (!found)
        return;
    picture& pixels = found->Pixels();
    const Rect area = pixels.is_canvas ? pixels.bounds : moved_rect(pixels.bounds, -pixels.origin_h, -pixels.origin_v);
    const BusyCursor busy;
    try {
        const auto elements = find_elements(settings, EffectTarget(found->Document(), pixels, area));
        if (!elements.empty())
            paint_elements(settings, elements);
    } catch (const std::bad_alloc&) {
        show_alert_message(message_out_of_memory);
    }
}
