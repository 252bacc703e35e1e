#pragma once

struct BrushVariant;
struct ScriptSession;

// Scripts name a brush and then tell what the painter changed on it, as if its controls were moved: what turns
// `reference` into `variant`. Without a session it goes wherever something is recorded.
void record_variant_differences(const BrushVariant& variant, const BrushVariant& reference,
                                ScriptSession* session = nullptr);
