#pragma once

#include "bristlon/host/stroke.h"
#include "tavolin/scripts/script_session.h"

#include <span>
#include <vector>

// The pen points of a stroke as scripts keep them: one point whole, or a run whose later points are steps from the
// one before. Runs round positions to 1/256 pixel and pen values to 8 or 16 bits.

inline constexpr size_t most_points_in_run = 20;

// Brings the points of a stroke, one after the other, to values that a run keeps exactly.
class PointRounding
{
public:
    BrushSavePnt Round(BrushSavePnt point);

private:
    bool m_started = false;
    int32_t m_true_time = 0;
    int32_t m_kept_time = 0; // long pauses are cut short
};

// The record of 1 to most_points_in_run points, header and all, as values for `put`.
void write_point_record(std::span<const BrushSavePnt> points,
                        const std::function<void(const void* data, int32_t byte_count, ScriptValueType type)>& put);

// Nothing when the record is damaged.
bool read_point_record(ScriptSession& session, const ScriptRecordHeader& header, std::vector<BrushSavePnt>& points);
