#include "platform/windows/dialogs/file_names.h"

#include "platform/windows/services.h"

#include <algorithm>

std::wstring first_extension(const FileDialogFilter& filter)
{
    const std::wstring pattern = filter.pattern.substr(0, filter.pattern.find(L';'));
    const size_t dot = pattern.rfind(L'.');
    if (dot == std::wstring::npos)
        return {};
    const std::wstring extension = pattern.substr(dot + 1);
    return extension.find_first_of(L"*?") == std::wstring::npos ? extension : std::wstring();
}

namespace
{
bool belongs_to(const std::wstring& name, const FileDialogFilter& filter)
{
    return !first_extension(filter).empty() && PathMatchSpecW(name, filter.pattern);
}
} // namespace

std::wstring name_for_filter(const std::wstring& name, const std::vector<FileDialogFilter>& filters, int chosen)
{
    if (name.empty() || chosen < 0 || size_t(chosen) >= filters.size())
        return name;
    const FileDialogFilter& filter = filters[size_t(chosen)];
    const std::wstring extension = first_extension(filter);
    if (extension.empty() || PathMatchSpecW(name, filter.pattern))
        return name;
    const bool belongs_to_another = std::any_of(
        filters.begin(), filters.end(), [&name](const FileDialogFilter& other) { return belongs_to(name, other); });
    const std::wstring stem = belongs_to_another ? name.substr(0, name.rfind(L'.')) : name;
    return stem + (stem.ends_with(L'.') ? L"" : L".") + extension;
}

int filter_for_name(const std::wstring& name, const std::vector<FileDialogFilter>& filters, int chosen)
{
    if (chosen < 0 || size_t(chosen) >= filters.size() || PathMatchSpecW(name, filters[size_t(chosen)].pattern))
        return chosen;
    const auto asked_for = std::find_if(filters.begin(), filters.end(),
                                        [&name](const FileDialogFilter& filter) { return belongs_to(name, filter); });
    return asked_for == filters.end() ? chosen : int(asked_for - filters.begin());
}
