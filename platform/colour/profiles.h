#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "platform/toolbox/types.h"

// Colour profiles, and transforms of pixels from one to another. Transforms may be used by several threads.

class ColorProfile;
class ColorTransform;
using HPROFILE = ColorProfile*;
using HTRANSFORM = ColorTransform*;

// A file, or the bytes of one.
struct ProfileSource {
    std::wstring path;
    std::span<const uint8_t> bytes = {};
};

HPROFILE OpenColorProfileW(const ProfileSource& source); // null when it cannot be read
bool CloseColorProfile(HPROFILE profile);

// The bytes as the file has them.
bool GetColorProfileHeader(HPROFILE profile, uint8_t header[128]);
bool GetColorProfileElement(HPROFILE profile, OSType tag, uint32_t offset, uint32_t* size, void* data);
bool GetColorProfileFromHandle(HPROFILE profile, uint8_t* bytes, uint32_t* size); // without bytes: asks the size

enum : uint32_t {
    INTENT_PERCEPTUAL = 0,
    INTENT_RELATIVE_COLORIMETRIC = 1,
    INTENT_SATURATION = 2,
    INTENT_ABSOLUTE_COLORIMETRIC = 3,
};

// Two profiles: from, to. Three: from, the proofed device, to. One intent for each profile; null when the
// profiles do not fit together.
HTRANSFORM CreateMultiProfileTransform(const HPROFILE* profiles, int profile_count, const uint32_t* intents,
                                       int intent_count, uint32_t flags = 0, uint32_t engine = 0);
void DeleteColorTransform(HTRANSFORM transform);

enum ColorFormat {
    BM_xRGBQUADS = 8,  // bytes B G R x; x is kept
    BM_CMYKQUADS = 32, // bytes K Y M C, 255 being full ink
};

// Strides are in bytes. `to` may be `from`.
bool TranslateBitmapBits(HTRANSFORM transform, const void* from, ColorFormat from_format, int width, int rows,
                         int from_stride, void* to, ColorFormat to_format, int to_stride);

// There is one engine; any choice will do.
bool SelectCMM(uint32_t engine);

// Where profiles are installed: for everybody, for the user, and those that the program brings along. End with "/".
std::vector<std::wstring> GetColorDirectoriesW();
std::wstring GetColorDirectoryW(); // the last of them
std::wstring GetICMProfileW();     // the file for monitors of which nothing is known: sRGB

// The bytes of profiles for the program's content: sRGB, and four-colour offset on coated paper.
std::vector<uint8_t> make_srgb_profile();
std::vector<uint8_t> make_press_profile(const char* name);
