#pragma once

#include "bristlon/host/picture_database.h"
#include "riplib/tile.h"

#include <cstdint>
#include <functional>

struct canvas;
struct picture;
struct PictureRecord;

// Making the databases of pictures, and reading what they held before.

// Replaces what the handle held. False, and an empty handle, when memory runs out.
bool new_database_ref(picture_database& handle, PictureRecord* owner, int width, int height, uint32_t constant,
                      tile_data_type type = tile_data_colour, uint8_t flag = 1, double minimum = 0, double maximum = 0);

// With the constant value, data type and range of a model, which holds a database.
bool new_database_ref_like(picture_database& handle, PictureRecord* owner, int width, int height,
                           const picture_database& model);

// All that a document keeps pixels in: its own, and those of layers, masks and channels.
void for_each_database(canvas& document, const std::function<void(IPictureDatabase& database)>& visit);

// Between two pictures; each stays the owner of its handle.
void exchange_databases(picture_database& a, picture_database& b);

// After databases were exchanged between pictures.
void rebind_database_tiles(const picture_database& handle);

// A run of a picture as it was before the current undo step.
void read_pre_change_run(canvas* document, const picture* source, int row, int column, int count, uint32_t* out);

// Makes what the last tiles hold beyond the picture's edge transparent.
void fill_picture_margins(picture* target);
