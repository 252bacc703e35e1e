#pragma once

#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/types.h"

#include <functional>
#include <string>

class RiffRecordReader;
class RiffRecordWriter;
struct canvas;
struct cruiser;
struct layer;
struct liquid_ink_layer;
struct mask_channel;
struct picture;

// What a record of a native document holds beside pixels, as named blocks of bytes. Missing blocks leave the defaults.

// Four characters as a type.
constexpr OSType resource_type(const char (&name)[5])
{
    return OSType(uint8_t(name[0])) << 24 | OSType(uint8_t(name[1])) << 16 | OSType(uint8_t(name[2])) << 8 |
           uint8_t(name[3]);
}

// --- Of every layer, and of the document
void write_text_resource(RiffRecordWriter& writer, OSType type, int16_t id, const std::string& name,
                         const TNxStringUTF8& text);
bool read_text_resource(RiffRecordReader& reader, OSType type, int16_t id, TNxStringUTF8& text);
void write_note_resources(RiffRecordWriter& writer, const TNxStringUTF8& note);
TNxStringUTF8 read_note_resources(RiffRecordReader& reader);

// Also turns the values of channels around that need it.
void write_channel_resources(RiffRecordWriter& writer, const picture& owner);
void read_channel_resources(RiffRecordReader& reader, picture& owner);

// Annotations, selection paths and the note.
void write_picture_resources(RiffRecordWriter& writer, const picture& owner);
void read_picture_resources(RiffRecordReader& reader, picture& owner);

// --- Of layers and groups. `level` is 1 for those that stand in the document itself.
void write_layer_parameters(RiffRecordWriter& writer, const cruiser& object, int level, bool is_current);
int read_layer_parameters(RiffRecordReader& reader, cruiser& object); // the level

// How far a layer reaches where that is more than its record holds, in document coordinates; else empty.
void write_layer_extent(RiffRecordWriter& writer, const Rect& extent);
Rect read_layer_extent(RiffRecordReader& reader);

// What a layer of liquid ink is like.
void write_ink_parameters(RiffRecordWriter& writer, const liquid_ink_layer& ink);
void read_ink_parameters(RiffRecordReader& reader, liquid_ink_layer& ink);

// --- Of the document

// Two small pictures of it, which stand before the rest. Each goes through all rows.
void write_document_previews(RiffRecordWriter& writer, canvas& document,
                             const std::function<void(int rows)>& after_some);
void write_document_resources(RiffRecordWriter& writer, canvas& document);
void read_document_resources(RiffRecordReader& reader, canvas& document);
void write_relief_lights(RiffRecordWriter& writer, canvas& document); // alone; they are read with the others
