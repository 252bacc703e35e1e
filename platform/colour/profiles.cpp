#include "platform/colour/profiles.h"

#include "platform/toolbox/paths.h"
#include <algorithm>
#include <cstring>
#include <fstream>
#include <iterator>
#include <memory>
#include <vector>

#include <filesystem>
#include <lcms2.h>

class ColorProfile
{
public:
    std::vector<uint8_t> bytes;
    cmsHPROFILE handle = nullptr;

    ~ColorProfile()
    {
        if (handle)
            cmsCloseProfile(handle);
    }
};

class ColorTransform
{
public:
    cmsHTRANSFORM handle = nullptr;
    cmsColorSpaceSignature from = cmsSigRgbData;
    cmsColorSpaceSignature to = cmsSigRgbData;

    ~ColorTransform()
    {
        if (handle)
            cmsDeleteTransform(handle);
    }
};

namespace
{

constexpr uint32_t header_size = 128;
constexpr uint32_t tag_entry_size = 12;

uint32_t big_endian(const std::vector<uint8_t>& bytes, size_t place)
{
    return place + 4 > bytes.size() ? 0
                                    : uint32_t(bytes[place]) << 24 | uint32_t(bytes[place + 1]) << 16 |
                                          uint32_t(bytes[place + 2]) << 8 | bytes[place + 3];
}

std::vector<uint8_t> read_file(const std::wstring& path)
{
    std::ifstream file(to_path(path), std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// The format of pixels in a colour space that TranslateBitmapBits takes; 0 for others.
cmsUInt32Number pixel_format(cmsColorSpaceSignature space)
{
    switch (space) {
    case cmsSigRgbData:
        return TYPE_BGRA_8;
    case cmsSigCmykData:
        return TYPE_KYMC_8;
    case cmsSigGrayData: // the same pixels as for colours, of which one channel counts; nothing can be made grey
        return COLORSPACE_SH(PT_GRAY) | CHANNELS_SH(1) | EXTRA_SH(3) | BYTES_SH(1);
    default:
        return 0;
    }
}

} // namespace

// --- Profiles

HPROFILE OpenColorProfileW(const ProfileSource& source)
{
    auto profile = std::make_unique<ColorProfile>();
    profile->bytes =
        source.path.empty() ? std::vector<uint8_t>(source.bytes.begin(), source.bytes.end()) : read_file(source.path);
    if (profile->bytes.size() < header_size)
        return nullptr;
    profile->handle = cmsOpenProfileFromMem(profile->bytes.data(), cmsUInt32Number(profile->bytes.size()));
    return profile->handle ? profile.release() : nullptr;
}

bool CloseColorProfile(HPROFILE profile)
{
    delete profile;
    return profile != nullptr;
}

bool GetColorProfileHeader(HPROFILE profile, uint8_t header[128])
{
    if (!profile)
        return false;
    std::copy_n(profile->bytes.begin(), header_size, header);
    return true;
}

bool GetColorProfileElement(HPROFILE profile, OSType tag, uint32_t offset, uint32_t* size, void* data)
{
    if (!profile)
        return false;
    const std::vector<uint8_t>& bytes = profile->bytes;
    const uint64_t count = std::min<uint64_t>(big_endian(bytes, header_size), bytes.size() / tag_entry_size);
    for (uint64_t i = 0; i < count; i++) {
        const size_t entry = size_t(header_size + 4 + i * tag_entry_size);
        if (big_endian(bytes, entry) != tag)
            continue;
        const uint64_t start = big_endian(bytes, entry + 4);
        const uint64_t length = big_endian(bytes, entry + 8);
        if (start + length > bytes.size() || offset > length)
            return false;
        const auto left = uint32_t(length - offset);
        if (data)
            std::copy_n(bytes.begin() + ptrdiff_t(start + offset), std::min(left, *size), static_cast<uint8_t*>(data));
        *size = data ? std::min(left, *size) : left;
        return true;
    }
    return false;
}

bool GetColorProfileFromHandle(HPROFILE profile, uint8_t* bytes, uint32_t* size)
{
    if (!profile)
        return false;
    const auto needed = uint32_t(profile->bytes.size());
    const bool fits = bytes && *size >= needed;
    if (fits)
        std::copy(profile->bytes.begin(), profile->bytes.end(), bytes);
    *size = needed;
    return fits;
}

// --- Transforms

HTRANSFORM CreateMultiProfileTransform(const HPROFILE* profiles, int profile_count, const uint32_t* intents,
                                       int intent_count, uint32_t, uint32_t)
{
    constexpr int most_profiles = 8;
    if (profile_count < 2 || profile_count > most_profiles || intent_count < 1 ||
        std::find(profiles, profiles + profile_count, nullptr) != profiles + profile_count)
        return nullptr;

    // Between two profiles, colours are converted by the intent of the second one. A device in the middle is
    // gone through twice: into its colours, and back.
    std::vector<cmsHPROFILE> chain;
    std::vector<cmsUInt32Number> chain_intents;
    std::vector<cmsFloat64Number> adaptation;
    std::vector<cmsBool> black_point;
    for (int i = 0; i < profile_count; i++) {
        const uint32_t intent = intents[std::min(i, intent_count - 1)];
        const bool in_the_middle = i > 0 && i + 1 < profile_count;
        for (int times = 0; times < (in_the_middle ? 2 : 1); times++) {
            chain.push_back(profiles[i]->handle);
            chain_intents.push_back(std::min<uint32_t>(intent, INTENT_ABSOLUTE_COLORIMETRIC));
            adaptation.push_back(1);
            black_point.push_back(FALSE);
        }
    }

    auto transform = std::make_unique<ColorTransform>();
    transform->from = cmsGetColorSpace(chain.front());
    transform->to = cmsGetColorSpace(chain.back());
    if (!pixel_format(transform->from) || !pixel_format(transform->to) || transform->to == cmsSigGrayData)
        return nullptr;
    // Without a cache inside, a transform can be used by several threads.
    transform->handle = cmsCreateExtendedTransform(
        nullptr, cmsUInt32Number(chain.size()), chain.data(), black_point.data(), chain_intents.data(),
        adaptation.data(), nullptr, 0, pixel_format(transform->from), pixel_format(transform->to), cmsFLAGS_NOCACHE);
    return transform->handle ? transform.release() : nullptr;
}

void DeleteColorTransform(HTRANSFORM transform)
{
    delete transform;
}

bool TranslateBitmapBits(HTRANSFORM transform, const void* from, ColorFormat from_format, int width, int rows,
                         int from_stride, void* to, ColorFormat to_format, int to_stride)
{
    const auto format_of = [](cmsColorSpaceSignature space) {
        return space == cmsSigCmykData ? BM_CMYKQUADS : BM_xRGBQUADS;
    };
    if (!transform || width < 1 || rows < 1 || from_format != format_of(transform->from) ||
        to_format != format_of(transform->to))
        return false;
    std::vector<uint32_t> row(size_t(width), 0);
    for (int v = 0; v < rows; v++) {
        const uint8_t* in = static_cast<const uint8_t*>(from) + ptrdiff_t(v) * from_stride;
        uint8_t* out = static_cast<uint8_t*>(to) + ptrdiff_t(v) * to_stride;
        cmsDoTransform(transform->handle, in, row.data(), cmsUInt32Number(width));
        if (from_format == BM_xRGBQUADS && to_format == BM_xRGBQUADS)
            for (int i = 0; i < width; i++)
                reinterpret_cast<uint8_t*>(&row[size_t(i)])[3] = in[4 * i + 3];
        std::memcpy(out, row.data(), size_t(width) * 4);
    }
    return true;
}

bool SelectCMM(uint32_t)
{
    return true;
}
