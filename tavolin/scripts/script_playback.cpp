#include "tavolin/scripts/script_playback.h"

#include "platform/toolbox/fixed.h"
#include "tavolin/scripts/script_session.h"

ScriptPlaybackNode::ScriptPlaybackNode() = default;
ScriptPlaybackNode::~ScriptPlaybackNode() = default;

void rect_mapping_map_brush_point(const RectMapping& mapping, BrushSavePnt& point)
{
    if (!mapping.active)
        return;
    point.x = FixMul(point.x - mapping.source_h, mapping.scale_h) + mapping.destination_h;
    point.y = FixMul(point.y - mapping.source_v, mapping.scale_v) + mapping.destination_v;
}
