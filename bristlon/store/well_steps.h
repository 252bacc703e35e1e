#pragma once

#include "bristlon/dabs/dab_table.h"

#include <optional>

namespace bristlon
{

constexpr int16_t alert_dab_too_large = 24;

// What lies in the channel or mask that the stroke paints, as a grey; nothing when it paints colours.
std::optional<uint32_t> edited_channel_color(Point where);

// Around every dab that uses a well: before it, new paint comes in and the dab gets its colours or depths from the
// well; after it, the well takes up what lay under the dab.
void well_before_dab(Point where, const DabMask& dab);
void well_after_dab();
void depth_well_before_dab(Point where, const DabMask& dab);
void depth_well_after_dab(const DabMask& dab);

// The dab reaches farther than the last one, from where the brush carries no depths yet.
bool depth_well_is_outgrown(const DabMask& dab);

} // namespace bristlon
