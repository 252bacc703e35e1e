#include "tavolin/base/binding/chosen_file.h"

#include "tavolin/base/binding/preference_file.h"
#include "tavolin/base/content/damaged_contents.h"

void ChosenFile::Remember(const std::wstring& path) const
{
    DataBinding::StringPreference& preference = DataBinding::string_preference(m_preference);
    preference.Set(path);
    preference.GetDataSource().Write();
    DataBinding::DataSourceSerializer::ForFile({}).Write();
}

bool ChosenFile::Miss(const std::wstring& path)
{
    missing_libraries().push_back(path);
    return false;
}
