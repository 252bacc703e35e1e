#include "platform/toolbox/text.h"

#include <array>
#include <cstdio>
#include <ctime>
#include <string>

// Dates read "24 December 2026", "24 Dec 2026" and "24/12/2026", times "14:05" and "14:05:09".

namespace
{

constexpr int64_t kDaysTo1970 = 24107; // from the start of 1904
constexpr int kSecondsPerDay = 86400;
constexpr std::array<std::string_view, 12> kMonths = {"January",   "February", "March",    "April",
                                                      "May",       "June",     "July",     "August",
                                                      "September", "October",  "November", "December"};

// Days since the start of 1970 by the Gregorian calendar, and back. Years begin in March, so that
// the leap day is the last one.
int64_t days_from_date(int64_t year, int month, int day)
{
    year -= month <= 2;
    const int64_t era = year / 400;
    const int64_t year_of_era = year % 400;
    const int64_t day_of_year = (153 * (month + (month > 2 ? -3 : 9)) + 2) / 5 + day - 1;
    return era * 146097 + year_of_era * 365 + year_of_era / 4 - year_of_era / 100 + day_of_year - 719468;
}

void date_from_days(int64_t days, DateParts* date)
{
    days += 719468;
    const int64_t era = days / 146097;
    const int64_t day_of_era = days % 146097;
    const int64_t year_of_era = (day_of_era - day_of_era / 1460 + day_of_era / 36524 - day_of_era / 146096) / 365;
    const int64_t day_of_year = day_of_era - (365 * year_of_era + year_of_era / 4 - year_of_era / 100);
    const int64_t month = (5 * day_of_year + 2) / 153;
    date->day = int16_t(day_of_year - (153 * month + 2) / 5 + 1);
    date->month = int16_t(month < 10 ? month + 3 : month - 9);
    date->year = int16_t(year_of_era + era * 400 + (date->month <= 2));
}

void write_text(const char* text, PascalBuffer pascal)
{
    const std::string_view view = text;
    pascal[0] = uint8_t(view.copy(reinterpret_cast<char*>(pascal + 1), 255));
}

std::string read_text(ConstPascal pascal)
{
    return {reinterpret_cast<const char*>(pascal + 1), pascal[0]};
}

// A month by its name, its first three letters or its number; 0 = none.
int month_number(const std::string& text)
{
    for (size_t month = 0; month < kMonths.size(); ++month)
        if (text == kMonths[month] || text == kMonths[month].substr(0, 3))
            return int(month) + 1;
    int number = 0;
    return std::sscanf(text.c_str(), "%d", &number) == 1 && number >= 1 && number <= 12 ? number : 0;
}

int days_in_month(int year, int month)
{
    return int(days_from_date(month == 12 ? year + 1 : year, month % 12 + 1, 1) - days_from_date(year, month, 1));
}

} // namespace

uint32_t GetDateTime(uint32_t* seconds)
{
    const std::time_t now = std::time(nullptr);
    std::tm local = {};
    localtime_r(&now, &local);
    const uint32_t value = uint32_t(now + local.tm_gmtoff + kDaysTo1970 * kSecondsPerDay);
    if (seconds)
        *seconds = value;
    return value;
}

void SecondsToDate(uint32_t seconds, DateParts* date)
{
    const int64_t days = seconds / kSecondsPerDay;
    const int rest = int(seconds % kSecondsPerDay);
    date_from_days(days - kDaysTo1970, date);
    date->hour = int16_t(rest / 3600);
    date->minute = int16_t(rest / 60 % 60);
    date->second = int16_t(rest % 60);
    date->weekday = int16_t((days + 5) % 7 + 1); // 1904 began on a Friday
}

uint32_t DateToSeconds(const DateParts* date)
{
    const int64_t days = days_from_date(date->year, date->month, date->day) + kDaysTo1970;
    return uint32_t(days * kSecondsPerDay + date->hour * 3600 + date->minute * 60 + date->second);
}

void IUDateString(uint32_t seconds, int8_t form, PascalBuffer text)
{
    DateParts date = {};
    SecondsToDate(seconds, &date);
    char line[64];
    const std::string_view month = kMonths[size_t(date.month - 1)];
    if (form == kShortDate)
        std::snprintf(line, sizeof line, "%02d/%02d/%d", date.day, date.month, date.year);
    else
        std::snprintf(line, sizeof line, "%d %.*s %d", date.day, form == kAbbreviatedDate ? 3 : int(month.size()),
                      month.data(), date.year);
    write_text(line, text);
}

void IUTimeString(uint32_t seconds, bool with_seconds, PascalBuffer text)
{
    DateParts date = {};
    SecondsToDate(seconds, &date);
    char line[64];
    std::snprintf(line, sizeof line, with_seconds ? "%02d:%02d:%02d" : "%02d:%02d", date.hour, date.minute,
                  date.second);
    write_text(line, text);
}

bool ParseDate(ConstPascal text, DateParts* date)
{
    int day = 0;
    int year = 0;
    char month_text[16] = {};
    if (std::sscanf(read_text(text).c_str(), " %d%*[ /.]%15[^ /.]%*[ /.]%d", &day, month_text, &year) != 3)
        return false;
    const int month = month_number(month_text);
    if (month == 0 || year < 1904 || year > 2040 || day < 1 || day > days_in_month(year, month))
        return false;
    date->year = int16_t(year);
    date->month = int16_t(month);
    date->day = int16_t(day);
    return true;
}

bool ParseTime(ConstPascal text, DateParts* date)
{
    int hour = 0;
    int minute = 0;
    int second = 0;
    if (std::sscanf(read_text(text).c_str(), " %d:%d:%d", &hour, &minute, &second) < 2)
        return false;
    if (hour < 0 || hour > 23 || minute < 0 || minute > 59 || second < 0 || second > 59)
        return false;
    date->hour = int16_t(hour);
    date->minute = int16_t(minute);
    date->second = int16_t(second);
    return true;
}
