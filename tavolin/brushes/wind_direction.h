#pragma once

#include <string>

struct ScriptSession;

// The way that wet paint flows on watercolour layers: a value of the current brush, in radians from 0 to a full turn.
// It has no slider; the painter turns an arrow.

void set_wind_direction(float direction); // while the arrow turns
void commit_wind_direction();             // when it is let go: writes it into scripts
std::string wind_direction_text();        // whole degrees

void record_wind_direction(float direction, ScriptSession* session = nullptr); // null: wherever something is recorded
