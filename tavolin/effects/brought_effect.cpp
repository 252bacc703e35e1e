#include "tavolin/effects/brought_effect.h"

#include "riplib/picture_database.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/rects.h"
#include "tavolin/scripts/carried_files.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/upcalls/carried_objects.h"
#include "tavolin/upcalls/command_scope.h"

#include <algorithm>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace
{

constexpr BroughtCommand record = {"brought_effect", 243, nullptr};

void record_effect(const std::function<std::string()>& pack)
{
    std::optional<std::string> packed; // only where it is needed
    record_with([&](ScriptSession& session) {
        std::string name;
        if (brings_what_it_uses(session)) {
            if (!packed)
                packed = pack();
            name = name_of_bytes(brought_as::layer, *packed);
            if (packed->empty() || !carry_bytes(session, name, *packed))
                name.clear();
        }
        put_brought(session, record, name, false);
    });
}

// The places of the layer count from the corner of the document.
bool write_pixels(EffectSurface& surface, const layer& brought)
{
    const Rect there =
        moved_rect(brought.Whole(), brought.origin_h - surface.Origin().h, brought.origin_v - surface.Origin().v);
    const Rect area = common_rect(there, surface.Area());
    std::vector<uint32_t> row(size_t(std::max(rect_width(area), 0)));
    for (int v = area.top; v < area.bottom && !row.empty(); ++v) {
        brought.pixels->pb_get(v - there.top, area.left - there.left, int(row.size()), row.data());
        surface.Write(v, area.left, row);
    }
    return true;
}

bool play_effect(const std::string& name, bool)
{
    if (!current_document() || leave_out_for_missing_picture())
        return true;
    const AgreedCommand agreed;
    if (!agreed)
        return false;
    const std::shared_ptr<const std::string> packed = brought_file(name);
    const UnpackedObject found = packed ? unpack_object(*packed) : UnpackedObject();
    const auto* const pixels = dynamic_cast<const layer*>(found.object.get());
    if (run_effect(plugin_effect_name,
                   [&](EffectSurface& surface) { return !pixels || write_pixels(surface, *pixels); }))
        record_effect([&] { return packed ? *packed : std::string(); });
    return true;
}

bool effect_command(const ScriptCall& call)
{
    return run_brought_command(call, record, effect_command, play_effect);
}

const ScriptCommands commands = {effect_command};

} // namespace

BroughtEffect::BroughtEffect(const EffectSurface& surface)
    : m_area(surface.Area()),
      m_pixels(new_layer_for_rect(nullptr, moved_rect(m_area, surface.Origin().h, surface.Origin().v), 0))
{
    std::vector<uint32_t> row(size_t(rect_width(m_area)));
    for (int v = m_area.top; v < m_area.bottom; ++v) {
        surface.Read(v, m_area.left, row);
        Write(v, m_area.left, row);
    }
}

void BroughtEffect::Write(int v, int h, std::span<const uint32_t> pixels)
{
    if (m_pixels)
        m_pixels->pixels->pb_put(v - m_area.top, h - m_area.left, int(pixels.size()), pixels.data());
}

void BroughtEffect::Record() const
{
    record_effect([this] { return m_pixels ? pack_object(*m_pixels) : std::string(); });
}
