#include "nxcore/files/file_iterator.h"

#include "nxcore/files/file_type.h"
#include "nxcore/strings/letter_case.h"

#include <algorithm>
#include <filesystem>

namespace fs = std::filesystem;

namespace
{

std::vector<const TNxFileIterator*>& live_iterators()
{
    static std::vector<const TNxFileIterator*> iterators;
    return iterators;
}

std::vector<std::string> sorted_names(const std::string& folder)
{
    std::vector<std::pair<std::wstring, std::string>> names;
    std::error_code error;
    for (fs::directory_iterator entry(folder, error); !error && entry != fs::directory_iterator();
         entry.increment(error)) {
        const std::string name = entry->path().filename();
        names.emplace_back(lower_case(utf8_to_w(name)), name);
    }
    std::ranges::sort(names);
    std::vector<std::string> result;
    for (auto& [key, name] : names)
        result.push_back(std::move(name));
    return result;
}

// Empty when the target is missing, or is the folder itself or one above it.
fs::path link_target(const fs::path& link)
{
    std::error_code error;
    const fs::path target = fs::canonical(link, error);
    if (error)
        return {};
    const fs::path folder = fs::canonical(link.parent_path(), error);
    const bool above = std::mismatch(target.begin(), target.end(), folder.begin(), folder.end()).first == target.end();
    return above ? fs::path() : target;
}

} // namespace

std::unique_ptr<TNxFileIterator> TNxFileIterator::Create(const TNxStringUTF8& folder, const TNxFileType* filter,
                                                         bool resolveShortcuts)
{
    return std::unique_ptr<TNxFileIterator>(new TNxFileIterator(folder, filter, resolveShortcuts));
}

TNxFileIterator::TNxFileIterator(const TNxStringUTF8& folder, const TNxFileType* filter, bool resolveShortcuts)
    : m_filter(filter), m_resolve_shortcuts(resolveShortcuts)
{
    const auto walks_it = [&](const auto* other) { return other->m_folder.IsEqualNotCaseSensitive(folder); };
    if (std::ranges::none_of(live_iterators(), walks_it))
        m_folder = folder;
    live_iterators().push_back(this);
}

TNxFileIterator::~TNxFileIterator()
{
    std::erase(live_iterators(), this);
}

void TNxFileIterator::Start(INxFile* file)
{
    m_names.clear();
    m_next = 0;
    if (m_folder.Length() > 0)
        m_names = sorted_names(m_folder);
    Next(file);
}

void TNxFileIterator::Next(INxFile* file)
{
    do {
        m_has_entry = m_next < m_names.size();
    } while (m_has_entry && !Accept(m_names[m_next++], file));
}

bool TNxFileIterator::Accept(const std::string& name, INxFile* file) const
{
    fs::path path = fs::path(std::string(m_folder)) / name;
    std::error_code error;
    if (m_resolve_shortcuts && fs::is_symlink(path, error))
        path = link_target(path);
    const fs::file_status status = fs::status(path, error);
    if (!fs::exists(status))
        return false;

    const bool isFolder = fs::is_directory(status);
    const NxRef<INxFile> entry = nx_file(path.string(), isFolder);
    uint32_t code = 0;
    entry->GetTypeCode(code);
    if (m_filter && !isFolder && !m_filter->HasPlatformType(code))
        return false;
    file->Assign(entry.get());
    TNxCatalogInfo info;
    return file->ReadCatalogInfo(info) == kNxGood;
}
