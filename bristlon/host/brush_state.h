#pragma once

#include "platform/toolbox/types.h"

// How the selection, the top bytes of the document's pixels, limits paint.
enum class SelectionKind : int32_t { None = 1, ByMask = 2, ByInverseMask = 3 };

// A strength from 0 to 1.0 together with the multiples that the pixel formulas take:
// `x257` turns a byte into 16 bits, the others weigh one, two or three bytes at once.
struct ScaledAmount {
    int16_t x16447 = 0;
    int16_t x516 = 0;
    int16_t x258 = 0;
    int16_t x257 = 0;
    uint16_t clamped = 0; // at most 0xFFFF
    Fixed value = 0;
};

// What a dab lays down and how: the record that every store procedure reads. The application owns it and
// sets the colours, the pick-up and transparency flags and the two tables; the engine keeps the rest.
struct BrushStateRec {
    uint32_t current_color = 0;    // 0x00RRGGBB
    uint32_t background_color = 0; // second colour of the two-colour methods
    uint32_t paper_color = 0;      // of the stroke's document
    ScaledAmount grain;
    ScaledAmount opacity;

    Fixed depth_amount = 0;
    Fixed smoothing = 0;
    int16_t depth_amount_8 = 0; // shifted right by 8
    int16_t smoothing_8 = 0;
    int32_t z_drawing_type = 0;
    int32_t z_drawing_mask = 0;

    const int16_t* absorption_table = nullptr; // by channel value
    const uint8_t* density_table = nullptr;    // by a sum of absorptions
    uint32_t* colorize_table = nullptr;        // 256 colours, or null

    SelectionKind selection_kind = SelectionKind::None;
    uint8_t diffuse_flag = 0;        // bit that wet paint gets: 2 when it shall not diffuse
    bool pick_up_on_layer = false;   // the layer takes up the colours below it
    bool clone_sample = false;       // dabs take their colour from the clone source
    bool random_clone_place = false; // cloned dabs come from anywhere in the source
    bool transparency_mode = false;  // the stroke changes a layer's transparency
    bool sample_composite = false;   // the selection mask lies in the document, not in the pixels painted on
    Fixed dab_position[2] = {};      // x, y
    int16_t dest_stride = 4;         // bytes from one painted value to the next
    int16_t dest_offset = 0;         // and where in the pixel it lies
};
