#pragma once

#include "platform/toolbox/types.h"

struct PictureRecord;
class picture_database;

// The digital wet layer of a picture: paint that lies beside the pixels until it dries into them.
//
// Its cells are words 0xTTRRGGBB of the picture's wet database, 0 where the picture is dry. The marker methods
// keep theirs in a database of their own. The databases belong to the picture; this record only manages them.
struct DigitalWet {
    // Attaches to the databases that the current method needs, or makes them. `undo_kind` names the undo steps
    // of later diffusions; `wet_too` makes the wet database even for a marker.
    DigitalWet(PictureRecord* owner, int16_t undo_kind, bool wet_too);

    void CreateWetDB(PictureRecord* owner, bool wet_too);

    // Brings the rectangle in line with what the wet database holds. It includes the last wet row and column.
    void SetWetRect(PictureRecord* owner);
    Rect& GetWetRect() { return wet_rect; }
    bool AllDry() const { return all_dry; }
    void Translate(int h, int v);

    // Combine wet cells into pixels of a document or of a layer; the amount of wet fringe is 16.16.
    static void ApplyWetPaint(uint32_t* pixels, const uint32_t* wet, int32_t count, int32_t amount);
    static void ApplyWetPaintLayer(uint32_t* pixels, const uint32_t* wet, int32_t count, int32_t amount);

    void DryAll(PictureRecord* owner, int32_t amount);
    void DryMarker(PictureRecord* owner);

    // After a stroke, or for the whole picture: lets the paint creep along the paper when the variant asks for it.
    void ApplyEffects(PictureRecord* owner, PictureRecord* document, const Rect& rect, bool diffuse, bool stroke_area);
    void PostDiffuse(PictureRecord* owner, PictureRecord* document); // also what has crept before

    // Makes dry cells white and opaque, so that a layer can show them.
    static void ActivateTransparency(PictureRecord* owner, picture_database& database);

    bool effects_pending = false;
    bool all_dry = true;
    int16_t undo_kind = 0;
    Rect wet_rect{}; // all 0 when the layer is dry
};
