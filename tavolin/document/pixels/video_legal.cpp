#include "tavolin/document/pixels/video_legal.h"

#include "bristlon/shared/fixed_math.h"
#include "platform/toolbox/fixed.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <new>

namespace
{

constexpr int full_level = 8192;

struct SystemConstants {
    double matrix[9]; // luminance, then the two chroma axes, from red, green and blue
    double pedestal;
    double gamma;
};
constexpr SystemConstants ntsc = {
    {0.2989, 0.5866, 0.1144, 0.5959, -0.2741, -0.3218, 0.2113, -0.5227, 0.3113}, 7.5, 2.2};
constexpr SystemConstants pal = {{0.2989, 0.5866, 0.1144, -0.1473, -0.2891, 0.4364, 0.6149, -0.5145, -0.1004}, 0, 2.8};

struct LegalTables {
    std::array<std::array<int16_t, 256>, 9> levels = {};
    double gamma = 0;
    int16_t chroma_limit = 0;
    int16_t composite_limit = 0;

    int Sum(int axis, int red, int green, int blue) const
    {
        return int16_t(levels[axis * 3][red] + levels[axis * 3 + 1][green] + levels[axis * 3 + 2][blue]);
    }
};

std::unique_ptr<LegalTables> tables;

// Raises a share of 16.16 to the power of the system's gamma.
Fixed corrected(int16_t part, int16_t whole)
{
    const Fixed ratio = FixRatio(part, whole);
    return to_fixed(std::pow(ratio / 65536.0, tables->gamma));
}

// What the channels have to be multiplied by, 16.16; 1.0 for legal colours.
Fixed legal_share(int red, int green, int blue)
{
    const LegalTables& legal = *tables;
    const int luminance = legal.Sum(0, red, green, blue);
    const int a = legal.Sum(1, red, green, blue), b = legal.Sum(2, red, green, blue);
    const int chroma = a * a + b * b;
    const int head_room = (legal.composite_limit - luminance) * (legal.composite_limit - luminance);
    const int most_chroma = legal.chroma_limit * legal.chroma_limit;
    if (head_room >= most_chroma) {
        const int16_t amount = chroma > most_chroma ? int16_t(integer_sqrt(chroma)) : 0;
        return amount > legal.chroma_limit ? corrected(legal.chroma_limit, amount) : 0x10000;
    }
    const int16_t amount = chroma > head_room ? int16_t(integer_sqrt(chroma) + luminance) : 0;
    return amount > legal.composite_limit ? corrected(legal.composite_limit, amount) : 0x10000;
}

} // namespace

bool video_legal_alloc_tables()
{
    tables.reset(new (std::nothrow) LegalTables);
    return tables != nullptr;
}

int16_t video_legal_build_tables(VideoSystem system)
{
    if (!tables)
        return 0;
    const SystemConstants& constants = system == VideoSystem::Pal ? pal : ntsc;
    tables->gamma = int(constants.gamma * 65536 + 0.5) / 65536.0;
    for (int level = 0; level < 256; ++level) {
        const double linear = std::pow(level / 255.0, 1 / constants.gamma);
        for (int i = 0; i < 9; ++i)
            tables->levels[i][level] = int16_t(linear * full_level * constants.matrix[i]);
    }
    tables->chroma_limit = int16_t(409600 / (100 - constants.pedestal));
    tables->composite_limit = int16_t(full_level * (120 - constants.pedestal) / (100 - constants.pedestal));
    return tables->composite_limit;
}

void video_legal_free_tables()
{
    tables.reset();
}

void video_legal_limit_row(const uint32_t* source, uint32_t* destination, int count)
{
    if (!tables)
        return;
    for (int i = 0; i < count; ++i) {
        const uint32_t pixel = source[i];
        const Fixed share = legal_share(pixel >> 16 & 0xFF, pixel >> 8 & 0xFF, pixel & 0xFF);
        const auto limited = [&](int shift) { return ((pixel >> shift & 0xFF) * share + 0x8000) >> 16 << shift; };
        destination[i] = share == 0x10000 ? pixel : (pixel & 0xFF000000) | limited(16) | limited(8) | limited(0);
    }
}

// One step of Newton's method from an estimate of 8 bits; results are those of signal tables everywhere.
uint16_t integer_sqrt(int32_t x)
{
    if (x <= 0)
        return 0;
    int shifts = 0;
    uint32_t normalised = uint32_t(x);
    while (!(normalised & 0xC0000000)) {
        normalised <<= 2;
        ++shifts;
    }
    const int estimate = int(16 * std::sqrt((normalised >> 24) + 0.5) + 0.015);
    const int root = estimate * 256 >> shifts;
    return uint16_t(root - (int64_t(root) * root - x) / 2 / root);
}
