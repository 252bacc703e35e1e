#include "nxcore/memory/system_time.h"

namespace
{

constexpr uint64_t kStepsPerSecond = 10'000'000;
constexpr int64_t kSecondsTo1970 = 11'644'473'600;

} // namespace

TNxSystemTime TNxSystemTime::FromTimespec(const timespec& time)
{
    const uint64_t steps = uint64_t(time.tv_sec + kSecondsTo1970) * kStepsPerSecond + uint64_t(time.tv_nsec / 100);
    return {uint32_t(steps >> 32), uint32_t(steps)};
}

timespec TNxSystemTime::ToTimespec() const
{
    const uint64_t steps = uint64_t(high) << 32 | low;
    return {time_t(steps / kStepsPerSecond) - kSecondsTo1970, long(steps % kStepsPerSecond * 100)};
}

void TNxUserTimeRecord::SysTimeToTimeRecord(const TNxSystemTime& time)
{
    const time_t seconds = time.ToTimespec().tv_sec;
    tm parts = {};
    gmtime_r(&seconds, &parts);
    year = uint16_t(parts.tm_year + 1900);
    month = uint16_t(parts.tm_mon + 1);
    day = uint16_t(parts.tm_mday);
    hour = uint16_t(parts.tm_hour);
    minute = uint16_t(parts.tm_min);
    second = uint16_t(parts.tm_sec);
    dayOfWeek = uint16_t(parts.tm_wday + 1);
}
