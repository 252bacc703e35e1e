#pragma once

class CEmap;
struct canvas;
struct picture_record;

// The lights on a document's relief, made when first asked for.
CEmap& impasto_map_of(canvas& document);

// The relief of thick paint. Both make what is missing; false: no memory.
bool ensure_impasto_depth_database(picture_record* target);
bool ensure_impasto_map(canvas* document);
