#pragma once

#include <cstdint>
#include <ctime>

// 100-nanosecond steps since 1 January 1601, universal time.
struct TNxSystemTime {
    uint32_t high = 0;
    uint32_t low = 0;

    static TNxSystemTime FromTimespec(const timespec& time);
    timespec ToTimespec() const;

    friend bool operator==(const TNxSystemTime&, const TNxSystemTime&) = default;
};

struct TNxUserTimeRecord {
    uint16_t year = 0;
    uint16_t month = 0; // 1 to 12
    uint16_t day = 0;
    uint16_t hour = 0;
    uint16_t minute = 0;
    uint16_t second = 0;
    uint16_t dayOfWeek = 0; // 1 = Sunday

    // Universal time, as it is stored.
    void SysTimeToTimeRecord(const TNxSystemTime& time);
};
