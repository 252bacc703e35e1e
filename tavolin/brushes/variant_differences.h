#pragma once

struct BrushVariant;
struct ScriptSession;

// Scripts name a brush and then tell what the painter changed on it, as if its controls were moved: what turns
// `reference` into `variant`. Without a session it goes wherever something is recorded.
void record_variant_differences(const BrushVariant& variant, const BrushVariant& reference,
                                ScriptSession* session = nullptr);

// The same values in `variant` itself. Scripts have them in 16.16, and paint the same only if the painter does.
void round_variant_differences(BrushVariant& variant, const BrushVariant& reference);
