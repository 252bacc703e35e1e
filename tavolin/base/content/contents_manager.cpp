#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/content/damaged_contents.h"

#include "platform/settings/folders.h"
#include "platform/settings/registry.h"
#include "platform/toolbox/files.h"
#include "platform/toolbox/paths.h"
#include "platform/toolbox/replace_file.h"
#include "platform/toolbox/resources.h"

#include <cstdlib>
#include <cwctype>
#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;

namespace
{

constexpr wchar_t program_folder_name[] = L"tavolin";
constexpr wchar_t workspace_setting[] = L"Workspace";

struct ContentRow {
    ContentName name;
    const wchar_t* file;
    bool resources = false;             // opened as a resource file
    const char* when_missing = nullptr; // what a file that is not shipped begins with
};

constexpr ContentRow contents[] = {
    {ContentName::MainResourceFile, L"Settings.rsr", true, ""},
    {ContentName::SeparationTables, L"Separations.rsr", true},
    {ContentName::SelectionsLibrary, L"Paths.selections", true},
    {ContentName::GradientLibrary, L"Gradients.GRD", true},
    {ContentName::WeaveLibrary, L"Weaves.WEV", true},
    {ContentName::LookLibrary, L"Looks.BLK", true, ""},
    {ContentName::PaperLibrary, L"Papers.papers", true},
    {ContentName::NozzleFolder, L"Nozzles"},
    {ContentName::ImagePortfolio, L"Images.portfolio"},
    {ContentName::ScriptLibrary, L"Scripts.scripts"},
    {ContentName::LightingLibrary, L"Lights.LIT", true},
    {ContentName::PatternFolder, L"Patterns"},
    {ContentName::ColourSet, L"Colors.colors"},
    {ContentName::BrushesFolder, L"Brushes"},
    {ContentName::DefaultBrushLibrary, L"Daubery Brushes"},
    {ContentName::SupportResourceFile, L"Strokes.rsr", true, ""},
    {ContentName::ColourProfileFolder, L"Profiles"},
    {ContentName::TemplateFolder, L"Templates"},
    {ContentName::PreferenceFile, L"UserPrefs.xml", false, "<preferences/>\n"},
    {ContentName::PaintingStyles, L"Auto Painting Styles"},
    {ContentName::SmartStrokes, L"Smart Stroke Styles"},
    {ContentName::PaintingPresets, L"Auto Painting Presets"},
    {ContentName::CustomPaintingStyle, L"Custom AP Style.xml"},
    {ContentName::DigestTable, L"Digests.dat"},
    {ContentName::PresetFolder, L"Presets"},
    {ContentName::PaperPreviews, L"Previews"},
};

const ContentRow& content_row(ContentName name)
{
    return *std::find_if(std::begin(contents), std::end(contents), [=](const auto& row) { return row.name == name; });
}

fs::path program_folder()
{
    if (const char* elsewhere = std::getenv("TAVOLIN_PROGRAM_FOLDER"))
        return elsewhere;
    std::error_code error;
    return fs::read_symlink("/proc/self/exe", error).parent_path();
}

// Empty where the user has no place for data: a relative path would lead anywhere.
fs::path data_folder(const char* name)
{
    const fs::path data = to_path(user_folder(FolderId::local_data));
    return data.empty() ? data : data / to_path(program_folder_name) / name;
}

fs::path workspaces_folder()
{
    return data_folder("Workspaces");
}

std::wstring with_separator(const fs::path& folder)
{
    return to_wide(folder / "");
}

std::wstring made_folder(const fs::path& folder)
{
    std::error_code error;
    fs::create_directories(folder, error);
    return fs::is_directory(folder, error) ? with_separator(folder) : std::wstring();
}

bool same_ignoring_case(const std::wstring& a, const std::wstring& b)
{
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](wchar_t x, wchar_t y) { return std::towlower(x) == std::towlower(y); });
}

// The entry of that name, else the first that differs only in case.
fs::path find_entry(const fs::path& folder, const fs::path& name)
{
    std::error_code error;
    if (fs::exists(folder / name, error))
        return folder / name;
    fs::path found;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder, error)) {
        if (same_ignoring_case(to_wide(entry.path().filename()), to_wide(name)) &&
            (found.empty() || entry.path() < found))
            found = entry.path();
    }
    return found;
}

// Copies beside the destination and renames, so that a copy is whole or not there.
bool copy_whole(const fs::path& from, const fs::path& to)
{
    fs::path beside = to;
    beside += ".new";
    std::error_code error;
    fs::remove_all(beside, error);
    fs::copy(from, beside, fs::copy_options::recursive, error);
    if (!error)
        fs::rename(beside, to, error);
    if (!error)
        return true;
    std::error_code ignored;
    fs::remove_all(beside, ignored);
    return false;
}

bool make_missing_file(const ContentRow& row, const fs::path& path)
{
    if (!row.when_missing)
        return false;
    if (row.resources) {
        CreateResFileW(to_wide(path));
        return ResError() == 0;
    }
    std::ofstream file(path);
    file << row.when_missing;
    return bool(file.flush());
}

// Full disks and broken copies leave empty files. Others begin like that.
bool has_lost_shipped_contents(const ContentRow& row, const std::wstring& path)
{
    std::error_code error, missing;
    const bool is_empty = fs::file_size(to_path(path), error) == 0 && !error;
    return is_empty && fs::file_size(to_path(find_shipped_file(row.file)), missing) > 0 && !missing;
}

int16_t open_resource_file_once(const ContentRow& row, const std::wstring& path, Err& error)
{
    int16_t file = ResourceFileAlreadyOpenW(path);
    if (file != -1)
        return file;
    if (has_lost_shipped_contents(row, path)) {
        error = kResourceMapDamaged;
        return -1;
    }
    const int16_t saved = CurResFile();
    file = OpenResFileW(path, kChangeResources);
    if (file == -1)
        file = OpenResFileW(path, kReadResources);
    error = ResError();
    UseResFile(saved);
    return file;
}

} // namespace

bool is_plain_name(const std::wstring& name)
{
    return !name.empty() && name.find_first_of(std::wstring(L"/\\\0", 3)) == std::wstring::npos &&
           name.find_first_not_of(L'.') != std::wstring::npos;
}

std::wstring find_shipped_file(const std::wstring& relative)
{
    fs::path found = to_path(GetContentsManager().GetFolderPath(FolderKind::Shipped));
    for (const fs::path& part : to_path(relative)) {
        found = part.empty() ? found : find_entry(found, part);
        if (found.empty())
            return {};
    }
    return to_wide(found);
}

DauberyContents::~DauberyContents()
{
    Close();
}

void DauberyContents::Close()
{
    if (m_resource_file != -1)
        CloseResFile(std::exchange(m_resource_file, -1));
    m_path.clear();
}

std::wstring DauberyContents::GetLocatedFolderPath() const
{
    return m_path.empty() ? std::wstring() : with_separator(to_path(m_path).parent_path());
}

std::wstring DauberyContents::GetBaseFolderPath()
{
    return GetContentsManager().GetFolderPath(FolderKind::Shipped);
}

Err DauberyContents::Locate(OSType folder_of)
{
    const ContentRow& row = content_row(m_content);
    const std::wstring folder = GetContentsManager().GetFolderPath(FolderKind::User);
    if (folder.empty())
        return kFileNotFound;
    const fs::path user_copy = to_path(folder) / to_path(row.file);
    std::error_code error;
    if (!fs::exists(user_copy, error)) {
        const std::wstring shipped = find_shipped_file(row.file);
        bool made = false;
        if (folder_of == 'PATL' || folder_of == 'NOZL')
            made = !made_folder(user_copy).empty();
        else if (!shipped.empty())
            made = copy_whole(to_path(shipped), user_copy);
        else
            made = make_missing_file(row, user_copy);
        if (!made)
            return kFileNotFound;
    }
    m_path = to_wide(user_copy);
    return 0;
}

Err DauberyContents::Open(OSType folder_of)
{
    Close();
    if (const Err missing = Locate(folder_of))
        return missing;
    if (const ContentRow& row = content_row(m_content); row.resources) {
        Err error = 0;
        m_resource_file = open_resource_file_once(row, m_path, error);
        if (m_resource_file == -1 && error == kResourceMapDamaged && set_damaged_aside(m_path)) {
            if (const Err missing = Locate(folder_of))
                return missing;
            m_resource_file = open_resource_file_once(row, m_path, error);
        }
        if (m_resource_file == -1)
            return kFileNotFound;
    }
    return 0;
}

ContentsManager::ContentsManager() : m_workspace(L"Default")
{
    if (const auto settings = SettingsKey::Open(HKEY_CURRENT_USER, workspace_setting)) {
        const std::wstring stored = settings->ReadText(L"Name").value_or(std::wstring());
        if (is_plain_name(stored))
            m_workspace = stored;
    }
}

ContentsManager& GetContentsManager()
{
    // Never destroyed: what is saved at exit still asks for its folders.
    static ContentsManager* const manager = new ContentsManager;
    return *manager;
}

std::wstring ContentsManager::GetContentName(ContentName name)
{
    return content_row(name).file;
}

std::wstring ContentsManager::GetFolderPath(FolderKind kind) const
{
    switch (kind) {
    case FolderKind::Program:
        return with_separator(program_folder());
    case FolderKind::Shipped:
        return with_separator(program_folder() / "Resources" / "11.2");
    case FolderKind::Framework:
        return with_separator(program_folder() / "Resources" / "11.2" / "Framework");
    case FolderKind::Support:
        return made_folder(data_folder("Support"));
    case FolderKind::Workspaces:
        return made_folder(workspaces_folder());
    case FolderKind::User:
        return workspaces_folder().empty() ? std::wstring() : made_folder(workspaces_folder() / to_path(m_workspace));
    case FolderKind::Documents:
        return with_separator(to_path(user_folder(FolderId::documents)));
    }
    return {};
}

DauberyContents& ContentsManager::Record(ContentName name)
{
    return m_records.try_emplace(name, name).first->second;
}

void ContentsManager::CloseAll()
{
    m_records.clear();
}

bool ContentsManager::SwitchWorkspace(const std::wstring& name)
{
    if (!is_plain_name(name) || made_folder(workspaces_folder() / to_path(name)).empty())
        return false;
    auto settings = SettingsKey::Create(HKEY_CURRENT_USER, workspace_setting);
    if (!settings || !settings->WriteText(L"Name", name))
        return false;
    m_records.clear();
    m_workspace = name;
    return true;
}

bool ContentsManager::SetWorkspaceAside()
{
    m_records.clear();
    const fs::path folder = workspaces_folder() / to_path(m_workspace);
    std::error_code error;
    if (!fs::exists(folder, error))
        return true;
    for (int number = 1;; ++number) {
        fs::path aside = folder;
        aside += " (set aside " + std::to_string(number) + ")";
        if (!fs::exists(aside, error)) {
            fs::rename(folder, aside, error);
            return !error;
        }
    }
}

int16_t main_resource_file()
{
    return GetContentsManager().Record(ContentName::MainResourceFile).GetRefNum();
}

bool contents_start_check(bool reset_workspace)
{
    ContentsManager& manager = GetContentsManager();
    remove_abandoned_replacements(workspaces_folder());
    if (reset_workspace && !manager.SetWorkspaceAside())
        return true;
    const std::wstring user = manager.GetFolderPath(FolderKind::User);
    if (user.empty() || made_folder(to_path(user) / to_path(content_row(ContentName::BrushesFolder).file)).empty())
        return true;
    // A missing main file tells the next steps that the program runs for the first time.
    for (const ContentName name : {ContentName::MainResourceFile, ContentName::SupportResourceFile}) {
        std::error_code error;
        if (fs::exists(to_path(user) / to_path(content_row(name).file), error))
            manager.Record(name).Open();
    }
    return false;
}

bool open_main_contents()
{
    bool all_open = true;
    for (const ContentName name : {ContentName::MainResourceFile, ContentName::SupportResourceFile}) {
        DauberyContents& record = GetContentsManager().Record(name);
        all_open &= record.GetRefNum() != -1 || record.Open() == 0;
    }
    return all_open;
}
