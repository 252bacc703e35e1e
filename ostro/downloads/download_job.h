#pragma once

#include "ostro/downloads/resource_library.h"
#include "ostro/util/service_log.h"
#include "ostro/util/tokens.h"

#include <array>
#include <cstdint>
#include <string>
#include <vector>

// Jobs of the download manager, a program of its own that a distributor may install. The service writes down what a job
// is ("dim_params.xml") and reads how far it came. It runs nothing of what a job brings.

// On which occasion a job goes on.
enum class DimTrigger { app_launch = 0, app_exit = 1, asked = 2, logon = 3, none = 4 };
DimTrigger read_trigger(const std::string& text);

// What the download manager keeps about a job in the settings.
class CDimJobInfo
{
public:
    void SetJobId(const std::wstring& id) { m_id = id; }
    void SetBaseKey(const std::wstring& key) { m_key = key; }
    std::wstring JobName() const { return m_id.empty() ? L"DefaultJob" : m_id; }

    int32_t LoadState(); // 2: goes on after a start, 3: installed, -1: unknown
    int32_t State() const { return m_state; }
    std::array<uint8_t, 16> Transfer(int download) const; // zero when there is none
    bool IsCanceled() const;
    std::wstring ReadScheduleDate() const;
    bool IsScheduleDue() const; // also without a date, or with one that nobody can read
    void SetSchedule(int days); // -1: none

private:
    std::wstring Key(const wchar_t* group) const { return m_key + L"\\DIM\\" + group + L"\\" + JobName(); }

    std::wstring m_id, m_key;
    int32_t m_state = -1;
};

struct DimDownload {
    std::string address, save_as;
    int64_t size;
    std::array<uint8_t, 16> transfer;
};

struct DimRunCommand {
    std::string name, parameter;
};

class DimJob
{
public:
    bool Load(const std::wstring& path); // false when something is missing that a job needs
    void SetCurrentTrigger(DimTrigger trigger) { m_current = trigger; }
    bool ShouldInstall(); // says why in "DIMLog.txt" of the private folder

    struct Downloads {
        std::vector<DimDownload> list;
        bool silent = false;
        std::string resumption_trigger;
        std::array<std::string, 7> pages; // in the order of the file's attributes
    } downloads;
    struct RunCommands {
        std::vector<DimRunCommand> list;
        bool silent = false;
        std::string initial_trigger, resumption_trigger, run_option, install_page;
    } commands;
    std::string title, address, folder;
    CDimJobInfo info;

private:
    DimTrigger m_current = DimTrigger::none;
};

namespace MVXHESK
{

// Completes the description of a job that a server sent, and keeps it in a folder of its own.
class CDimParamHandler
{
public:
    // `source` is the file that carried the description; its folder names the job.
    bool ProcessDIMElement(const std::wstring& base_key, WHeskMFCUI* log, const WTokenReplacer& tokens,
                           const CHeskNLRFileHandler* library, const std::string& description,
                           const std::wstring& source, bool silent);
    bool WriteParamsFile();
    std::vector<std::wstring> BuildCommandLine() const; // empty without a file

    const std::wstring& GetPath() const { return m_path; }

private:
    const CHeskNLRFileHandler* m_library = nullptr; // not owned
    std::wstring m_base_key, m_folder, m_path, m_job;
    std::string m_description;
    bool m_silent = false;
};

} // namespace MVXHESK
