#include "riplib/random_data.h"

#include <algorithm>
#include <chrono>
#include <omp.h>

namespace
{

int32_t seed_from_clock()
{
    const auto now = std::chrono::steady_clock::now().time_since_epoch();
    const auto ticks = std::chrono::duration_cast<std::chrono::milliseconds>(now).count() % 0x7FFFFFFF;
    return ticks == 0 ? 0x1234567 : int32_t(ticks);
}

} // namespace

IRandomData::IRandomData()
    : m_state(seed_from_clock()),
      m_thread_cursors(size_t(omp_get_max_threads())),
      m_four_lanes_cursor(m_four_lanes.data()),
      m_eight_lanes_cursor(m_eight_lanes.data())
{
    Fill();
}

void IRandomData::Reseed(int32_t seed)
{
    m_state = seed;
    Fill();
}

// The minimal standard generator: state x 16807 modulo 2^31 - 1.
int32_t IRandomData::Draw()
{
    m_state = int32_t(int64_t(m_state) * 16807 % 0x7FFFFFFF);
    return m_state >> 15 & 0xFFFF;
}

void IRandomData::Fill()
{
    constexpr int32_t smallest = 5461;
    constexpr int32_t range = 21845;
    for (int32_t& value : m_values) {
        int32_t drawn;
        do
            drawn = Draw() & 0x7FFF;
        while (drawn > range);
        value = drawn + smallest;
    }
    for (int i = 0; i < value_count; i++) {
        const auto lane = int16_t(m_values[i] >> 9);
        std::fill_n(m_four_lanes[i].lane, 4, lane);
        // Two successive values in each entry, going round the values twice.
        const auto first = int16_t(m_values[2 * i % value_count] >> 9);
        const auto second = int16_t(m_values[(2 * i + 1) % value_count] >> 9);
        std::fill_n(m_eight_lanes[i].lane, 4, first);
        std::fill_n(m_eight_lanes[i].lane + 4, 4, second);
    }
    const int threads = int(m_thread_cursors.size());
    for (int thread = 0; thread < threads; thread++)
        m_thread_cursors[thread].place = thread * (value_count / threads);
    m_four_lanes_cursor = m_four_lanes.data();
    m_eight_lanes_cursor = m_eight_lanes.data();
}

int32_t IRandomData::NextValue()
{
    std::atomic<int>& place = m_thread_cursors[size_t(omp_get_thread_num()) % m_thread_cursors.size()].place;
    const int current = place.load(std::memory_order_relaxed);
    place.store(current + 1 == value_count ? 0 : current + 1, std::memory_order_relaxed);
    return m_values[current];
}

const IRandomData::FourLanes* IRandomData::GetFourLanes(Place place) const
{
    if (place == Place::cursor)
        return m_four_lanes_cursor;
    return m_four_lanes.data() + (place == Place::end ? value_count : 0);
}

const IRandomData::EightLanes* IRandomData::GetEightLanes(Place place) const
{
    if (place == Place::cursor)
        return m_eight_lanes_cursor;
    return m_eight_lanes.data() + (place == Place::end ? value_count : 0);
}

void IRandomData::SetFourLanesCursor(const FourLanes* cursor)
{
    m_four_lanes_cursor = std::min(cursor, GetFourLanes(Place::end));
}

void IRandomData::SetEightLanesCursor(const EightLanes* cursor)
{
    m_eight_lanes_cursor = std::min(cursor, GetEightLanes(Place::end));
}
