#include "tavolin/interface/icons.h"

#include "nxcore/strings/wide_string.h"
#include "platform/drawing/theme.h"
#include "tavolin/base/content/resource_folders.h"

#include <algorithm>
#include <map>
#include <string>

namespace
{

constexpr int icon_size = 24; // at scale 1; the drawings are larger, for dense displays
constexpr float disabled_opacity = 0.35f;

std::unique_ptr<NativeBitmap> load_icon(const std::string& name)
{
    TNxStringUTF8 path;
    if (!find_resource_folder(TNxStringUTF8(("Icons/" + name + ".png").c_str()), path))
        return nullptr;
    return load_bitmap(path.GetWide());
}

// Icons are kept in the size in which they were asked for.
const NativeBitmap* find_icon(const std::string& name, int size, bool white)
{
    static std::map<std::tuple<std::string, int, bool>, std::unique_ptr<NativeBitmap>> icons;
    const auto [place, is_new] = icons.try_emplace({name, size, white});
    if (!is_new)
        return place->second.get();
    if (const auto drawing = load_icon(name)) {
        place->second = scaled_bitmap(*drawing, size, size);
        if (white)
            place->second = recoloured_bitmap(*place->second, {1, 1, 1, 1, 0});
    }
    return place->second.get();
}

} // namespace

void draw_icon(Graphics& graphics, const char* name, const RECT& place, IconLook look)
{
    const int width = place.right - place.left, height = place.bottom - place.top;
    const int size = std::min({theme::scaled(icon_size), width, height});
    const NativeBitmap* const icon = size > 0 ? find_icon(name, size, look == IconLook::OnAccent) : nullptr;
    if (icon)
        graphics.DrawBitmap(*icon, float(place.left + (width - size) / 2), float(place.top + (height - size) / 2),
                            look == IconLook::Disabled ? disabled_opacity : 1);
}
