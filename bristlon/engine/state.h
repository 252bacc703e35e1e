#pragma once

#include "bristlon/host/brush_variant.h"
#include "bristlon/host/context.h"
#include "bristlon/host/functions.h"
#include "bristlon/host/picture.h"

class IRIP;

// What every part of the engine reaches: the application's variables and functions, and the buffers of a dab.
namespace bristlon
{

extern DauberyGlobalContext context;
extern DauberyGlobalFunctions host;
extern IRIP* engine_irip;

inline BrushVariant& variant()
{
    return *context.current_variant;
}
inline BrushStateRec& brush_state()
{
    return *context.brush_state;
}

// Whether the stroke paints on the document itself and not on a layer.
inline bool paints_document()
{
    return context.stroke_layer() == context.stroke_document();
}

// Where the pixels that the stroke paints begin in the document: those of a layer, or of its mask, which may lie
// elsewhere.
inline Point painted_origin()
{
    return paints_document() ? Point{} : Point{host.layer_origin_v(nullptr), host.layer_origin_h(nullptr)};
}

} // namespace bristlon
