#include "platform/windows/webview/page_files.h"

#include "platform/toolbox/text.h"
#include "platform/windows/services.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>

namespace
{

constexpr uintmax_t largest_page = 16 << 20; // bytes
constexpr size_t most_frames = 20;           // a page may hold itself

// In the folder or below it; empty for everything else.
std::wstring path_from(const std::wstring& folder, const std::wstring& address)
{
    if (address.empty() || folder.empty() || PathIsURL(address))
        return {};
    const std::wstring path = address[0] == L'/' ? address : folder + address;
    for (const std::filesystem::path& part : std::filesystem::path(wide_to_utf8(path)))
        if (part == "..")
            return {};
    return path.starts_with(folder) ? path : std::wstring();
}

// What lies beside the frame's page is looked for from the outer one.
void count_from(PageNode& node, const std::wstring& folder)
{
    for (const wchar_t* const name : {L"src", L"href"})
        if (const auto found = node.attributes.find(name); found != node.attributes.end() && !node.Is(L"iframe")) {
            const std::wstring& target = found->second;
            if (!target.empty() && !PathIsURL(target) && target[0] != L'/' && target[0] != L'#')
                found->second = folder + target;
        }
    for (const auto& child : node.children)
        count_from(*child, folder);
}

} // namespace

std::wstring path_of_page(const std::wstring& address)
{
    std::wstring path = address.starts_with(L"file://") ? address.substr(7) : address;
    std::string plain, utf8 = wide_to_utf8(path.substr(0, path.find(L'#')));
    std::error_code error;
    if (const size_t query = utf8.find('?'); query != utf8.npos && !std::filesystem::exists(utf8, error))
        utf8.resize(query);
    if (!address.starts_with(L"file://"))
        return utf8_to_wide(utf8);
    for (size_t i = 0; i < utf8.size(); ++i) {
        const bool escaped = utf8[i] == '%' && i + 2 < utf8.size();
        plain += escaped ? char(std::strtol(utf8.substr(i + 1, 2).c_str(), nullptr, 16)) : utf8[i];
        i += escaped ? 2 : 0;
    }
    return utf8_to_wide(plain);
}

bool read_page_file(const std::wstring& path, std::wstring* text)
{
    std::error_code error;
    const std::filesystem::path file = wide_to_utf8(path);
    if (!std::filesystem::is_regular_file(file, error) || std::filesystem::file_size(file, error) > largest_page)
        return false;
    std::ifstream stream(file, std::ios::binary);
    const std::string bytes(std::istreambuf_iterator<char>(stream), {});
    *text = utf8_to_wide(bytes);
    return stream.good() || stream.eof();
}

std::wstring name_of_frame(const PageNode& frame)
{
    const std::wstring name = frame.Attribute(L"name");
    return name.empty() ? frame.Attribute(L"id") : name;
}

bool load_frame(PageNode& frame, const std::wstring& address, const std::wstring& folder,
                std::vector<LoadedFrame>& loaded)
{
    const std::wstring page = path_from(folder, address), path = path_of_page(page);
    std::wstring html;
    if (page.empty() || loaded.size() >= most_frames || !read_page_file(path, &html))
        return false;
    frame.children = std::move(parse_page(html)->children);
    for (const auto& child : frame.children)
        child->parent = &frame;
    const size_t place = loaded.size();
    loaded.push_back({name_of_frame(frame), page});
    const std::wstring own_folder = path.substr(0, path.rfind(L'/') + 1);
    for (const auto& child : frame.children) {
        count_from(*child, own_folder);
        load_frames(*child, own_folder, loaded);
    }
    std::rotate(loaded.begin() + ptrdiff_t(place), loaded.begin() + ptrdiff_t(place) + 1, loaded.end());
    return true;
}

void load_frames(PageNode& page, const std::wstring& folder, std::vector<LoadedFrame>& loaded)
{
    if (page.Is(L"iframe")) {
        load_frame(page, page.Attribute(L"src"), folder, loaded);
        return;
    }
    for (const auto& child : page.children)
        load_frames(*child, folder, loaded);
}
