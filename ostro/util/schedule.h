#pragma once

#include "ostro/util/data_records.h"

#include <array>
#include <optional>
#include <string>

// How many of the program run at the same time, for this user. One that crashed doesn't count.
class RunningInstances
{
public:
    RunningInstances() = default;
    RunningInstances(const RunningInstances&) = delete;
    ~RunningInstances() { Leave(); }

    int Enter(const std::wstring& name); // counts this one; 0 when nobody can tell
    int Leave();                         // those that are left
    int Count() const { return m_count; }

private:
    int m_file = -1;
    int m_count = 0;
};

// Whether something that isn't done at every start is due now: fetching messages, showing one. A schedule is a list of
// phases, in the settings, with what it has counted. A phase that is over goes; behind the last of an activity the
// schedule starts anew.
class WHeskScheduleDataIter : public WHeskDataIter
{
public:
    enum class Moment { start, run_end, asked }; // what is asked for is always due

    // `codes` are three names of up to four characters: the keys below `key` that hold the schedule, the launches and
    // the start. The default is stored when there is no schedule yet.
    bool Load(std::vector<uint8_t> default_schedule, const std::wstring& key, const std::array<uint8_t, 12>& codes);
    bool IsLoaded() const { return m_loaded; }

    bool IsDue(int trigger, Moment moment); // Decide and Book
    // For what may fail: nothing is counted before it is booked.
    bool Decide(int trigger, Moment moment);
    void Book();

    int EnterInstance(const std::wstring& name) { return m_instances.Enter(name); }
    int LeaveInstance() { return m_instances.Leave(); }

private:
    enum class Rule : int {
        every_start = 0,
        days_at_start = 1,
        wait = 2,
        every_end = 3,
        days_at_end = 4,
        only_instance = 5,
        last_instance = 6
    };
    struct Phase {
        int trigger;
        Rule rule;
        int interval; // launches or days
        int64_t limit;
        int mode; // what the limit counts: 0 launches, 1 days
        bool HasLimit() const { return limit >= 0 && limit != 0xffff; }
    };
    struct Counters {
        int64_t launches = 0;
        std::optional<int64_t> last_time, start;
    };
    enum class Outcome { due, not_due, passed };

    static bool Applies(Rule rule, Moment moment);
    Phase ReadPhase() const;
    void ReadCounters();
    Outcome Ask(const Phase& phase, int64_t now);
    Outcome AskLaunches(const Phase& phase);
    Outcome AskDays(const Phase& phase, int64_t now);
    Outcome AskWait(const Phase& phase, int64_t now);
    bool Pass(int64_t now); // false when it was the last
    bool StartOver();

    std::wstring m_schedule_key, m_launch_key, m_start_key;
    RunningInstances m_instances;
    Counters m_counters;
    bool m_loaded = false;
    bool m_decided = false;
    enum class Stored { as_it_is, removed, changed } m_stored = Stored::as_it_is;
};
