#include "tavolin/base/binding/open_library.h"

#include "tavolin/base/binding/preference_file.h"
#include "tavolin/base/content/damaged_contents.h"

std::wstring OpenLibrary::UsualPath() const
{
    return m_usual ? GetContentsManager().GetFolderPath(FolderKind::User) + ContentsManager::GetContentName(*m_usual)
                   : std::wstring();
}

void OpenLibrary::PainterAdds() const
{
    if (m_was_exchanged && DataBinding::string_preference(m_preference).Get() != m_path)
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
    preference.Set(path);
    preference.GetDataSource().Write();
    DataBinding::DataSourceSerializer::ForFile({}).Write();
}

bool OpenLibrary::Miss(const std::wstring& path)
{
    missing_libraries().push_back(path);
    return false;
}
