#include "tavolin/shapes/click_reach.h"

#include "platform/drawing/theme.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/document/canvas.h"
#include "tavolin/scripts/body_commands.h"
#include "tavolin/scripts/script_playback.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace
{

struct ClickView {
    Fixed pixel = 0x10000; // of the window, in the document
    Fixed scale = 0x10000; // of the interface
};
std::optional<ClickView> told;

constexpr BytesScriptCommand record = {"click_reach", 245, 8};

bool reach_command(const ScriptCall& call)
{
    return run_bytes_script_command(call, record, reach_command, [](std::span<const uint8_t> bytes) {
        constexpr Fixed nearest = 0x100, farthest = 0x1000000;
        BigEndianReader in(bytes);
        const Fixed pixel = in.Get<int32_t>(), scale = in.Get<int32_t>();
        if (!in.ended_early())
            told = {std::clamp(pixel, nearest, farthest), std::clamp(scale, 0x10000, 0x30000)};
    });
}

const ScriptCommands commands = {reach_command};
const PlaybackWatcher watcher([](PlaybackMode) { told.reset(); }, [](bool) { told.reset(); });

ClickView view_of_clicks(const canvas& document)
{
    return told && is_script_playing()
               ? *told
               : ClickView{document.InverseZoom(), Fixed(std::lround(theme::scale() * 0x10000))};
}

} // namespace

Fixed click_reach(const canvas& document, int screen_pixels)
{
    const ClickView view = view_of_clicks(document);
    return Fixed(
        std::min<int64_t>(int64_t(view.pixel) * std::lround(screen_pixels * (view.scale / 65536.0)), INT32_MAX));
}

void tell_click_reach(const canvas& document)
{
    const ClickView view = view_of_clicks(document);
    BigEndianWriter out;
    out.Add(view.pixel);
    out.Add(view.scale);
    tell_script_bytes(record, out.bytes());
}
