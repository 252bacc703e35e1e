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
    : state_(seed_from_clock()),
      thread_cursors_(size_t(omp_get_max_threads())),
      four_lanes_cursor_(four_lanes_.data()),
      eight_lanes_cursor_(eight_lanes_.data())
{
    Fill();
}

void IRandomData::Reseed(int32_t seed)
{
    state_ = seed;
    Fill();
}

// The minimal standard generator: state x 16807 modulo 2^31 - 1.
int32_t IRandomData::Draw()
{
    state_ = int32_t(int64_t(state_) * 16807 % 0x7FFFFFFF);
    return state_ >> 15 & 0xFFFF;
}

void IRandomData::Fill()
{
    constexpr int32_t smallest = 5461;
    constexpr int32_t range = 21845;
    for (int32_t& value : values_) {
        int32_t drawn;
        do
            drawn = Draw() & 0x7FFF;
        while (drawn > range);
        value = drawn + smallest;
    }
    for (int i = 0; i < value_count; i++) {
        const auto lane = int16_t(values_[i] >> 9);
        std::fill_n(four_lanes_[i].lane, 4, lane);
        // Two successive values in each entry, going round the values twice.
        const auto first = int16_t(values_[2 * i % value_count] >> 9);
        const auto second = int16_t(values_[(2 * i + 1) % value_count] >> 9);
        std::fill_n(eight_lanes_[i].lane, 4, first);
        std::fill_n(eight_lanes_[i].lane + 4, 4, second);
    }
    const int threads = int(thread_cursors_.size());
    for (int thread = 0; thread < threads; thread++)
        thread_cursors_[thread].place = thread * (value_count / threads);
    four_lanes_cursor_ = four_lanes_.data();
    eight_lanes_cursor_ = eight_lanes_.data();
}

int32_t IRandomData::NextValue()
{
    std::atomic<int>& place = thread_cursors_[size_t(omp_get_thread_num()) % thread_cursors_.size()].place;
    const int current = place.load(std::memory_order_relaxed);
    place.store(current + 1 == value_count ? 0 : current + 1, std::memory_order_relaxed);
    return values_[current];
}

const IRandomData::FourLanes* IRandomData::GetFourLanes(Place place) const
{
    if (place == Place::cursor)
        return four_lanes_cursor_;
    return four_lanes_.data() + (place == Place::end ? value_count : 0);
}

const IRandomData::EightLanes* IRandomData::GetEightLanes(Place place) const
{
    if (place == Place::cursor)
        return eight_lanes_cursor_;
    return eight_lanes_.data() + (place == Place::end ? value_count : 0);
}

void IRandomData::SetFourLanesCursor(const FourLanes* cursor)
{
    four_lanes_cursor_ = std::min(cursor, GetFourLanes(Place::end));
}

void IRandomData::SetEightLanesCursor(const EightLanes* cursor)
{
    eight_lanes_cursor_ = std::min(cursor, GetEightLanes(Place::end));
}
