#pragma once

#include "tavolin/document/picture.h"

struct image_pyramid;

// An affine map from a source picture to the document, 16.16, with the inverse of its matrix.
struct layer_transform {
    Fixed source_x, source_y; // the origin in the source
    Fixed forwards_xx, forwards_xy, forwards_yx, forwards_yy;
    Fixed backwards_xx, backwards_xy, backwards_yx, backwards_yy;
    Fixed dest_x, dest_y; // where the origin lands in the document

    friend bool operator==(const layer_transform&, const layer_transform&) = default;
};

// What a reference layer shows instead of painted pixels.
enum class ReferenceKind : uint8_t { None = 0, Picture = 1, Pyramid = 2 };

// An image layer, and the base of the layers with media or code of their own.
struct layer : picture {
    // Turns wet media off while the layer is treated as plain pixels, and on again. Callers bracket with both.
    virtual void SetPlainImageMode(bool /*plain*/) {}

    // What a medium keeps beside the databases. They got so many more pixels at their left and top; or the layer is a
    // copy, whose databases begin that far from those of its source.
    virtual void DatabasesGrew(int /*dh*/, int /*dv*/) {}
    virtual void CopyMedium(const layer& /*source*/, int /*dh*/, int /*dv*/) {}

    bool auto_method = false;        // made for painting: a brush may still choose the composite method
    bool mask_fit_suspended = false; // compositing leaves the layer mask's area alone
    bool masking_inverted = false;   // item masking
    bool masking_on = false;
    bool transparency_shown = false; // the eye of the layer's transparency in the Channels list
    bool unlisted = false;           // shows an unfinished change: it has no row in the Layers list

    uint32_t effects = 0; // how many changed all of it: frames of movies get it whole then

    int16_t composite_method = 0; // a CombineMethod
    int16_t depth_method = 0;     // 0 to 3
    uint16_t opacity = 0;         // 0xFFFF opaque

    float resolution = 0; // pixels per inch
    int16_t resolution_unit = 0;
    int16_t width_unit = 0;
    int16_t height_unit = 0;
    int16_t resolution_display_unit = 0;

    ReferenceKind reference_kind = ReferenceKind::None;
    picture* reference_source = nullptr;        // one use is held
    image_pyramid* reference_pyramid = nullptr; // one use is held
    layer_transform transform = {};
    int16_t reference_flags = 0;
    uint16_t interpolation = 1; // 0 nearest pixel, 1 interpolated
    bool retain_mask = false;

protected:
    ~layer() override;
};

// Whether the layer's pixels are rendered from a placed or transformed source.
inline bool is_reference_layer(const layer& object)
{
    return object.type == CruiserType::Image && object.extendable && object.reference_kind != ReferenceKind::None;
}

// An image layer, or one whose paint flows.
inline bool is_painted_layer(const cruiser& object)
{
    return object.type == CruiserType::Image || object.type == CruiserType::WaterColor ||
           object.type == CruiserType::LiquidInk;
}

// An image layer with pixels of its own.
inline bool is_plain_image(const cruiser& object)
{
    return object.type == CruiserType::Image && !is_reference_layer(static_cast<const layer&>(object));
}

// Null for what has no pixels of its own; the second leaves out plug-in layers, whose pixels are computed.
layer* as_blended_layer(cruiser* object);
layer* as_painted_layer(cruiser* object);

// Null for what has no relief of its own to bring.
layer* as_relief_layer(cruiser* object);

// The picture that a reference layer shows, as large as it is; null: none.
picture* source_of_reference(const layer& object);
