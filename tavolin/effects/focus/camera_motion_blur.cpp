#include "tavolin/effects/focus/camera_motion_blur.h"

#include "bristlon/shared/fixed_math.h"
#include "platform/drawing/vectors.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/focus/colour_sum.h"
#include "tavolin/effects/surroundings.h"
#include "tavolin/scripts/hex_data.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_text.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <map>

namespace
{

constexpr uint16_t opcode = 259;
constexpr int16_t interface_texts = 400, progress_title = 7;
constexpr Fixed one = 0x10000;

// --- The work

// How much of the pixels around each one counts, which is the same everywhere.
class PathWeights
{
public:
    struct Weight {
        int v, h;
        float part;
    };

    // The camera takes the same time from each point to the next, and is everywhere between them.
    explicit PathWeights(const CameraMotion& motion)
    {
        const std::vector<TNxPoint>& points = motion.path.Points();
        const TNxPoint& anchor = motion.path.At(motion.bias);
        PartsOfPixels parts;
        if (points.size() == 1)
            AddPlace(anchor, points[0].x, points[0].y, 1, parts);
        for (size_t i = 1; i < points.size(); ++i) {
            const TNxPoint &from = points[i - 1], &to = points[i];
            const double across = double(to.x) - from.x, down = double(to.y) - from.y;
            const int steps = std::max(1, int(std::ceil(std::hypot(across, down) / one)));
            for (int step = 0; step < steps; ++step) {
                const double way = (step + 0.5) / steps;
                AddPlace(anchor, from.x + std::llround(across * way), from.y + std::llround(down * way),
                         1.0f / float(steps), parts);
            }
        }
        m_total = float(std::max<size_t>(points.size() - 1, 1));
        for (const auto& [place, part] : parts)
            if (part > 0)
                Add({int(place.first), int(place.second), part});
    }

    const std::vector<Weight>& All() const { return m_weights; }
    float Total() const { return m_total; }
    const Rect& Bounds() const { return m_bounds; } // of the places; around nothing there is the pixel itself

private:
    using PartsOfPixels = std::map<std::pair<int64_t, int64_t>, float>;

    static void AddPlace(const TNxPoint& anchor, int64_t place_x, int64_t place_y, float part, PartsOfPixels& parts)
    {
        // A pixel's own place is its corner, between four pixels.
        const int64_t x = anchor.x - place_x - one / 2, y = anchor.y - place_y - one / 2;
        const float right = float(x & 0xFFFF) / one, below = float(y & 0xFFFF) / one;
        const int64_t h = x >> 16, v = y >> 16;
        parts[{v, h}] += part * (1 - below) * (1 - right);
        parts[{v, h + 1}] += part * (1 - below) * right;
        parts[{v + 1, h}] += part * below * (1 - right);
        parts[{v + 1, h + 1}] += part * below * right;
    }

    void Add(const Weight& weight)
    {
        m_weights.push_back(weight);
        m_bounds = united_rects(
            m_bounds, {to_short(weight.v), to_short(weight.h), to_short(weight.v + 1), to_short(weight.h + 1)});
    }

    std::vector<Weight> m_weights;
    float m_total = 1;
    Rect m_bounds = {0, 0, 1, 1};
};

// The sums of a piece of a row, channel by channel.
struct RowSums {
    std::array<float, tile_side> blue = {}, green = {}, red = {}, opacity = {};

    uint32_t Mean(size_t i, float full) const { return ColourSum{blue[i], green[i], red[i], opacity[i]}.Mean(full); }
};

[[FOR_WIDE_VECTORS]] void add_pixels(RowSums& sums, const uint32_t* pixels, int count, float part)
{
#pragma omp simd
    for (int i = 0; i < count; ++i) {
        const auto pixel = int32_t(pixels[i]);
        const float weight = part * float(255 - (pixel >> 24 & 0xFF));
        sums.red[i] += weight * float(pixel >> 16 & 0xFF);
        sums.green[i] += weight * float(pixel >> 8 & 0xFF);
        sums.blue[i] += weight * float(pixel & 0xFF);
        sums.opacity[i] += weight;
    }
}

bool blur(EffectSurface& surface, const PathWeights& weights)
{
    const Rect &area = surface.Area(), &reach = weights.Bounds();
    const EffectCopy around(surface, {to_short(area.top + reach.top), to_short(area.left + reach.left),
                                      to_short(area.bottom + reach.bottom), to_short(area.right + reach.right)});
    return change_tiles(surface, [&](const Rect& tile) {
        std::array<uint32_t, tile_side> buffer;
        const std::span<uint32_t> pixels(buffer.data(), size_t(rect_width(tile)));
        for (int v = tile.top; v < tile.bottom; ++v) {
            RowSums sums;
            for (const PathWeights::Weight& weight : weights.All())
                add_pixels(sums, around.Run(v + weight.v, tile.left + weight.h, pixels), rect_width(tile), weight.part);
            for (size_t i = 0; i < pixels.size(); ++i)
                pixels[i] = sums.Mean(i, 255 * weights.Total());
            surface.Write(v, tile.left, pixels);
        }
    });
}

// --- Scripts

CameraMotion& last_motion()
{
    static CameraMotion motion;
    return motion;
}

void record_motion(const CameraMotion& motion)
{
    const std::vector<int32_t> numbers = motion.path.Numbers();
    const auto size = int32_t(numbers.size() * sizeof(int32_t));
    record_script_header({opcode, 0, 24 + size});
    record_script_double(motion.bias);
    record_script_long(size);
    record_script_bytes(numbers.data(), size, ScriptValueType::Longs);
}

// Colours go the other way than the places that they are taken from.
Rect spread_of(const CameraMotion& motion, const Rect& area)
{
    const Rect bounds = PathWeights(motion).Bounds();
    return {to_short(area.top - bounds.bottom + 1), to_short(area.left - bounds.right + 1),
            to_short(area.bottom - bounds.top), to_short(area.right - bounds.left)};
}

void run_camera_motion_blur(const CameraMotion& motion)
{
    if (run_effect({opcode, progress_title, interface_texts}, blur_along_path(motion),
                   [&motion](const EffectTarget& target) { return spread_of(motion, target.Area()); }))
        record_motion(motion);
}

bool parse_text(const ScriptCall& call)
{
    constexpr int32_t longest = 100000000, point_size = 8;
    double bias = 0;
    int32_t size = 0;
    std::vector<uint8_t> bytes;
    if (!call.text->ReadDouble("bias", bias, 0, 1) || !call.text->ReadLong("size", size, 0, longest) ||
        !call.text->ExpectEnd() || !script_read_hex_data(*call.text, size_t(size), bytes))
        return false;
    size = int32_t(std::min(bytes.size(), BlurPath::most_points * point_size)) / point_size * point_size;
    session_put_header(*call.session, {opcode, 0, 24 + size});
    session_put_double(*call.session, bias);
    session_put_long(*call.session, size);
    session_put_bytes(*call.session, bytes.data(), size, ScriptValueType::Bytes);
    return true;
}

bool read_record(const ScriptCall& call, double& bias, std::vector<uint8_t>& bytes)
{
    constexpr int32_t before_data = 16;
    int32_t size = 0;
    if (!session_get_double(*call.session, bias) || !session_get_long(*call.session, size) || size < 0 ||
        size > call.header.PayloadSize() - before_data || !std::isfinite(bias))
        return false;
    bytes.resize(size_t(size));
    return session_get_bytes(*call.session, bytes.data(), size, ScriptValueType::Bytes);
}

bool print_text(const ScriptCall& call)
{
    double bias = 0;
    std::vector<uint8_t> bytes;
    if (!read_record(call, bias, bytes))
        return false;
    char line[80];
    std::snprintf(line, sizeof line, "path_blur bias %8.5f size %d", bias, int(bytes.size()));
    script_print_line(line);
    script_print_hex_data(bytes);
    return true;
}

bool play_back(const ScriptCall& call)
{
    std::vector<uint8_t> bytes;
    CameraMotion& motion = last_motion();
    double bias = 0;
    if (!read_record(call, bias, bytes))
        return false;
    std::vector<int32_t> numbers;
    for (size_t i = 0; i + 4 <= bytes.size(); i += 4)
        numbers.push_back(int32_t(uint32_t(bytes[i]) << 24 | bytes[i + 1] << 16 | bytes[i + 2] << 8 | bytes[i + 3]));
    motion.path.SetNumbers(numbers);
    motion.bias = std::clamp(bias, 0.0, 1.0);
    run_camera_motion_blur(motion);
    return true;
}

bool camera_motion_script(const ScriptCall& call)
{
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("path_blur", camera_motion_script);
        register_script_opcode(opcode, camera_motion_script, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        return parse_text(call);
    case ScriptMode::PrintText:
        return print_text(call);
    case ScriptMode::PlayBack:
        return play_back(call);
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {camera_motion_script};

} // namespace

EffectWork blur_along_path(const CameraMotion& motion)
{
    return [&motion](EffectSurface& surface) {
        const PathWeights weights(motion);
        return with_surroundings([&weights](EffectSurface& seen) { return blur(seen, weights); })(surface);
    };
}

void camera_motion_blur_command()
{
    constexpr int16_t dialog_id = 402, bias_title = 6, drawing_cursor = 2;
    constexpr int seen_spread = 100;
    enum Item : int16_t { kPreview = 3, kBias = 4 };

    CameraMotion& motion = last_motion();
    const double before = motion.bias;
    Fixed bias = to_fixed(before);
    EffectDialog dialog(dialog_id, blur_along_path(motion));
    if (!dialog.IsReady())
        return;
    dialog.AddPreview(kPreview, seen_spread);
    dialog.AddSlider(kBias, {0, one, one / 100}, bias, slider_text_percent, bias_title, interface_texts);
    dialog.AddPicturePresses(drawing_cursor, [&](Point press) {
        motion.path.Draw(dialog.Target()->Document(), press);
        dialog.ShowPreview();
    });
    dialog.changed = [&] { motion.bias = double(bias) / one; };
    if (dialog.Run())
        run_camera_motion_blur(motion);
    else
        motion.bias = before; // a new path stays
}
