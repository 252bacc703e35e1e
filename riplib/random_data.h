#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <vector>

// Random rounding terms for paint, made once and read in turns. Every OpenMP thread has its own place in
// the values.
class IRandomData
{
public:
    static constexpr int value_count = 191;

    // The values divided by 512 and repeated, for procedures that work on several channels at once.
    struct alignas(8) FourLanes {
        int16_t lane[4];
    };
    struct alignas(16) EightLanes {
        int16_t lane[8];
    };
    enum class Place { start, end, cursor };

    IRandomData();

    int32_t NextValue(); // 5461 to 27306

    // All threads share these cursors. A cursor is kept within its table.
    const FourLanes* GetFourLanes(Place place) const;
    const EightLanes* GetEightLanes(Place place) const;
    void SetFourLanesCursor(const FourLanes* cursor);
    void SetEightLanesCursor(const EightLanes* cursor);

    // Makes all tables anew; not while other threads draw.
    void Reseed(int32_t seed);

private:
    struct alignas(64) ThreadCursor {
        std::atomic<int> place = 0;
    };

    void Fill();
    int32_t Draw();

    int32_t m_state;
    std::array<int32_t, value_count> m_values;
    std::array<FourLanes, value_count> m_four_lanes;
    std::array<EightLanes, value_count> m_eight_lanes;
    std::vector<ThreadCursor> m_thread_cursors;
    std::atomic<const FourLanes*> m_four_lanes_cursor;
    std::atomic<const EightLanes*> m_eight_lanes_cursor;
};
