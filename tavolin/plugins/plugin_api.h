#pragma once

#include "bristlon/engine/plugin_suite.h"
#include "tavolin/plugins/written_previews.h"

#include <cstdint>

// What plug-ins and the program tell each other. A plug-in is a shared object in the folder "Plug-ins" beside the
// program, or in the painter's own, with one function:
//
//     extern "C" int plugin_main(const char* message, void* record, const SuiteTable* suites);
//
// The program calls it with a message and the record that belongs to it. It answers 0 when it did what was asked,
// `plugin_knows_not` for a message that it does not know, and anything else when it failed or the painter stopped it.
// All of it runs on the program's main thread.

struct SuiteTable {
    const void* (*find)(const char* name, int version); // functions of the program; null: it has none of that name
};
using PluginMain = int (*)(const char* message, void* record, const SuiteTable* suites);

constexpr int plugin_knows_not = 0x4D53473F; // 'MSG?'

// "AI Startup Plug-in": fill it in. Documents and brushes find a plug-in again by its identifier.
enum PluginAbility : uint32_t {
    kSuppliesMethod = 0x1, // a way for brushes to lay down paint
    kSuppliesStroke = 0x2,
    kHasOptions = 0x4,
    kWantsPacking = 0x8,
    kFilters = 0x10,
    kAcquires = 0x20,
    kExports = 0x40,
    kMakesLayers = 0x80,
    kFollowsBelow = 0x100, // its layers show what lies below them
    kChangesLayer = 0x200, // its layers take the place of the current one, which the painter can have back
};
struct PluginDescription {
    char identifier[32]; // UTF-8, like the next
    char title[64];      // in menus and lists; empty: the identifier
    uint32_t abilities;
};

// "AI Lock Plug-in" and "AI Unlock Plug-in": a brush of its own is taken up and put away. No record. Taken up, it sets
// how dabs reach the pixels, through the brush suite.

// "Plugin Brush Pack" and "Plugin Brush Unpack": what the plug-in keeps in a brush. "Plugin Brush Options" has it, too.
// "Plugin Floater Unpack": the same for a plug-in that makes layers, when a brush is taken up that works with them.
struct PluginBrushData {
    uint8_t bytes[44];
};

// "Invoke Filter Plugin": changes the selected part of what the painter edits. Pixels are 0xTTRRGGBB, TT = 0 opaque.
struct PluginFilterRecord {
    Rect area;  // to be changed
    Rect whole; // what can be read
    void* surface;
    void (*read)(void* surface, int v, int h, int count, uint32_t* pixels);
    void (*write)(void* surface, int v, int h, int count, uint32_t* pixels); // what is not selected stays as it is
    bool (*progress)(void* surface, float fraction);                         // false: the painter wants to stop
};

// "Invoke Acquire Plugin": a new document. `make` once, then its rows through the picture suite.
struct PluginAcquireRecord {
    PictureRecord* (*make)(int width, int height); // null: too large
    float resolution;                              // pixels per inch
    char name[64];
};

// "Invoke Export Plugin": writes the document as it looks, row by row.
struct PluginExportRecord {
    PictureRecord* document;
    int16_t width, height;
    float resolution;
};

// A layer whose pixels the plug-in makes. "Plugin Floater New" fills a new one, "Plugin Floater Options" changes one as
// the painter wishes, "Plugin Floater Update" follows what lies below it and "Plugin Floater Resize" another size. What
// `set_data` keeps comes back with the document, and with "Plugin Floater Undo" and "Plugin Floater Redo".
struct PluginLayerRecord {
    PictureRecord* layer;
    PictureRecord* document;
    Rect area; // of the layer's pixels
    const void* data;
    uint32_t size;
    void* owner;
    void (*set_data)(void* owner, const void* data, uint32_t size);
    Rect added;            // "Plugin Floater Resize": rows and columns at each side; below 0 they were cut off
    PictureRecord* source; // the layer that it was made from, with the same area; null: none
};

// --- Suites, all of version 1
//
// "AI Brush Suite" is AIBrushSuite.

// "AI Picture Suite". Planes: 0 pixels, 1 second, 3 wet paint, 4 depth. Answers are 0 or an error code.
struct AIPictureSuite {
    int (*mark_document_modified)();
    int (*prepare_rect_for_undo)(const Rect* area, PictureRecord* target, int16_t plane);
    int (*size)(PictureRecord* source, int16_t* height, int16_t* width);
    int (*get_pixel)(PictureRecord* source, int plane, uint32_t* pixel, int16_t h, int16_t v);
    int (*sample_pixel)(PictureRecord* source, int plane, uint32_t* pixel, Fixed h, Fixed v);
    int (*get_row)(PictureRecord* source, int plane, int16_t h, int16_t v, int16_t count, uint32_t* row);
    int (*put_row)(PictureRecord* target, int plane, int16_t h, int16_t v, int16_t count, const uint32_t* row);
};

// "AI Composite Suite": a document as it looks below a layer; without one, all of it. Places count from the document's
// corner, where a layer's own pixels begin at its `origin_h`, `origin_v`.
struct AICompositeSuite {
    int (*row)(PictureRecord* document, PictureRecord* layer, int v, int h, int count, uint32_t* pixels);
    int (*column)(PictureRecord* document, PictureRecord* layer, int v, int h, int count, uint32_t* pixels);
};

// "AI Paper Suite": the grain at the document's own pixels.
struct AIPaperSuite {
    void (*grain)(int16_t v, int16_t h, int16_t count, uint8_t* grain);
};

// "AI Art Suite": shapes on top of the current document.
struct AIArtSuite {
    int (*add_rectangle)(const Rect* area);
    int (*add_oval)(const Rect* area);
};

// "AI Layer Suite": another size for a layer that the plug-in makes, even if the painter may not change it. Each side
// gets so many rows or columns; below 0 they are cut off. In messages the record's area follows, and Undo has no step
// of it.
struct AILayerSuite {
    int (*resize)(PictureRecord* layer, int top, int left, int bottom, int right);
};

// "AI Preview Suite": what a document will look like as a file, in a user item of the plug-in's own dialog. The plug-in
// deletes the control. Null: it is no document.
struct AIPreviewSuite {
    IJPEGPreviewCtrl* (*new_jpeg)(DialogPtr dialog, int16_t item, PictureRecord* document);
    IGIFPreviewCtrl* (*new_gif)(DialogPtr dialog, int16_t item, PictureRecord* document);
    int (*show_gif)(PictureRecord* document, const GifExportOptions* options); // in a dialog of the program
};

// "AI Scrap Suite": the clipboard that all programs share becomes the program's own.
struct AIScrapSuite {
    int (*import_clipboard)();
};

// "AI Dialog Suite": a text that the painter has to see.
struct AIDialogSuite {
    void (*tell)(const char* text);
};
