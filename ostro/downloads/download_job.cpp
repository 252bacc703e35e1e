#include "ostro/downloads/download_job.h"

#include "ostro/store/xml_files.h"
#include "ostro/util/utilities.h"
#include "platform/toolbox/paths.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <locale.h>
#include <optional>

namespace
{

constexpr std::pair<const char*, const wchar_t*> kPages[] = {
    {"download_ui_path", L"downloaddlg"},
    {"noenoughspace_ui_path", L"noenoughspace_dlg"},
    {"serviceerr_ui_path", L"serviceerr_dlg"},
    {"localerr_ui_path", L"localerr_dlg"},
    {"accesserr_ui_path", L"accesserr_dialog"},
    {"bitslearnmore_ui_path", L"bits_learn_more_page"},
    {"cancelconfirm_ui_path", L"cancelconfirm_dlg"},
};

void write_log(const std::string& line)
{
    const std::wstring path = path_below(GetPrivateFolder(), L"DIMLog.txt");
    if (!path.empty())
        std::ofstream(to_path(path), std::ios::app) << line << "\n";
}

// Puts a required attribute into `text`.
bool require(pugi::xml_node node, const char* name, std::string& text)
{
    text = GetAttributeText(node, name);
    return bool(node.attribute(name));
}

void set_attribute(pugi::xml_node node, const char* name, const std::wstring& value)
{
    node.remove_attribute(name);
    node.append_attribute(name) = wide_to_utf8(value).c_str();
}

// The download manager stores dates as the painter's language writes them; the program itself speaks none.
locale_t users_dates()
{
    static const locale_t users = newlocale(LC_TIME_MASK, "", nullptr);
    static const locale_t plain = newlocale(LC_TIME_MASK, "C", nullptr);
    return users ? users : plain;
}

std::optional<std::time_t> read_date(const std::wstring& text)
{
    for (const char* format : {"%c", "%x %X", "%x", "%Y-%m-%d %H:%M:%S", "%Y-%m-%d"}) {
        std::tm parts{};
        const std::string narrow = wide_to_utf8(text);
        const char* end = strptime_l(narrow.c_str(), format, &parts, users_dates());
        if (end && *end == 0) {
            parts.tm_isdst = -1;
            return std::mktime(&parts);
        }
    }
    return {};
}

} // namespace

DimTrigger read_trigger(const std::string& text)
{
    if (text == "app_launch")
        return DimTrigger::app_launch;
    if (text == "app_exit")
        return DimTrigger::app_exit;
    return text == "logon" ? DimTrigger::logon : DimTrigger::none;
}

int32_t CDimJobInfo::LoadState()
{
    return m_state = int32_t(ReadDword(HKEY_CURRENT_USER, Key(L"PendingJobs"), L"state").value_or(uint32_t(-1)));
}

std::array<uint8_t, 16> CDimJobInfo::Transfer(int download) const
{
    const std::string text =
        wide_to_utf8(ReadString(HKEY_CURRENT_USER, Key(L"PendingJobs") + L"\\SubJobs", std::to_wstring(download)));
    unsigned first = 0;
    unsigned short second = 0, third = 0;
    std::array<uint8_t, 16> id{};
    int end = 0;
    const int count =
        std::sscanf(text.c_str(), "{%8x-%4hx-%4hx-%2hhx%2hhx-%2hhx%2hhx%2hhx%2hhx%2hhx%2hhx}%n", &first, &second,
                    &third, &id[8], &id[9], &id[10], &id[11], &id[12], &id[13], &id[14], &id[15], &end);
    if (count != 11 || end != 38 || text.size() != 38)
        return {};
    std::memcpy(&id[0], &first, 4);
    std::memcpy(&id[4], &second, 2);
    std::memcpy(&id[6], &third, 2);
    return id;
}

bool CDimJobInfo::IsCanceled() const
{
    return ReadDword(HKEY_CURRENT_USER, m_key + L"\\DIM\\Canceled", m_id).value_or(0) != 0;
}

std::wstring CDimJobInfo::ReadScheduleDate() const
{
    return ReadString(HKEY_CURRENT_USER, Key(L"Schedules"), L"Date");
}

bool CDimJobInfo::IsScheduleDue() const
{
    const std::optional<std::time_t> date = read_date(ReadScheduleDate());
    return !date || *date < std::time(nullptr);
}

void CDimJobInfo::SetSchedule(int days)
{
    if (std::optional<SettingsKey> key = SettingsKey::Open(HKEY_CURRENT_USER, m_key + L"\\DIM\\Schedules"))
        key->RemoveTree(JobName());
    const std::time_t date = std::time(nullptr) + std::time_t(days) * 86400;
    std::tm parts;
    char text[128];
    if (days != -1 && localtime_r(&date, &parts) && strftime_l(text, sizeof text, "%x %X", &parts, users_dates()) > 0)
        WriteString(HKEY_CURRENT_USER, Key(L"Schedules"), L"Date", utf8_to_wide(text));
}

bool DimJob::Load(const std::wstring& path)
{
    pugi::xml_document document;
    if (!LoadXmlFile(document, path))
        return false;
    const pugi::xml_node root = select_first(document, "//dim_params").node();
    std::string key, id;
    if (!require(root, "base_regkey", key) || !require(root, "id", id) || !require(root, "title", title) ||
        !require(root, "download_url", address) || !require(root, "download_dir", folder))
        return false;

    const pugi::xml_node files = root.child("downloads");
    downloads.silent = files.attribute("silent") && GetAttributeText(files, "silent") != "0";
    downloads.resumption_trigger = GetAttributeText(files, "resumption_trigger");
    std::ranges::transform(kPages, downloads.pages.begin(),
                           [&](const auto& page) { return GetAttributeText(files, page.first); });
    bool complete = bool(files);
    for (const pugi::xml_node file : files.children("download")) {
        DimDownload download{};
        std::string size;
        if (require(file, "url", download.address) && require(file, "saveas", download.save_as) &&
            require(file, "size", size) && !size.empty()) {
            download.size = std::strtoll(size.c_str(), nullptr, 10);
            downloads.list.push_back(download);
        } else {
            complete = false;
        }
    }

    const pugi::xml_node runs = root.child("runcommands");
    commands.initial_trigger = runs.attribute("initial_trigger").as_string("app_exit");
    commands.resumption_trigger = runs.attribute("resumption_trigger").as_string("logon");
    commands.silent = GetAttributeText(runs, "silent") == "1";
    complete &= require(runs, "run_option", commands.run_option);
    complete &= require(runs, "install_ui_path", commands.install_page);
    for (const pugi::xml_node run : runs.children("runcommand")) {
        DimRunCommand command;
        if (require(run, "name", command.name) && require(run, "param", command.parameter))
            commands.list.push_back(command);
        else
            complete = false;
    }
    if (!complete)
        return false;

    info.SetBaseKey(utf8_to_wide(key));
    info.SetJobId(utf8_to_wide(id));
    info.LoadState();
    for (size_t number = 0; number < downloads.list.size(); ++number)
        downloads.list[number].transfer = info.Transfer(int(number));
    return true;
}

bool DimJob::ShouldInstall()
{
    const DimTrigger own = read_trigger(info.State() == 2 ? commands.resumption_trigger : commands.initial_trigger);
    const std::string current = std::to_string(int(m_current)), resume = std::to_string(int(own));
    if (m_current != DimTrigger::asked && !info.IsScheduleDue()) {
        write_log("Skipping install at DIM launch trigger " + current + " because its date has not come");
        return false;
    }
    info.SetSchedule(-1);
    const bool asked = !downloads.silent && m_current == DimTrigger::asked;
    if (!asked && m_current != own) {
        write_log("Skipping install because DIM launch trigger is " + current + " and resume trigger is " + resume);
        return false;
    }
    if (info.State() == 3) {
        write_log("Skipping installation because DIM job " + wide_to_utf8(info.JobName()) + " is already installed ");
        return false;
    }
    write_log(asked
                  ? "Installing job because it is user explicit (DIM launch trigger " + current +
                        " and resume trigger " + resume + ")"
                  : "Installing job because DIM launch trigger " + current + "  matches the resume trigger " + resume);
    return true;
}

namespace MVXHESK
{

bool CDimParamHandler::ProcessDIMElement(const std::wstring& base_key, WHeskMFCUI* log, const WTokenReplacer& tokens,
                                         const CHeskNLRFileHandler* library, const std::string& description,
                                         const std::wstring& source, bool silent)
{
    const auto note = [&] {
        const std::wstring text = utf8_to_wide(m_description);
        if (log)
            log->Log(L"In ProcessDIMElement( " + text + L", " + std::to_wstring(text.size()) + L", " + source + L", " +
                     (silent ? L"1" : L"0") + L" )");
    };
    m_silent = silent;
    m_library = library;
    m_base_key = base_key;
    m_description = description;
    note();
    for (size_t place = 0; (place = m_description.find('&', place)) != std::string::npos; ++place)
        m_description.insert(place + 1, "amp;"); // also where an entity stands: texts come with bare ones
    note();

    std::wstring path = source;
    std::ranges::replace(path, L'\\', L'/');
    path.resize(path.rfind(L'/') == std::wstring::npos ? 0 : path.rfind(L'/'));
    m_job = path.substr(path.rfind(L'/') + 1);
    if (m_job.empty())
        m_job = L"DefaultJob";
    const std::wstring folder = tokens.ReplaceTokens(L"Mivex/Downloads/<License>_<SourceID>/");
    m_folder = path_below(GetCommonAppDataFolder(), folder + m_job);
    m_path = path_below(m_folder, L"dim_params.xml");
    if (m_path.empty() || !CreateFolderPath(m_folder))
        return false;
    std::error_code error;
    std::filesystem::remove(to_path(m_path), error);
    return !error;
}

bool CDimParamHandler::WriteParamsFile()
{
    pugi::xml_document document;
    if (m_path.empty() || !LoadXmlText(document, m_description))
        return false;
    if (const pugi::xml_node root = document.child("dim_params")) {
        set_attribute(root, "base_regkey", m_base_key);
        set_attribute(root, "id", m_job);
        set_attribute(root, "download_dir", m_folder);
    }
    if (const pugi::xml_node files = select_first(document, "//dim_params/downloads").node()) {
        set_attribute(files, "silent", m_silent ? L"1" : L"0");
        for (const auto& [name, asset] : kPages)
            if (m_library)
                set_attribute(files, name, m_library->LookupAsset(asset));
    }
    const pugi::xml_node runs = select_first(document, "//dim_params/runcommands").node();
    if (runs && m_library) {
        const std::wstring own = utf8_to_wide(GetAttributeText(runs, "install_ui_assetname"));
        set_attribute(runs, "install_ui_path", m_library->LookupAsset(own.empty() ? L"installdlg" : own));
    }
    return bool(SaveXmlFile(document, m_path));
}

std::vector<std::wstring> CDimParamHandler::BuildCommandLine() const
{
    if (!FileExists(m_path))
        return {};
    return {L"-file=" + m_path, L"-launch=2"};
}

} // namespace MVXHESK
