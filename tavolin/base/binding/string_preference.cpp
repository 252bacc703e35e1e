#include "tavolin/base/binding/string_preference.h"

#include "platform/toolbox/paths.h"
#include "tavolin/base/content/contents_manager.h"

#include <algorithm>
#include <filesystem>
#include <iterator>
#include <map>
#include <utility>

namespace DataBinding
{

namespace
{

constexpr std::pair<const char*, ContentName> named_by_content[] = {
    {"color_set_file", ContentName::ColourSet},      {"brush_file", ContentName::DefaultBrushLibrary},
    {"grain_file", ContentName::PaperLibrary},       {"frisket_file", ContentName::SelectionsLibrary},
    {"portfolio_file", ContentName::ImagePortfolio},
};

std::map<std::string, StringPreference>& preferences()
{
    static auto* const all = new std::map<std::string, StringPreference>; // asked for until the very end
    return *all;
}

} // namespace

DataSource<TNxStringUTF8>& StringPreference::GetDataSource()
{
    if (!m_source) {
        const std::wstring earlier = read_preference_text(m_name).value_or(m_usual); // before it was a source
        m_source = std::make_unique<DataSource<TNxStringUTF8>>("Daubery/Preferences/" + m_name, earlier, true);
        m_source->Load(); // also before all others are
    }
    return *m_source;
}

bool StringPreference::FileExists()
{
    std::error_code error;
    const std::wstring path = Get();
    return !path.empty() && std::filesystem::exists(to_path(path), error);
}

StringPreference& string_preference(const std::string& name)
{
    const auto known = preferences().find(name);
    if (known != preferences().end())
        return known->second;
    const auto content = std::ranges::find(named_by_content, name, &std::pair<const char*, ContentName>::first);
    const std::wstring usual =
        content == std::end(named_by_content) ? std::wstring() : ContentsManager::GetContentName(content->second);
    return preferences().try_emplace(name, name, usual).first->second;
}

void release_string_preferences()
{
    for (auto& [name, preference] : preferences())
        preference.Release();
}

} // namespace DataBinding
