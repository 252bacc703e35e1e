#include "tavolin/painting/stroke_records.h"

namespace
{

// Older scripts know fewer pen values.
struct PointForm {
    uint16_t point_opcode;
    uint16_t run_opcode;
    int values; // that a whole point has
};
constexpr PointForm point_forms[] = {{2, 53, 6}, {295, 296, 7}, {334, 335, 8}};
constexpr PointForm written_form = point_forms[2];

constexpr Fixed one = 0x10000;
constexpr Fixed greatest_short_step = 0x7FFFFE; // just below 128 pixels

struct RunFlags {
    static constexpr uint16_t LongH = 0x01;
    static constexpr uint16_t LongV = 0x02;
    static constexpr uint16_t Tilt = 0x04;
    static constexpr uint16_t Bearing = 0x08;
    static constexpr uint16_t Wheel = 0x10;
    static constexpr uint16_t Rotation = 0x20;
};

// In the order of their values in a later point.
struct PenValue {
    uint16_t flag;
    Fixed BrushSavePnt::*value;
};
constexpr PenValue pen_values[] = {
    {RunFlags::Tilt, &BrushSavePnt::tilt},
    {RunFlags::Bearing, &BrushSavePnt::bearing},
    {RunFlags::Rotation, &BrushSavePnt::rotation},
    {RunFlags::Wheel, &BrushSavePnt::wheel},
};

constexpr int32_t BrushSavePnt::*whole_point[] = {
    &BrushSavePnt::x,    &BrushSavePnt::y,       &BrushSavePnt::time,  &BrushSavePnt::pressure,
    &BrushSavePnt::tilt, &BrushSavePnt::bearing, &BrushSavePnt::wheel, &BrushSavePnt::rotation,
};

uint16_t below_one(Fixed value)
{
    return uint16_t(std::clamp(value, 0, 0xFFFF));
}

Fixed from_below_one(uint16_t value)
{
    return value == 0xFFFF ? one : value;
}

// One coordinate of a run. Short steps start from where the reader will be, not from the true place.
class StepWriter
{
public:
    StepWriter(std::span<const BrushSavePnt> points, Fixed BrushSavePnt::*which) : m_coordinate(which)
    {
        Fixed reached = m_last = points.front().*m_coordinate;
        for (size_t i = 1; i < points.size(); ++i) {
            const int64_t true_step = int64_t(points[i].*m_coordinate) - points[i - 1].*m_coordinate;
            const int64_t step = (int64_t(points[i].*m_coordinate) - reached) >> 8;
            m_long_steps |= std::abs(true_step) > greatest_short_step || step != int16_t(step);
            reached = Fixed(reached + step * 256);
        }
    }

    bool IsLong() const { return m_long_steps; }

    template <class Put>
    void Write(const BrushSavePnt& point, Put&& put)
    {
        const int32_t step = int32_t(uint32_t(point.*m_coordinate) - uint32_t(m_last));
        if (m_long_steps) {
            put(&step, sizeof step, ScriptValueType::Longs);
            m_last = point.*m_coordinate;
        } else {
            const int16_t short_step = int16_t(step >> 8);
            put(&short_step, sizeof short_step, ScriptValueType::Shorts);
            m_last += short_step * 256;
        }
    }

private:
    Fixed BrushSavePnt::*const m_coordinate;
    Fixed m_last;
    bool m_long_steps = false;
};

uint16_t changing_values(std::span<const BrushSavePnt> points)
{
    uint16_t flags = 0;
    for (const PenValue& value : pen_values) {
        for (const BrushSavePnt& point : points) {
            if (point.*value.value != points.front().*value.value)
                flags |= value.flag;
        }
    }
    return flags;
}

bool read_step(ScriptSession& session, bool is_long, Fixed& coordinate)
{
    int32_t step = 0;
    int16_t short_step = 0;
    if (is_long ? !session_get_long(session, step) : !session_get_short(session, short_step))
        return false;
    coordinate = Fixed(uint32_t(coordinate) + uint32_t(is_long ? step : short_step * 256));
    return true;
}

bool read_whole_point(ScriptSession& session, int values, BrushSavePnt& point)
{
    point.wheel = one;
    for (int i = 0; i < values; ++i) {
        if (!session_get_long(session, point.*whole_point[i]))
            return false;
    }
    return true;
}

bool read_later_point(ScriptSession& session, uint16_t flags, BrushSavePnt& point)
{
    uint8_t time_and_pressure[2];
    if (!read_step(session, flags & RunFlags::LongH, point.x) ||
        !read_step(session, flags & RunFlags::LongV, point.y) ||
        !session_get_bytes(session, time_and_pressure, sizeof time_and_pressure, ScriptValueType::Bytes))
        return false;
    point.time += time_and_pressure[0];
    point.pressure = time_and_pressure[1] == 255 ? one : time_and_pressure[1] * 256;
    for (const PenValue& value : pen_values) {
        int16_t stored = 0;
        if (!(flags & value.flag))
            continue;
        if (!session_get_short(session, stored))
            return false;
        point.*value.value = from_below_one(uint16_t(stored));
    }
    return true;
}

const PointForm* form_of(uint16_t opcode)
{
    for (const PointForm& form : point_forms) {
        if (form.point_opcode == opcode || form.run_opcode == opcode)
            return &form;
    }
    return nullptr;
}

} // namespace

BrushSavePnt PointRounding::Round(BrushSavePnt point)
{
    constexpr int32_t longest_pause = 255;
    point.x &= ~0xFF;
    point.y &= ~0xFF;
    const uint8_t pressure = uint8_t(below_one(point.pressure) >> 8);
    point.pressure = pressure == 255 ? one : pressure * 256;
    for (const PenValue& value : pen_values)
        point.*value.value = from_below_one(below_one(point.*value.value));

    const int32_t pause = m_started ? std::clamp(point.time - m_true_time, 0, longest_pause) : 0;
    m_kept_time = m_started ? m_kept_time + pause : point.time;
    m_true_time = std::exchange(point.time, m_kept_time);
    m_started = true;
    return point;
}

void write_point_record(std::span<const BrushSavePnt> points,
                        const std::function<void(const void* data, int32_t byte_count, ScriptValueType type)>& put)
{
    const auto put_whole_point = [&](const BrushSavePnt& point) {
        for (int32_t BrushSavePnt::*const value : whole_point)
            put(&(point.*value), sizeof(int32_t), ScriptValueType::Longs);
    };
    if (points.size() == 1) {
        const ScriptRecordHeader header = {written_form.point_opcode, 0, 40};
        put(&header, sizeof header, ScriptValueType::Header);
        put_whole_point(points.front());
        return;
    }

    StepWriter steps_h(points, &BrushSavePnt::x);
    StepWriter steps_v(points, &BrushSavePnt::y);
    const uint16_t flags = uint16_t(changing_values(points) | (steps_h.IsLong() ? RunFlags::LongH : 0) |
                                    (steps_v.IsLong() ? RunFlags::LongV : 0));
    const int32_t later_size = 6 + 2 * std::popcount(flags);
    const int16_t count = int16_t(points.size());
    const ScriptRecordHeader header = {written_form.run_opcode, flags, 42 + (count - 1) * later_size};
    put(&header, sizeof header, ScriptValueType::Header);
    put(&count, sizeof count, ScriptValueType::Shorts);
    put_whole_point(points.front());
    for (size_t i = 1; i < points.size(); ++i) {
        const BrushSavePnt& point = points[i];
        steps_h.Write(point, put);
        steps_v.Write(point, put);
        const uint8_t time_and_pressure[2] = {uint8_t(std::clamp(point.time - points[i - 1].time, 0, 255)),
                                              uint8_t(below_one(point.pressure) >> 8)};
        put(time_and_pressure, sizeof time_and_pressure, ScriptValueType::Bytes);
        for (const PenValue& value : pen_values) {
            const uint16_t stored = below_one(point.*value.value);
            if (flags & value.flag)
                put(&stored, sizeof stored, ScriptValueType::Shorts);
        }
    }
}

bool read_point_record(ScriptSession& session, const ScriptRecordHeader& header, std::vector<BrushSavePnt>& points)
{
    const PointForm* const form = form_of(header.opcode);
    if (!form)
        return false;
    int16_t count = 1;
    if (header.opcode == form->run_opcode && !session_get_short(session, count))
        return false;
    if (count < 1)
        return false;
    BrushSavePnt point;
    if (!read_whole_point(session, form->values, point))
        return false;
    points.assign(1, point);
    for (int i = 1; i < count; ++i) {
        if (!read_later_point(session, header.word2, point))
            return false;
        points.push_back(point);
    }
    return true;
}
