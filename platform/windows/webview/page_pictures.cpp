#include "platform/windows/webview/page_pictures.h"

#include "platform/drawing/bitmap_size.h"
#include "platform/toolbox/text.h"
#include "platform/windows/services.h"
#include "platform/windows/webview/page_files.h"

#include <filesystem>
#include <fstream>
#include <iterator>
#include <span>
#include <vector>

namespace
{

constexpr int64_t room_for_pictures = 64 << 20; // pixels of one page
constexpr uintmax_t largest_file = 64 << 20;    // bytes

// A page may name anything: devices and the like have no end, and others no size.
std::vector<char> read_picture_file(const std::wstring& path)
{
    std::error_code error;
    const std::filesystem::path file = wide_to_utf8(path);
    const bool ordinary = std::filesystem::is_regular_file(file, error);
    const uintmax_t size = ordinary ? std::filesystem::file_size(file, error) : 0;
    if (size == 0 || size > largest_file)
        return {};
    std::ifstream stream(file, std::ios::binary);
    return {std::istreambuf_iterator<char>(stream), {}};
}

} // namespace

void PagePictures::StartPage(const std::wstring& new_folder)
{
    m_folder = new_folder;
    m_pictures.clear();
    m_room = room_for_pictures;
}

const NativeBitmap* PagePictures::Find(const std::wstring& source)
{
    if (!shown || source.empty() || (PathIsURL(source) && !source.starts_with(L"file:")))
        return nullptr;
    const auto [entry, is_new] = m_pictures.try_emplace(source);
    if (is_new) {
        const std::wstring path = path_of_page(source);
        entry->second = Load(path.starts_with(L'/') ? path : m_folder + path);
    }
    return entry->second.get();
}

std::unique_ptr<NativeBitmap> PagePictures::Load(const std::wstring& path)
{
    const std::vector<char> read = read_picture_file(path);
    const std::span bytes(reinterpret_cast<const uint8_t*>(read.data()), read.size());
    const int64_t pixels = encoded_pixel_count(bytes);
    if (pixels > m_room)
        return nullptr;
    m_room -= pixels;
    return decode_bitmap(bytes);
}
