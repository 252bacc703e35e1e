#include "tavolin/colour/colour_profile.h"

#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/utf16.h"

#include <algorithm>
#include <optional>

namespace
{

constexpr OSType rgb_colours = 0x52474220;       // 'RGB '
constexpr OSType cmyk_colours = 0x434D594B;      // 'CMYK'
constexpr OSType printer = 0x70727472;           // 'prtr'
constexpr OSType monitor = 0x6D6E7472;           // 'mntr'
constexpr OSType description = 0x64657363;       // 'desc': the element, and its old form
constexpr OSType texts_by_language = 0x6D6C7563; // 'mluc'
constexpr size_t class_place = 12, colours_place = 16, date_place = 24;

uint32_t word_at(std::span<const uint8_t> bytes, size_t place)
{
    uint32_t word = 0;
    for (size_t i = 0; i < 4; i++)
        word = word << 8 | (place + i < bytes.size() ? bytes[place + i] : 0);
    return word;
}

std::wstring old_description(std::span<const uint8_t> element)
{
    constexpr size_t text_place = 12;
    if (element.size() <= text_place)
        return {};
    const auto text = element.subspan(text_place);
    return mb_to_w({text.begin(), std::ranges::find(text, 0)});
}

// The American text, else the last English one, else the first.
std::wstring text_by_language(std::span<const uint8_t> element)
{
    constexpr size_t first_record = 16, record_size = 12;
    constexpr uint32_t english = 0x656E, american = 0x656E5553;
    const uint32_t count = word_at(element, 8);
    std::optional<size_t> chosen;
    for (size_t i = 0; i < count; i++) {
        const size_t record = first_record + i * record_size;
        if (record + record_size > element.size())
            break;
        const uint32_t language = word_at(element, record);
        if (!chosen || language >> 16 == english)
            chosen = record;
        if (language == american)
            break;
    }
    const uint64_t start = chosen ? word_at(element, *chosen + 8) : 0;
    if (start == 0)
        return {};
    const uint64_t end = std::min<uint64_t>(start + word_at(element, *chosen + 4), element.size());
    std::u16string units;
    for (uint64_t place = start; place + 2 <= end; place += 2)
        units += char16_t(element[place] << 8 | element[place + 1]);
    return utf16_to_wide(units);
}

std::wstring read_name(HPROFILE profile)
{
    uint32_t size = 0;
    if (!GetColorProfileElement(profile, description, 0, &size, nullptr) || size == 0)
        return {};
    std::vector<uint8_t> element(size);
    if (!GetColorProfileElement(profile, description, 0, &size, element.data()))
        return {};
    const uint32_t form = word_at(element, 0);
    return form == description         ? old_description(element)
           : form == texts_by_language ? text_by_language(element)
                                       : std::wstring();
}

} // namespace

bool CMProfile::OpenFromMemory(std::span<const uint8_t> bytes)
{
    return Open({{}, bytes});
}

bool CMProfile::OpenFromFile(const std::wstring& path)
{
    if (!Open({path}))
        return false;
    m_path = path;
    return true;
}

bool CMProfile::Open(const ProfileSource& source)
{
    Close();
    m_handle = OpenColorProfileW(source);
    if (m_handle && GetColorProfileHeader(m_handle, m_header.data()) && (IsRGB() || IsCMYK()))
        m_name = read_name(m_handle);
    if (m_name.empty())
        Close();
    return IsOpen();
}

void CMProfile::Close()
{
    if (m_handle)
        CloseColorProfile(m_handle);
    m_handle = nullptr;
    m_header = {};
    m_name.clear();
    m_path.clear();
}

bool CMProfile::IsRGB() const
{
    return word_at(m_header, colours_place) == rgb_colours;
}

bool CMProfile::IsCMYK() const
{
    return word_at(m_header, colours_place) == cmyk_colours;
}

bool CMProfile::IsDeviceClass() const
{
    const uint32_t device = word_at(m_header, class_place);
    return device == printer || device == monitor;
}

std::vector<uint8_t> CMProfile::GetBytes() const
{
    if (!m_handle)
        return {};
    uint32_t size = 0;
    GetColorProfileFromHandle(m_handle, nullptr, &size);
    std::vector<uint8_t> bytes(size);
    if (!GetColorProfileFromHandle(m_handle, bytes.data(), &size))
        return {};
    return bytes;
}

std::array<uint8_t, 12> CMProfile::GetCreationDateTime() const
{
    std::array<uint8_t, 12> date;
    std::copy_n(m_header.begin() + date_place, date.size(), date.begin());
    return date;
}
