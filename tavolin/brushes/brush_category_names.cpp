#include "tavolin/brushes/brush_category_names.h"

#include "nxcore/strings/wide_string.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/texts/string_substitution.h"

#include <algorithm>
#include <charconv>
#include <fstream>
#include <optional>
#include <vector>

namespace
{

constexpr size_t longest_name = 255;

std::vector<std::string> pieces_between_quotes(const std::string& line)
{
    std::vector<std::string> pieces(1);
    for (const char character : line)
        if (character == '"')
            pieces.emplace_back();
        else
            pieces.back() += character;
    return pieces;
}

int positive_number(const std::string& text)
{
    int number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return std::max(number, 0);
}

struct CategoryLine {
    int list, item; // of the localized name
    std::string folder;
};

std::optional<CategoryLine> read_line(const std::string& line)
{
    const std::vector<std::string> pieces = pieces_between_quotes(line);
    if (pieces.size() < 6 || pieces[5].empty() || pieces[5].size() > longest_name)
        return {};
    const CategoryLine entry = {positive_number(pieces[1]), positive_number(pieces[3]), pieces[5]};
    return entry.list && entry.item ? std::optional(entry) : std::nullopt;
}

std::string localized_name(const CategoryLine& entry)
{
    std::string name;
    if (CStringSubstitution::Instance().FindSubstitute(entry.folder, name))
        return name;
    std::wstring text;
    return get_ind_string_w(text, int16_t(entry.list), int16_t(entry.item)) ? w_to_utf8(text) : entry.folder;
}

} // namespace

void BrushCategoryNameTable::Load(const std::string& library_path)
{
    m_file_names.clear();
    std::string path = library_path;
    if (path.ends_with('/'))
        path.pop_back();
    std::ifstream file(path + ".xml");
    std::string line;
    if (!std::getline(file, line) || line.find("<brush-category-lookup>") == std::string::npos)
        return;
    while (std::getline(file, line)) {
        const std::optional<CategoryLine> entry = read_line(line);
        if (!entry)
            return;
        m_file_names[entry->folder] = localized_name(*entry);
    }
}

bool BrushCategoryNameTable::ShownName(const std::string& folder_name, std::string& shown_name) const
{
    for (const auto* names : {&m_overrides, &m_file_names})
        if (const auto found = names->find(folder_name); found != names->end()) {
            shown_name = found->second;
            return true;
        }
    shown_name = folder_name;
    return false;
}

bool BrushCategoryNameTable::FolderName(const std::string& shown_name, std::string& folder_name) const
{
    for (const auto& [folder, shown] : m_file_names)
        if (shown == shown_name) {
            folder_name = folder;
            return true;
        }
    folder_name.clear();
    return false;
}
