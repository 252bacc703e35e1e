#pragma once

struct ScriptSession;

// Tells scripts which brush is current and what the painter changed on it, so that they paint with the same one.
// Without a session it goes wherever something is recorded.
void record_current_variant(ScriptSession* session = nullptr);
