#pragma once

// What a script needs to know to paint as the painter does now: the brush and what was changed on it, the paper, the
// tool and the materials. Goes to wherever something is recorded; whoever adds a material adds its row.
void record_opening_state();
