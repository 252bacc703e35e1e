#include "tavolin/base/binding/open_library.h"

#include "platform/settings/folders.h"
#include "platform/toolbox/paths.h"
#include "tavolin/base/binding/preference_file.h"
#include "tavolin/base/content/damaged_contents.h"

#include <filesystem>

std::wstring library_path_to_keep(const std::wstring& path)
{
    const std::wstring folder = GetContentsManager().GetFolderPath(FolderKind::User);
    return !folder.empty() && path.starts_with(folder) ? path.substr(folder.size()) : path;
}

// Who moves to another computer may have another name there. What lay below a home beside today's is looked for below
// today's, but only when that home does not exist: a disk may be away, and others have libraries of their own.
static std::wstring in_own_home(const std::wstring& path)
{
    const std::wstring home = to_wide(home_folder());
    const size_t name = home.rfind(L'/', home.size() - 2) + 1, end = path.find(L'/', name);
    std::error_code error;
    const bool is_former = end != path.npos && path.starts_with(home.substr(0, name)) &&
                           !std::filesystem::exists(to_path(path.substr(0, end)), error);
    return is_former ? home + path.substr(end) : path;
}

// Older paths are whole, and may lead to the workspace that this one was copied from.
std::wstring kept_library_path(const std::wstring& kept)
{
    const ContentsManager& contents = GetContentsManager();
    const std::wstring own = contents.GetFolderPath(FolderKind::User),
                       all = contents.GetFolderPath(FolderKind::Workspaces);
    if (kept.empty() || !kept.starts_with(L'/'))
        return kept.empty() ? kept : own + kept;
    const size_t place = !all.empty() && kept.starts_with(all) ? kept.find(L'/', all.size()) : kept.npos;
    const std::wstring here = place == kept.npos ? in_own_home(kept) : own + kept.substr(place + 1);
    std::error_code error;
    return std::filesystem::exists(to_path(here), error) ? here : kept;
}

std::wstring OpenLibrary::UsualPath() const
{
    return m_usual ? GetContentsManager().GetFolderPath(FolderKind::User) + ContentsManager::GetContentName(*m_usual)
                   : std::wstring();
}

std::wstring OpenLibrary::Name() const
{
    return to_wide(to_path(m_path.empty() ? UsualPath() : m_path).filename());
}

void OpenLibrary::ChooseNamed(const std::wstring& name)
{
    Choose(GetContentsManager().GetFolderPath(FolderKind::User) + name, [](const std::wstring&) { return true; });
}

void OpenLibrary::KeepNamed(const std::wstring& name) const
{
    const std::wstring path = GetContentsManager().GetFolderPath(FolderKind::User) + name;
    Remember(path == UsualPath() ? std::wstring() : path);
}

void OpenLibrary::UseChosenName()
{
    UseChosen([](const std::wstring&) { return true; });
}

void OpenLibrary::PainterAdds() const
{
    if (m_was_exchanged)
        Remember(m_path);
}

void OpenLibrary::ForgetChoice()
{
    UseUsual();
    Remember({});
}

void OpenLibrary::Remember(const std::wstring& path) const
{
    DataBinding::StringPreference& preference = DataBinding::string_preference(m_preference);
    const std::wstring kept = library_path_to_keep(path);
    if (preference.Get() == kept)
        return;
    preference.Set(kept);
    preference.GetDataSource().Write();
    DataBinding::DataSourceSerializer::ForFile({}).Write();
}

bool OpenLibrary::Miss(const std::wstring& path)
{
    missing_libraries().push_back(path);
    return false;
}
