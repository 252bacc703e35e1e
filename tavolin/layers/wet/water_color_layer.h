#pragma once

#include "tavolin/document/layer.h"
#include "tavolin/layers/wet/row_blocks.h"
#include "tavolin/layers/wet/water_color_flow.h"

#include <cstdint>
#include <optional>
#include <vector>

struct canvas;

// A layer on which water carries pigment over the paper. Brushes put both into it; step by step the water evaporates,
// leaves its pigment on the paper or takes some of it up again, and flows into its neighbours. The layer's pixels are
// rendered from the densities of the pigment, packed as PackedDensity.
//
// Rectangles are in pixels of the layer.
struct water_color_layer : layer {
    water_color_layer();

    void SetPlainImageMode(bool plain) override;
    void DatabasesGrew(int dh, int dv) override;
    void CopyMedium(const layer& source, int dh, int dv) override;

    const picture_database& Water() const { return wet_plane; }           // a float, 0 when dry
    const picture_database& Deposit() const { return depth_plane; }       // pigment on the paper
    const picture_database& Pigment() const { return digital_wet_plane; } // in the water

    // Where there may be water.
    struct Wetness {
        bool is_dry = true;
        Rect area = {};
        size_t chances = 0; // that it has taken: the same paint always flows the same way

        friend bool operator==(const Wetness&, const Wetness&) = default;
    } wet;
    void AddWetArea(const Rect& area);
    void FindWetArea(); // from the water itself

    // What is wet goes on in the way of the brush that painted it, whichever is chosen next.
    void TakeWayOf(const BrushVariant& brush);
    WaterFlow flow;
    bool delay_step = false; // the paint flows when the brush has rested
    uint32_t last_paint_ticks = 0;
    std::optional<uint32_t>
        lacked_room_at; // the same when there was no room for a step: it rests until it is painted on

    // Renders pixels anew; null: all that the layer covers. With `touch`, undo keeps those of the wet area.
    void RenderDensity(const Rect* area, bool touch);

    // One step of the flow. False, and an empty rectangle, when the layer is dry.
    bool DiffuseStep(Rect& changed);
    void RenderStep(bool touch); // what the last one has changed

    // The same in parts, of about so many pixels each. Until the last one the layer is no picture of anything.
    void FindWater(RowBlocks& found, const RowBand& band) const; // in the area that is wet
    PartedWork StepInParts(const RowBlocks& water, int64_t pixels_at_once);
    const RowBlocks& ChangedInStep() const { return m_changed_in_step; }
    void RenderRows(const RowBlocks& rendered, const RowBand& band);

    // Undo and redo keep what these databases hold below an area.
    void KeepFlowForUndo(const Rect& area);
    void KeepFlowForUndo(const RowBlocks& area);
    void KeepPixelsForUndo(const Rect& area);
    void KeepPixelsForUndo(const RowBlocks& area);

    Rect Whole() const { return {0, 0, height, width}; }
    std::vector<uint8_t> GrainRow(int v, int left, int count) const;
    void ReadGrain(int v, int left, int count, uint8_t* grain) const; // 255 without a paper

private:
    class Drying;

    void RenderRun(int v, int left, int right);

    RowBlocks m_changed_in_step;
};

// An empty one over a rectangle of a document, or all of it, that stands in no list yet; null when memory runs out,
// which the user has been told.
layer* new_water_color_layer(canvas* document, const Rect* area);

// The databases of a new layer; false: no memory.
bool make_water_color_databases(water_color_layer& made);

// The layer as one of watercolour; null when it is none.
water_color_layer* as_water_color(cruiser* object);
