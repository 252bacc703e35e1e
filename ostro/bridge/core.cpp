#include "ostro/bridge/core.h"

#include "ostro/tracking/feature_tracker.h"
#include "ostro/util/utilities.h"
#include "platform/toolbox/paths.h"

#include <array>
#include <filesystem>

namespace
{

constexpr const wchar_t* kTotalLaunches = L"totallaunchcount";

// Of the machine's settings, for names of folders and addresses: one that is too long counts as missing.
std::wstring short_text(const std::wstring& key, const wchar_t* name)
{
    std::array<wchar_t, 260> text;
    return !key.empty() && ReadStringInto(HKEY_LOCAL_MACHINE, key, name, text) ? text.data() : L"";
}

std::wstring as_folder(std::wstring path)
{
    return path.empty() || path.ends_with(L'/') ? path : path + L'/';
}

std::wstring program_folder()
{
    std::error_code error;
    return to_wide(std::filesystem::read_symlink("/proc/self/exe", error).parent_path());
}

} // namespace

WHeskCoreBase::WHeskCoreBase()
{
    m_tokens.SetProvider(this);
    SetNext(&m_plug_ins);
}

bool WHeskCoreBase::Init(const CoreTexts& texts, std::shared_ptr<WHeskMFCUI> ui)
{
    m_key = texts.product_key;
    m_second_product_id = texts.second_product_id;
    m_ui = std::move(ui);
    m_application_folder = as_folder(texts.application_folder.empty() ? program_folder() : texts.application_folder);
    m_data_folder = texts.data_folder.empty() ? m_application_folder : as_folder(texts.data_folder);
    m_language = ReadString(HKEY_LOCAL_MACHINE, m_key, L"DefaultLang");
    if (m_language.empty())
        m_language = L"EN";
    if (m_ui)
        m_ui->Init(m_data_folder, texts.data_library);
    m_total_launches = int32_t(ReadDword(HKEY_CURRENT_USER, m_key, kTotalLaunches).value_or(0));

    const bool has_data = m_library.SetUp(m_application_folder + texts.resource_library, texts.product_id, m_key) &&
                          m_library.LoadData(0);
    m_plug_ins.SetUp(m_key, m_application_folder, m_library.GetIdentifier());
    // Choices are kept, and tokens known, also without messages.
    const bool has_policies = LoadPolicies();
    SetLanguage(m_language);
    return has_data && has_policies;
}

bool WHeskCoreBase::LoadPolicies()
{
    const std::wstring own = ReadString(HKEY_LOCAL_MACHINE, m_key, L"PolicyFolder");
    const std::wstring folder = m_tokens.ReplaceTokens(own.empty() ? L"Mivex/Messages/<License>_<SourceID>" : own);
    m_policies.SetLibraryFolder(m_application_folder);
    m_policies.SetMachineFolder(as_folder(path_below(GetCommonAppDataFolder(), folder)));
    m_policies.SetUserFolder(as_folder(path_below(GetUserAppDataFolder(), folder)));
    return m_policies.Load();
}

void WHeskCoreBase::RecordLaunch(int point)
{
    const double start = WHeskMFCUI::Now();
    if (point == 0) {
        if (m_total_launches != -1)
            ++m_total_launches;
        WriteDword(HKEY_CURRENT_USER, m_key, kTotalLaunches, uint32_t(m_total_launches));
    }
    if (m_ui)
        m_ui->LogElapsed(start, "IP_UI elapsed time: %.3f seconds");
}

void WHeskCoreBase::RunLaunchTasks(int point)
{
    const double start = WHeskMFCUI::Now();
    m_launch_point = point;
    if (m_ui)
        m_ui->LogElapsed(start, "RP elapsed time: %.3f seconds");
}

int32_t WHeskCoreBase::GetLaunchCount() const
{
    return int32_t(ReadDword(HKEY_CURRENT_USER, m_key, L"Launches").value_or(0) + 1);
}

bool WHeskCoreBase::UpdateLaunchCount(bool reset)
{
    return WriteDword(HKEY_CURRENT_USER, m_key, L"Launches", reset ? 0 : uint32_t(GetLaunchCount()));
}

void WHeskCoreBase::SetLanguage(const std::wstring& code)
{
    m_language = code;
    m_storage.Init(m_key, m_tokens);
    m_workflow.SetFolder(m_storage.WorkflowFolder());
}

bool WHeskCoreBase::SetSetting(const std::string& name, const std::string& value, bool for_machine)
{
    using enum PolicyFiles::Scope;
    return m_policies.SetSetting(name, value, "", for_machine ? machine : user);
}

void WHeskCoreBase::SetServerData(const std::wstring& name, const std::wstring& value)
{
    SetServerDataValue(m_key, name, value);
}

void WHeskCoreBase::TrackFeatureUsage(const std::wstring& feature)
{
    WFeatureTracker tracker;
    tracker.SetBaseKey(m_key);
    tracker.TrackUsage(feature);
}

void WHeskCoreBase::WriteLog(const std::wstring& text)
{
    if (m_ui)
        m_ui->Log(text);
}

bool WHeskCoreBase::StartDownloadJob(const std::string& description, const std::wstring& source, bool silent)
{
    MVXHESK::CDimParamHandler job;
    if (!job.ProcessDIMElement(m_key, m_ui.get(), m_tokens, &m_library, description, source, silent) ||
        !job.WriteParamsFile())
        return false;
    const std::vector<std::wstring> arguments = job.BuildCommandLine();
    if (arguments.empty())
        return false;
    std::wstring line = L"Before LaunchDIMEXE - DIM Folder: " + m_application_folder + L" params:";
    for (const std::wstring& argument : arguments)
        line += L" " + argument;
    WriteLog(line);
    StartDownloadManager(m_application_folder, arguments, false);
    return true;
}

std::optional<std::wstring> WHeskCoreBase::GetTokenValue(const std::wstring& name)
{
    if (NameIs(name, L"ProductTitle"))
        return m_title;
    if (NameIs(name, L"LangPath"))
        return m_data_folder;
    if (NameIs(name, L"LangCode"))
        return m_language;
    if (NameIs(name, L"SourceID"))
        return short_text(m_key, L"SourceID");
    if (NameIs(name, L"IsProduct"))
        return m_related ? L"0" : L"1";
    if (NameIs(name, L"HWID"))
        return m_hardware = m_hardware.empty() ? GetHardwareIdentifier() : m_hardware;
    if (NameIs(name, L"FeatureID"))
        return m_feature_id;
    if (NameIs(name, L"Version"))
        return short_text(m_key, L"version");
    if (NameIs(name, L"TotalLaunchCount"))
        return std::to_wstring(m_total_launches);
    if (NameIs(name, L"License"))
        return m_library.GetIdentifier();
    return AskNext(name);
}

bool WHeskCoreBase::IsResourceCenterDue(int trigger)
{
    if ((GetModeFlags() & 1) || IsLaunchSuppressedA(trigger) || IsLaunchSuppressedB(trigger))
        return false;
    return m_library.LoadResourceCenterSchedule().IsDue(1, WHeskScheduleDataIter::Moment::start);
}

bool WHeskCoreMap::Init(const CoreTexts& texts)
{
    if (m_current)
        return true;
    m_texts = texts;
    m_current = std::make_unique<WHeskCoreBase>();
    return m_current->Init(texts, std::make_shared<WHeskMFCUI>());
}

bool WHeskCoreMap::AddProduct(const std::wstring& id, const CoreTexts& texts)
{
    return Register(id, texts, false);
}

bool WHeskCoreMap::AddRelatedProduct(const std::wstring& id, const std::wstring& application_folder,
                                     const std::wstring& resource_library, const std::wstring& product_key)
{
    CoreTexts texts = m_texts;
    texts.application_folder = application_folder;
    texts.resource_library = resource_library;
    texts.product_key = product_key;
    return Register(id, texts, true);
}

bool WHeskCoreMap::Register(const std::wstring& id, const CoreTexts& texts, bool related)
{
    if (id.empty() || !m_current)
        return false;
    if (m_products.contains(id))
        return true;
    const double start = WHeskMFCUI::Now();
    const auto ui = std::make_shared<WHeskMFCUI>();
    auto core = std::make_unique<WHeskCoreBase>();
    core->SetRelated(related);
    if (!core->Init(texts, ui))
        return false;
    core->SetPrimaryCore(m_current.get());
    core->SetFeatureId(id);
    m_products[id] = std::move(core);
    ui->LogElapsed(start, related ? "CSLRT elapsed time: %.3f seconds" : "CSL elapsed time: %.3f seconds");
    return true;
}

WHeskCoreBase* WHeskCoreMap::FindCore(const std::wstring& id) const
{
    if (id.empty())
        return m_current.get();
    const auto found = m_products.find(id);
    return found == m_products.end() ? nullptr : found->second.get();
}

std::vector<WHeskCoreBase*> WHeskCoreMap::Cores() const
{
    std::vector<WHeskCoreBase*> cores;
    if (m_current)
        cores.push_back(m_current.get());
    for (const auto& [id, core] : m_products)
        cores.push_back(core.get());
    return cores;
}

void WHeskCoreMap::SetLanguage(const std::wstring& code)
{
    for (WHeskCoreBase* core : Cores())
        core->SetLanguage(code);
    if (m_language_changed)
        m_language_changed();
}
