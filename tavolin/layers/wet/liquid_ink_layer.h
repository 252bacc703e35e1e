#pragma once

#include "tavolin/document/layer.h"

#include <cstdint>

class CEmap;
struct canvas;

// Beside its look, a liquid ink layer has these from its making on, and keeps them in files; nothing reads them.
struct LiquidInkReserve {
    float fractions[2] = {0.3f, 0.7f};
    uint32_t words[4] = {};
    int16_t twelve_bits[2] = {1229, 2867}; // the fractions
    int16_t value = 0;
    uint8_t bytes[2] = {};
    uint32_t long_value = 0;
    int16_t values[3] = {};
    uint8_t more_bytes[2] = {};
    bool flag = false;
};

// A layer that holds ink as a landscape: how high it stands at every pixel, and its colour. What rises above the
// threshold is seen, with a smooth edge, and lit as relief.
struct liquid_ink_layer : layer {
    liquid_ink_layer();

    void SetPlainImageMode(bool plain) override;
    void CopyMedium(const layer& source, int dh, int dv) override;

    const picture_database& Ink() const { return depth_plane; }     // a float, -0.5 without any
    const picture_database& InkColour() const { return wet_plane; } // 0x00RRGGBB below the top byte

    struct Surface {
        float threshold = 0; // -0.5 to 2
        float relief = 0;    // 0 to 10

        friend bool operator==(const Surface&, const Surface&) = default;
    } surface;
    LiquidInkReserve reserve;

    // Renders pixels anew, in pixels of the layer; null: all that it covers. The newest undo step keeps them if it
    // belongs to the layer.
    void RenderRect(const Rect* area);

private:
    void ReadHeights(int v, int left, int count, float* heights) const;
    void ReadColours(int v, int left, int count, uint32_t* colours) const;
    uint32_t ShadeColor(CEmap& lights, float here, float right, float below, uint32_t colour) const;
};

// A new layer becomes the current one; null or false when it cannot be made, which the user has been told.
layer* new_liquid_ink_layer_in(canvas& document, bool above_current);
bool new_liquid_ink_layer(bool above_current); // the command

// An empty one over a rectangle of a document, or all of it, that stands in no list yet; null when memory runs out.
layer* new_liquid_ink_layer_for_rect(canvas* document, const Rect* area);

// Under an undo step that also brings the look back.
void set_ink_surface(canvas& document, liquid_ink_layer& ink, const liquid_ink_layer::Surface& surface);

// After the lights on the relief changed.
void render_liquid_ink_layers(cruiser_group& holder);
void render_document_liquid_ink_layers();

// --- Work rows for brushes of liquid ink; each thread has its own.
float* liquid_ink_thread_buffer_1();
uint32_t* liquid_ink_thread_buffer_2();
uint32_t* liquid_ink_thread_buffer_3();
uint32_t* liquid_ink_thread_buffer_4();
int liquid_ink_buffer_width();  // entries of the first three: more than any layer is wide
int liquid_ink_buffer_stride(); // entries of the fourth
