#include "ostro/util/schedule.h"

#include "ostro/util/utilities.h"
#include "platform/settings/settings_lock.h"
#include "platform/toolbox/paths.h"

#include <algorithm>
#include <ctime>
#include <cwchar>
#include <fcntl.h>
#include <tuple>
#include <unistd.h>
#include <utility>

namespace
{

constexpr int64_t kDay = 86400;
constexpr int kMostInstances = 256;

// Locks of single bytes: one for each running program, and one for whoever counts. They end with their program.
bool lock_byte(int file, int byte, int how, bool wait)
{
    struct flock lock {
    };
    lock.l_type = short(how);
    lock.l_start = byte;
    lock.l_len = 1;
    return fcntl(file, wait ? F_OFD_SETLKW : F_OFD_SETLK, &lock) == 0;
}

int others_running(int file)
{
    int count = 0;
    for (int byte = 0; byte < kMostInstances; ++byte) {
        struct flock lock {
        };
        lock.l_type = F_WRLCK;
        lock.l_start = byte;
        lock.l_len = 1;
        if (fcntl(file, F_OFD_GETLK, &lock) == 0 && lock.l_type != F_UNLCK)
            ++count;
    }
    return count;
}

std::optional<int64_t> read_count(const std::wstring& key, const std::wstring& name)
{
    const std::wstring text = ReadString(HKEY_CURRENT_USER, key, name);
    return text.empty() ? std::nullopt : std::optional<int64_t>(std::wcstoll(text.c_str(), nullptr, 10));
}

void write_count(const std::wstring& key, const std::wstring& name, std::optional<int64_t> count)
{
    if (count && read_count(key, name) != count)
        WriteString(HKEY_CURRENT_USER, key, name, std::to_wstring(*count));
}

std::vector<uint8_t> read_stored(const std::wstring& key, bool with_current)
{
    const std::tuple<HKEY, const wchar_t*, bool> places[] = {
        {HKEY_CURRENT_USER, L"Schedule", with_current},
        {HKEY_LOCAL_MACHINE, L"Schedule", true},
        {HKEY_CURRENT_USER, L"OriginalSchedule", true},
    };
    for (const auto& [root, name, wanted] : places)
        if (const auto block = wanted ? ReadBinary(root, key, name) : std::nullopt; block && !block->empty())
            return *block;
    return {};
}

} // namespace

int RunningInstances::Enter(const std::wstring& name)
{
    Leave();
    const std::wstring folder = GetPrivateFolder(), path = path_below(folder, L"_TMP" + name);
    m_file = path.empty() ? -1 : open(to_path(path).c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (m_file < 0)
        return 0;
    lock_byte(m_file, kMostInstances, F_WRLCK, true);
    m_count = others_running(m_file) + 1;
    for (int byte = 0; byte < kMostInstances && !lock_byte(m_file, byte, F_WRLCK, false);)
        ++byte;
    lock_byte(m_file, kMostInstances, F_UNLCK, false);
    return m_count;
}

int RunningInstances::Leave()
{
    if (m_file < 0)
        return m_count;
    lock_byte(m_file, kMostInstances, F_WRLCK, true);
    m_count = others_running(m_file); // its own lock doesn't hold it up
    close(m_file);
    m_file = -1;
    return m_count;
}

bool WHeskScheduleDataIter::Load(std::vector<uint8_t> default_schedule, const std::wstring& key,
                                 const std::array<uint8_t, 12>& codes)
{
    const auto subkey = [&](int code) {
        const std::wstring name = read_fixed_text(std::span(codes).subspan(code * 4, 4));
        return name.empty() ? key : key + L"\\" + name;
    };
    m_schedule_key = subkey(0);
    m_launch_key = subkey(1);
    m_start_key = subkey(2);
    m_loaded = true;

    const SettingsLock lock;
    if (Attach(read_stored(m_schedule_key, true), Kind::schedule))
        return true;
    WriteBinary(HKEY_CURRENT_USER, m_schedule_key, L"Schedule", default_schedule);
    WriteBinary(HKEY_CURRENT_USER, m_schedule_key, L"OriginalSchedule", default_schedule);
    WriteString(HKEY_CURRENT_USER, m_start_key, L"StartDate", std::to_wstring(std::time(nullptr)));
    return Attach(std::move(default_schedule), Kind::schedule);
}

bool WHeskScheduleDataIter::IsDue(int trigger, Moment moment)
{
    const SettingsLock lock;
    const bool due = Decide(trigger, moment);
    Book();
    return due;
}

bool WHeskScheduleDataIter::Decide(int trigger, Moment moment)
{
    m_decided = false;
    if (moment == Moment::asked || (IsEmpty() && moment == Moment::start))
        return true;
    if (trigger == 5)
        trigger = 3;
    ReadCounters();
    m_decided = true;
    m_cursor = sizeof(uint32_t);
    const int64_t now = std::time(nullptr);
    for (bool started_over = false; HasMore();) {
        const Phase phase = ReadPhase();
        if (phase.trigger > trigger && !started_over) {
            // All phases of this activity are over.
            started_over = true;
            if (StartOver())
                continue;
        } else if (phase.trigger > trigger) {
            return false;
        } else if (phase.trigger == trigger) {
            const Outcome outcome = Applies(phase.rule, moment) ? Ask(phase, now) : Outcome::not_due;
            if (outcome != Outcome::passed)
                return outcome == Outcome::due;
        } else if (moment == Moment::run_end && !Applies(phase.rule, moment)) {
            return false;
        }
        if (!Pass(now))
            return false;
    }
    return false;
}

void WHeskScheduleDataIter::Book()
{
    if (!std::exchange(m_decided, false))
        return;
    const SettingsLock lock;
    if (m_stored == Stored::removed)
        DeleteValueIfKeyExists(HKEY_CURRENT_USER, m_schedule_key, L"Schedule");
    else if (m_stored == Stored::changed)
        WriteBinary(HKEY_CURRENT_USER, m_schedule_key, L"Schedule", m_block);
    m_stored = Stored::as_it_is;
    write_count(m_launch_key, L"LastLaunchCount", m_counters.launches);
    write_count(m_launch_key, L"LastLaunchTime", m_counters.last_time);
    write_count(m_start_key, L"StartDate", m_counters.start);
}

bool WHeskScheduleDataIter::Applies(Rule rule, Moment moment)
{
    switch (rule) {
    case Rule::every_start:
    case Rule::days_at_start:
    case Rule::only_instance:
        return moment != Moment::run_end;
    case Rule::every_end:
    case Rule::days_at_end:
    case Rule::last_instance:
        return moment == Moment::run_end;
    case Rule::wait:
        return true;
    }
    return false;
}

WHeskScheduleDataIter::Phase WHeskScheduleDataIter::ReadPhase() const
{
    const std::span<const uint8_t> record = NextRecord();
    return {int(read_little_endian(record.subspan(0, 2))), Rule(read_little_endian(record.subspan(2, 2))),
            int16_t(read_little_endian(record.subspan(4, 2))), int32_t(read_little_endian(record.subspan(6, 4))),
            int(read_little_endian(record.subspan(10, 2)))};
}

void WHeskScheduleDataIter::ReadCounters()
{
    m_counters.launches = read_count(m_launch_key, L"LastLaunchCount").value_or(0);
    m_counters.last_time = read_count(m_launch_key, L"LastLaunchTime");
    m_counters.start = read_count(m_start_key, L"StartDate");
}

WHeskScheduleDataIter::Outcome WHeskScheduleDataIter::Ask(const Phase& phase, int64_t now)
{
    switch (phase.rule) {
    case Rule::every_start:
    case Rule::every_end:
        return AskLaunches(phase);
    case Rule::only_instance:
        return m_instances.Count() == 1 ? AskLaunches(phase) : Outcome::not_due;
    case Rule::last_instance:
        return LeaveInstance() == 0 ? AskLaunches(phase) : Outcome::not_due;
    case Rule::days_at_start:
    case Rule::days_at_end:
        return AskDays(phase, now);
    case Rule::wait:
        return AskWait(phase, now);
    }
    return Outcome::not_due;
}

WHeskScheduleDataIter::Outcome WHeskScheduleDataIter::AskLaunches(const Phase& phase)
{
    const int64_t launches = m_counters.launches++, interval = std::max(phase.interval, 1);
    const bool within = !phase.HasLimit() || (phase.mode == 0 && launches / interval < phase.limit);
    return launches % interval == 0 && within ? Outcome::due : Outcome::passed;
}

WHeskScheduleDataIter::Outcome WHeskScheduleDataIter::AskDays(const Phase& phase, int64_t now)
{
    // A time to come was written under a wrong clock.
    if (m_counters.last_time && *m_counters.last_time <= now && now - *m_counters.last_time < phase.interval * kDay)
        return Outcome::not_due;
    const bool first = !m_counters.last_time;
    m_counters.last_time = now;
    if (first || !phase.HasLimit())
        return Outcome::due;
    if (phase.mode == 0) {
        if (m_counters.launches + 1 >= phase.limit)
            return Outcome::passed;
        ++m_counters.launches;
        return Outcome::due;
    }
    if (phase.mode != 1)
        return Outcome::not_due;
    m_counters.start = m_counters.start.value_or(now);
    return now - *m_counters.start <= phase.limit * kDay ? Outcome::due : Outcome::passed;
}

WHeskScheduleDataIter::Outcome WHeskScheduleDataIter::AskWait(const Phase& phase, int64_t now)
{
    if (!phase.HasLimit() || phase.mode > 1)
        return Outcome::not_due;
    if (phase.mode == 0) {
        if (m_counters.launches >= phase.limit)
            return Outcome::passed;
        ++m_counters.launches;
        return Outcome::not_due;
    }
    if (!m_counters.last_time) {
        m_counters.last_time = now;
        return Outcome::not_due;
    }
    m_counters.start = m_counters.start.value_or(now);
    return now - *m_counters.start <= phase.limit * kDay ? Outcome::not_due : Outcome::passed;
}

bool WHeskScheduleDataIter::Pass(int64_t now)
{
    Advance();
    if (!HasMore())
        return false; // the last one stays
    m_block = make_data_block(std::span(m_block).subspan(m_cursor));
    m_cursor = sizeof(uint32_t);
    m_stored = Stored::changed;
    m_counters.start = now;
    m_counters.launches = 0;
    return true;
}

bool WHeskScheduleDataIter::StartOver()
{
    std::vector<uint8_t> stored = read_stored(m_schedule_key, false), current = m_block;
    if (!Attach(std::move(stored), Kind::schedule)) {
        Attach(std::move(current), Kind::schedule);
        return false;
    }
    m_stored = Stored::removed;
    return true;
}
