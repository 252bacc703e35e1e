#pragma once

struct canvas;
struct picture_record;

// The relief of thick paint. Both make what is missing; false: no memory.
bool ensure_impasto_depth_database(picture_record* target);
bool ensure_impasto_map(canvas* document);
