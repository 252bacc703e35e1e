#pragma once

#include "bristlon/host/context.h"
#include "bristlon/host/functions.h"

class IRIP;

// The front door of the brush engine. `BEInit` comes first, then `Bristlon_brush_init`; from then on the
// application changes the variant and the brush state, rebuilds the dabs when their shape changes
// (`bristlon/dabs/build.h`) and paints (`bristlon/engine/pen_stroke.h`). All of it runs on one thread.

void BEInit(const DauberyGlobalContext& context, const DauberyGlobalFunctions& functions);

// False when memory is short or the program's resources hold no bristle points.
bool Bristlon_brush_init(IRIP& rip);
void Bristlon_brush_terminate();

// After a change of the dab table or of the well rectangle: gives the work memory of dabs its new size.
void allocate_brush_buffers();

// Before a stroke: makes what the current variant still needs. False when memory is short; then do not paint.
bool test_brush_buffers_allocated();

// Strengths from 0 to 0x10000. The grain runs between the variant's two limits.
void set_brush_state_grain(int32_t grain);
void set_brush_state_opacity(int32_t opacity);

// 0x00RRGGBB
void set_brush_state_cur_color(uint32_t color);
void set_brush_state_bkg_color(uint32_t color);

// After the main colour changed: brings along whatever the engine derives from it.
void brush_color_change();

// Where the dynamic brushes draw their random numbers from. Restarted brushes also forget what they kept from earlier
// strokes, so that the same strokes paint the same again.
int32_t brush_random_state();
void restart_brushes(int32_t random_state);

// After another variant became current: makes the brush current that draws its dabs, if it is not a classic one.
void select_dynamic_brush();
