#pragma once

#include "bristlon/host/stroke.h"
#include "bristlon/shared/random.h"
#include "nxcore/geometry/rect.h"

#include <array>
#include <cstdint>
#include <memory>

struct DynamicBrushShared;
struct channel_item;
struct PictureRecord;

// The generator of the dynamic brushes: numbers from 0 to just below 1.
struct BrushRandom {
    int32_t state = 0; // a replayed stroke starts from the one that was recorded

    float Next()
    {
        constexpr int32_t usual = 0x1234567;
        if (state <= 0)
            state = usual;
        return float(random_state_next(state) >> 7) * 0x1p-24f;
    }
};

// A pen point in the units of the dynamic brushes: pixels, fractions and radians.
struct PointGeometry {
    float x = 0, y = 0;
    float pressure = 0;
    float pressure_cubed = 0;
    float bearing = 0; // in the document, whichever way its view is turned
    float tilt = 0;
    float wheel = 0;
    float rotation = 0;
};
PointGeometry point_geometry(const BrushTrackingState& state);
float pen_way(const BrushTrackingState& from, const BrushTrackingState& to); // pixels

// A brush that paints by itself instead of laying prebuilt dabs. There is one for every dynamic dab type, made once;
// what it keeps from stroke to stroke belongs to that dab type.
//
// A stroke is BeginStroke, StrokeTo with `first` set, any number of further StrokeTo, EndStroke.
struct CBrush {
    CBrush(int type, DynamicBrushShared& shared) : type(type), shared(shared) {}
    CBrush(const CBrush&) = delete;
    CBrush& operator=(const CBrush&) = delete;
    virtual ~CBrush() = default;

    // After the variant or the colour changed: reads again what the brush derives from them.
    virtual void Reload() = 0;

    virtual void BeginStroke(PictureRecord* layer, PictureRecord* document, channel_item* channel);
    virtual void StrokeTo(const BrushTrackingState* previous, const BrushTrackingState* current, bool first,
                          bool sample_only, bool option_key) = 0;
    virtual void Touch(const BrushTrackingState&) {} // before the end of a stroke that went nowhere
    virtual void EndStroke(TNxRect& dirty) = 0;      // leaves what is still to be reported

    virtual uint32_t GetColor() const;
    virtual void ResetColors() {}
    virtual void Rebuild() {}        // the geometry alone
    virtual void SetSeed(int32_t) {} // where the noise of brushes begins that have their own

    // The steps of a standard StrokeTo.
    virtual void PreparePoints(const BrushTrackingState*, const BrushTrackingState*, bool) {}
    virtual void FirstDab(const BrushTrackingState*, const BrushTrackingState*) {}
    virtual void StrokeSegment(const BrushTrackingState*, const BrushTrackingState*, bool, TNxRect&) {}

    // Reports changed pixels; an invalid rectangle reports nothing. `final` shows them at once.
    static void Update(const TNxRect& dirty, bool final);

    const int type; // place in the table
    DynamicBrushShared& shared;
    PictureRecord* target = nullptr;    // what the stroke paints on
    PictureRecord* source = nullptr;    // its document; the same as `target` when that is painted on itself
    channel_item* node = nullptr;       // the channel that was selected when the stroke began; may be null
    PictureRecord* ink_layer = nullptr; // the target of the liquid ink types, when it is such a layer
};

// The brushes by type; null where one could not be made.
struct DynamicBrushTable {
    static constexpr int size = 22;
    std::array<std::unique_ptr<CBrush>, size> brushes;

    CBrush* ForDabType(int dab_type) const; // null for classic dabs and beyond the last type
};

// What the application and the brushes share.
struct DynamicBrushShared {
    uint32_t color = 0; // the main colour, 0x00RRGGBB
    BrushRandom random;
    CBrush* current = nullptr; // chosen by the application
};
