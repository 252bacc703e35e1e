#pragma once

#include "bristlon/host/picture_database.h"
#include "platform/toolbox/types.h"

#include <cstdint>

class DigitalWet;

// Successively halved copies of a pattern or nozzle, for reading it at a reduced scale.
class IMip
{
public:
    virtual ~IMip() = default;

    // `x` and `y` are 16.16 positions inside the cell at full size, pixel i at i << 16; `level` is 16.16.
    virtual uint32_t Sample(Fixed x, Fixed y, Fixed level, int32_t cell) const = 0;
    virtual bool HasLevels() const = 0;
};

enum class CruiserType : uint16_t {
    Image = 0, // an image layer or the document
    Group = 1,
    Shape = 2,
    PlugIn = 3,
    WaterColor = 4,
    LiquidInk = 5,
    Text = 6,
};

// What a document, layer, shape or group is, and where it stands in document coordinates.
struct PicturePlace {
    CruiserType type = CruiserType::Image;
    bool is_canvas = false; // the document itself
    int16_t origin_h = 0;   // of pixel (0, 0) of the picture's databases
    int16_t origin_v = 0;
    Rect bounds = {};
};

// How a picture continues beyond its edges when it serves as a pattern.
enum class WrapKind : int16_t { Plain = 1, ShiftedRows = 2, ShiftedColumns = 3 };

// What the brush engine reads of a picture: a document or one of its layers. The application's own classes
// derive from it.
//
// Pixels are 0xTTRRGGBB. On a layer TT is the transparency: 0 opaque, 0xFF clear. On the document it is the
// selection: 0 selected, 0xFF protected.
struct PictureRecord : virtual PicturePlace {
    int16_t height = 0; // of the databases, in pixels
    int16_t width = 0;

    picture_database pixels;
    picture_database wet_plane;          // watercolour densities, or the colour of liquid ink
    picture_database depth_plane;        // impasto depth, or the amount of liquid ink
    picture_database digital_wet_plane;  // paint that is still wet
    picture_database digital_wet_plane2; // of markers, in whole tiles

    // On a document: paint keeps within the selection where both are set, and outside of it where only the first is. On
    // a layer, `path_mode` lets compositing weigh the layer by the selection of the pixels below it.
    bool path_mode = false;
    bool path_mode_alt = false;

    bool wrap_on = false;
    WrapKind wrap_kind = WrapKind::Plain;
    int16_t wrap_shift = 0; // in pixels, from one row or column of tiles to the next

    IMip* attachment = nullptr;        // of patterns and nozzles; owned
    DigitalWet* digital_wet = nullptr; // owned

    // Of documents only
    uint32_t paper_color = 0;    // 0x00RRGGBB
    bool undo_suspended = false; // changes are not kept for undo

    Rect Whole() const { return {0, 0, height, width}; } // all pixels of the databases

    virtual ~PictureRecord() = default;
};
