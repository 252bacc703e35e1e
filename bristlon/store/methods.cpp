#include "bristlon/store/methods.h"

#include "bristlon/dabs/dab_transform.h"
#include "bristlon/engine/state.h"
#include "bristlon/host/channel.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/store/clone_rows.h"
#include "bristlon/store/colorize_table.h"
#include "bristlon/store/row_procedures.h"
#include "bristlon/store/store_entries.h"
#include "bristlon/store/tile_rows.h"
#include "bristlon/store/well.h"

using namespace bristlon;

namespace bristlon
{

StoreChain store_chain = {.tile = paint_no_tile, .row = paint_no_row};

void paint_no_row(const StoreRowRec&, const BrushStateRec&) {}
void paint_no_tile(const DabMask&, Point, const tileinfo&, PictureRecord*, BrushStateRec*) {}
void paint_no_dab(const DabMask*, Point, const Fixed*, PictureRecord*, BrushStateRec*) {}

} // namespace bristlon

namespace
{

// What lays one method's dabs. A null member leaves the slot as it was.
struct Method {
    StoreDabProc store = nullptr;
    TileStoreProc tile = nullptr;
    RowStoreProc row = nullptr;
};

// The same for a method that can also lay down a pixel well.
struct MethodChoice {
    Method plain;
    Method with_well = plain;
    bool directional_grain = false; // without a well, the paper may ask for another entry
};

constexpr int method_count = int(PaintMethod::GrainMarkerOpacity) + 1;

constexpr Method channel_method(RowStoreProc row)
{
    return {store_dab_channel, tile_rows_channel, row};
}
constexpr Method channel_grain_method(RowStoreProc row)
{
    return {store_dab_channel, tile_rows_channel_grain, row};
}
constexpr Method image_method(RowStoreProc row)
{
    return {store_dab_image, tile_rows_plain, row};
}
constexpr MethodChoice grain_method(RowStoreProc row)
{
    const Method method = {store_dab_image, tile_rows_grain, row};
    return {method, method, true};
}

// While a channel or a mask is edited.
constexpr Method channel_methods[method_count] = {
    {},
    channel_method(channel_flat_overwrite),                    // FlatOverwrite
    channel_method(channel_opacity),                           // Opacity
    channel_method(channel_subtractive),                       // Subtractive
    channel_grain_method(channel_grain_opacity),               // GrainFlatOpacity
    channel_grain_method(channel_grain_opacity),               // GrainPenOpacity
    channel_grain_method(channel_grain_pen_subtractive),       // GrainPenSubtractive
    channel_grain_method(channel_grain_threshold_overwrite),   // GrainThresholdOverwrite
    channel_grain_method(channel_grain_bandpass_opacity),      // GrainBandpassOpacity
    channel_grain_method(channel_grain_bandpass_subtractive),  // GrainBandpassSubtractive
    channel_method(channel_bandpass_subtractive),              // BandpassSubtractive
    channel_method(channel_opacity),                           // CloneOpacity
    channel_grain_method(channel_grain_bandpass_opacity),      // GrainCloneOpacity
    channel_method(channel_flat_overwrite),                    // CloneFlatOverwrite
    channel_grain_method(channel_grain_bandpass_opacity),      // GrainCloneBandpassOpacity
    channel_method(channel_erase),                             // Eraser
    channel_method(channel_opacity),                           // MaskColorize
    channel_method(channel_opacity),                           // Drop
    channel_method(channel_opacity),                           // CloneDrop
    channel_method(channel_opacity),                           // RemoveDensity
    channel_method(channel_opacity),                           // IncreaseDensity
    channel_grain_method(channel_grain_threshold_subtractive), // GrainThresholdSubtractive
    {wet_store, tile_rows_wet, paint_no_row},                  // GrainWetSubtractive
    {wet_store, tile_rows_wet, paint_no_row},                  // WetRemoveDensity
    {wet_store, tile_rows_wet, paint_no_row},                  // WetDiffuseSubtractive
    channel_method(channel_opacity),                           // GrainDrop
    channel_method(channel_opacity),                           // HardDrop
    channel_method(channel_opacity),                           // HardGrainDrop
    channel_method(channel_opacity),                           // Frisket
    channel_method(channel_flat_overwrite),                    // FlatFrisket
    channel_grain_method(channel_grain_bandpass_opacity),      // GrainBandpassOpacityMask
    channel_grain_method(channel_grain_threshold_overwrite),   // GrainThresholdOverwriteMask
    channel_grain_method(channel_grain_opacity),               // GrainPenOpacityMask
    channel_method(channel_linoleum),                          // Linoleum
    channel_method(channel_opacity),                           // GrainColorize
    {store_dab_image, tile_rows_grain, paint_no_row},          // GrainDigitalWetSubtractive
    {store_dab_image, tile_rows_grain, paint_no_row},          // DigitalWetRemoveDensity
    {store_dab_image, tile_rows_grain, paint_no_row},          // DigitalWetDiffuseSubtractive
    {},                                                        // GrainMarkerSubtractive
    {},                                                        // GrainMarkerOpacity
};

constexpr MethodChoice picture_methods[method_count] = {
    {},
    // FlatOverwrite
    {image_method(row_flat_overwrite), {store_dab_image, tile_rows_source, row_flat_overwrite_source}},
    // Opacity
    {image_method(row_opacity), {store_dab_image, tile_rows_source, row_opacity_source}},
    {image_method(row_subtractive)},      // Subtractive
    grain_method(row_grain_flat_opacity), // GrainFlatOpacity
    // GrainPenOpacity
    {{store_dab_image, tile_rows_grain, row_grain_opacity},
     {store_dab_image, tile_rows_grain_source, row_grain_opacity_source},
     true},
    grain_method(row_grain_pen_subtractive),     // GrainPenSubtractive
    grain_method(row_grain_threshold_overwrite), // GrainThresholdOverwrite
    // GrainBandpassOpacity
    {{store_dab_image, tile_rows_grain, row_grain_bandpass_opacity},
     {store_dab_image, tile_rows_grain_source, row_grain_bandpass_opacity_source},
     true},
    grain_method(row_grain_bandpass_subtractive),                                   // GrainBandpassSubtractive
    {image_method(row_bandpass_subtractive)},                                       // BandpassSubtractive
    {{store_dab_clone, tile_rows_source, row_opacity_source}},                      // CloneOpacity
    {{store_dab_clone, tile_rows_grain_source, row_grain_opacity_source}},          // GrainCloneOpacity
    {{store_dab_clone, tile_rows_source, row_flat_overwrite_source}},               // CloneFlatOverwrite
    {{store_dab_clone, tile_rows_grain_source, row_grain_bandpass_opacity_source}}, // GrainCloneBandpassOpacity
    {image_method(row_erase_to_paper)},                                        // Eraser, where the transparency stays
    {image_method(row_mask_colorize)},                                         // MaskColorize
    {{store_dab_drop, nullptr, nullptr}},                                      // Drop
    {{store_dab_clone, paint_no_tile, nullptr}},                               // CloneDrop
    {image_method(row_remove_density)},                                        // RemoveDensity
    {image_method(row_increase_density)},                                      // IncreaseDensity
    grain_method(row_grain_threshold_subtractive),                             // GrainThresholdSubtractive
    {{wet_store, tile_rows_wet, row_wet_subtractive}},                         // GrainWetSubtractive
    {{wet_store, tile_rows_wet, row_wet_remove_density}},                      // WetRemoveDensity
    {{wet_store, tile_rows_wet, row_wet_diffuse_subtractive}},                 // WetDiffuseSubtractive
    {{store_dab_drop, nullptr, nullptr}},                                      // GrainDrop
    {{store_dab_drop, nullptr, nullptr}},                                      // HardDrop
    {{store_dab_drop, nullptr, nullptr}},                                      // HardGrainDrop
    {channel_method(channel_opacity)},                                         // Frisket
    {channel_method(channel_flat_overwrite)},                                  // FlatFrisket
    {channel_grain_method(channel_grain_bandpass_opacity)},                    // GrainBandpassOpacityMask
    {channel_grain_method(channel_grain_threshold_overwrite)},                 // GrainThresholdOverwriteMask
    {channel_grain_method(channel_grain_opacity)},                             // GrainPenOpacityMask
    {channel_method(channel_linoleum)},                                        // Linoleum
    grain_method(row_grain_colorize),                                          // GrainColorize
    {{digital_wet_store, tile_rows_digital_wet, row_digital_wet_subtractive}}, // GrainDigitalWetSubtractive
    {{digital_wet_store, tile_rows_digital_wet, row_digital_wet_remove_density}},      // DigitalWetRemoveDensity
    {{digital_wet_store, tile_rows_digital_wet, row_digital_wet_diffuse_subtractive}}, // DigitalWetDiffuseSubtractive
    {{digital_wet_store, tile_rows_digital_wet, row_digital_wet_subtractive}},         // GrainMarkerSubtractive
    {{digital_wet_store, tile_rows_digital_wet, row_marker_opacity}},                  // GrainMarkerOpacity
};

// By impasto depth method; the default method has no row and paints no depth.
struct DepthMethod {
    StoreDabProc store = nullptr;
    TileStoreProc tile = nullptr;
    RowStoreProc row = nullptr;
    bool takes_well = false;
};
constexpr DepthMethod depth_methods[] = {
    {},
    {store_level_image, tile_rows_plain, level_pen, true},
    {store_level_image, tile_rows_plain, level_pen_limit, true},
    {store_level_image, tile_rows_grain, level_pen_grain},
    {store_level_with_well, tile_rows_level_well, level_original_lum},
    {store_level_with_well, tile_rows_level_well, level_weaving},
};

bool edits_channel()
{
    const channel_item* selected = context.selected_channel();
    return selected && selected->kind != ChannelKind::Composite;
}

bool is_own_method(PaintMethod method)
{
    return int(method) >= 1 && int(method) < method_count;
}

Method plugin_method;

void use(const Method& method)
{
    if (method.store)
        *context.store_dab_proc = method.store;
    if (method.tile)
        store_chain.tile = method.tile;
    if (method.row)
        store_chain.row = method.row;
}

void choose_depth(ImpastoDepthMethod type)
{
    if (size_t(type) >= std::size(depth_methods) || !depth_methods[size_t(type)].store)
        return;
    const DepthMethod& method = depth_methods[size_t(type)];
    const bool well = method.takes_well && use_pixel_well_depth();
    store_chain.level = method.store;
    store_chain.level_tile = well ? tile_rows_level_well : method.tile;
    store_chain.level_row = well ? level_toward_well : method.row;
}

// Whether an eraser leaves the transparency alone and paints with paper instead.
bool erases_to_paper()
{
    return paints_document() || *context.preserve_transparency;
}

bool is_drop(PaintMethod method)
{
    return method == PaintMethod::Drop || method == PaintMethod::GrainDrop || method == PaintMethod::HardDrop ||
           method == PaintMethod::HardGrainDrop;
}

CloneRowProc clone_row_fill(CloneType type)
{
    switch (type) {
    case CloneType::NoOffsetClone0:
    case CloneType::NormalClone1:
        return nullptr;
    case CloneType::BilinearClone4:
        return clone_row_fill_bilinear;
    case CloneType::PerspectiveClone4:
        return clone_row_fill_perspective;
    default:
        return clone_row_fill_affine;
    }
}

void choose_method(PaintMethod method)
{
    const MethodChoice& choice = picture_methods[int(method)];
    const bool well = use_pixel_well();
    if (method == PaintMethod::Eraser && !erases_to_paper())
        use(channel_method(channel_erase));
    else
        use(well ? choice.with_well : choice.plain);

    const bool has_well_form = choice.with_well.row != choice.plain.row;
    if (choice.directional_grain && !(well && has_well_form) && host.paper_grain_flag())
        *context.store_dab_proc = store_dab_filtered_grain;
    if (is_drop(method))
        store_chain.level = store_level_drop;
    if (method == PaintMethod::MaskColorize || method == PaintMethod::GrainColorize)
        build_colorize_table();
    if (method >= PaintMethod::CloneOpacity && method <= PaintMethod::GrainCloneBandpassOpacity)
        store_chain.clone_row_fill = clone_row_fill(variant().clone_type);
}

void choose_eraser_dab()
{
    use({store_dab_eraser, tile_rows_eraser, paint_no_row});
    store_chain.level = nullptr;
    store_chain.level_row = nullptr;
}

} // namespace

void bristlon::keep_plugin_method(StoreDabProc entry, TileStoreProc tile, RowStoreProc row)
{
    plugin_method = {entry, tile, row};
}

void set_pen_type()
{
    const PaintMethod method = variant().pen_type;
    store_chain.level_row = nullptr;
    store_chain.clone_row_fill = nullptr;
    variant().wet = method >= PaintMethod::GrainWetSubtractive && method <= PaintMethod::WetDiffuseSubtractive;

    if (edits_channel()) {
        if (is_own_method(method))
            use(channel_methods[int(method)]);
        return;
    }
    choose_depth(variant().z_drawing_type);
    if (is_own_method(method))
        choose_method(method);
    else if (int16_t(method) >= first_plugin_method)
        use(plugin_method);
    if (variant().dab_type == DabType::Eraser)
        choose_eraser_dab();
}

void update_transform()
{
    set_dab_transforms(variant().base_angle, variant().thinness);
}
