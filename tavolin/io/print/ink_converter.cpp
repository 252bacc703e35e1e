#include "tavolin/io/print/ink_converter.h"

#include "tavolin/colour/profile_catalogue.h"

#include <algorithm>

namespace
{

uint32_t mix_inks(uint32_t inks)
{
    const uint32_t black = inks & 0xFF;
    const auto light = [&](int shift) { return 255 - std::min(255u, (inks >> shift & 0xFF) + black); };
    return light(24) << 16 | light(16) << 8 | light(8);
}

} // namespace

ink_converter::ink_converter(std::span<const uint8_t> profile)
{
    CMProfile inks;
    const bool has_own = inks.OpenFromMemory(profile) && inks.IsCMYK();
    if (has_own || inks.OpenFromFile(get_default_cmyk_profile_path()))
        transform_.Build(inks, get_working_rgb_profile(), get_cms_intent());
}

void ink_converter::Convert(std::span<uint32_t> inks) const
{
    if (!transform_ || !transform_.TranslateInks(inks))
        std::ranges::transform(inks, inks.begin(), mix_inks);
    std::ranges::for_each(inks, [](uint32_t& pixel) { pixel &= 0xFFFFFF; });
}
