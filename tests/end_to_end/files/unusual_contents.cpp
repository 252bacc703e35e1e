#include "tests/end_to_end/files/unusual_contents.h"

#include "bristlon/store/methods.h"
#include "platform/renderer/impasto.h"
#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/cloning/auto_painting_settings.h"
#include "tavolin/cloning/source_image.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/colour/document_colours.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/nozzle_cells.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/plugin_layer.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/shape.h"
#include "tavolin/effects/mosaic/mosaic_step.h"
#include "tavolin/effects/mosaic/tile_laying.h"
#include "tavolin/layers/annotations.h"
#include "tavolin/layers/dynamic_layers.h"
#include "tavolin/layers/layer_attributes.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_moves.h"
#include "tavolin/layers/layer_order.h"
#include "tavolin/layers/wet/impasto.h"
#include "tavolin/layers/wet/liquid_ink_layer.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/painting/sample_painting.h"
#include "tavolin/painting/stroke.h"
#include "tavolin/selection/feathering.h"
#include "tavolin/selection/selection_commands.h"
#include "tavolin/selection/selection_floating.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/shapes/shape_creation.h"
#include "tavolin/text/text_block.h"
#include "tavolin/text/text_layers.h"
#include "tavolin/text/text_object.h"
#include "tavolin/text/text_settings.h"
#include "tavolin/transforms/reference_layers.h"

#include <algorithm>
#include <cstdio>
#include <string>
#include <vector>

namespace
{

constexpr Fixed one = 0x10000;
constexpr Rect part = {40, 60, 120, 200};
constexpr wchar_t unusual_name[] = L"Gr\x00FC\x00DF"
                                   L"e \x65E5\x672C \x65E5\x672C \x65E5\x672C, thirty letters"; // as PSD files take
constexpr wchar_t unusual_link[] = L"https://example.org/\x00FC?a=1&b=2";

void paint(const char* category, const char* variant = "")
{
    const AlertSilence silence;
    select_brush_variant(category, variant);
    set_main_and_additional_colors(0x802010, 0xFFFFFF);
    if (!check_stroke_preconditions(StrokeCaller::Pen)) {
        std::printf("!! %s cannot paint here\n", category);
        return;
    }
    set_pen_type();
    const std::vector<BrushSavePnt> points = sample_stroke(40, 30, 200, 100, 40);
    stroke_begin_at(points.front());
    for (const BrushSavePnt& point : std::span(points).subspan(1))
        stroke_continue_to(point);
    stroke_finish();
}

void run(const char* key)
{
    if (!ExecuteCommandByKey(key))
        std::printf("!! %s cannot be run\n", key);
}

// An empty one, named and current.
layer& new_layer_in(canvas& document)
{
    run("MenuLayers|New_Layer");
    return static_cast<layer&>(*document.current_layer);
}

layer& painted_layer(canvas& document)
{
    layer& made = new_layer_in(document);
    paint("Pencils");
    return made;
}

void select_softly(canvas& document, int least, int most)
{
    const auto cover = [=](int row, int column, int count, uint8_t* coverage) {
        for (int i = 0; i < count; ++i)
            coverage[i] = uint8_t(least + (row + column + i) % (most - least + 1));
    };
    select_covered(&document, part, cover, SelectionMode::Replace);
}

mask_channel& add_channel(canvas& document, const wchar_t* name = L"")
{
    mask_channel* const made = new_mask_channel(&document, &document, name);
    std::vector<uint8_t> values(100);
    for (size_t i = 0; i < values.size(); ++i)
        values[i] = uint8_t(i * 5 / 2);
    for (int v = 50; v < 90; ++v)
        made->database->pb_put_mask_packed(v, 70, int(values.size()), values.data());
    return *made;
}

shape& add_shape(canvas& document)
{
    return new_shape_from_rect(document, part, ShapeKind::Oval);
}

text_block& add_text(canvas& document, const wchar_t* letters = L"Gr\x00FC\x00DF"
                                                                L"e")
{
    text_cruiser* const made = add_text_layer(document, {50 * one + 0x4000, 90 * one + 0x8000});
    text_set_string(*made->text, letters);
    lay_text_out(*made->text);
    return *made->text;
}

template <class Edit>
void add_text_with_style(canvas& document, const Edit& edit)
{
    text_block& text = add_text(document);
    LetterStyle style = text.style;
    edit(style);
    set_text_style(text, style);
    lay_text_out(text);
}

void lay_tiles(canvas& document)
{
    mosaic_start_canvas(document, 0x808080);
    MosaicStep step(document);
    TileStroke stroke(step, {40 * one, 60 * one});
    stroke.To({200 * one, 90 * one}, one);
}

cruiser_group& group_all(canvas& document)
{
    run("MenuOther|Select_All_Layers");
    group_selected_layers();
    return static_cast<cruiser_group&>(*document.current_layer);
}

constexpr UnusualContent contents[] = {
    {"nothing", [](canvas&) {}},

    // --- The document
    {"resolution",
     [](canvas& document) {
         document.resolution = 211;
         relayout_text_layers(document);
     }},
    {"units",
     [](canvas& document) {
         document.resolution_unit = 2;
         document.width_unit = 3;
         document.height_unit = 4;
         document.resolution_display_unit = 2;
     }},
    {"hidden canvas",
     [](canvas& document) {
         painted_layer(document);
         document.flags |= cruiser_flag::hidden;
     }},
    {"default link",
     [](canvas& document) {
         document.link_url = unusual_link;
         document.flags |= cruiser_flag::link_rectangle;
     }},
    {"paper color", [](canvas& document) { document.paper_color = 0xF0E0D0; }},
    {"uncompressed", [](canvas& document) { document.uncompressed = true; }},
    {"crop rectangle", [](canvas& document) { document.crop_rect = part; }},
    {"wrap around",
     [](canvas& document) {
         document.wrap_on = true;
         document.wrap_kind = WrapKind::ShiftedColumns;
         document.wrap_shift = 17;
         document.wrap_value3 = 3;
         document.wrap_value4 = 4;
     }},
    {"nozzle",
     [](canvas& document) {
         StructuredCloneParams cells;
         cells.width = 30;
         cells.height = 20;
         cells.rank_dimensions = 2;
         cells.rank_counts[0] = 10;
         cells.rank_counts[1] = 10;
         cells.align_to_grid = true;
         set_nozzle_cells(document, cells);
     }},
    {"auto-painting",
     [](canvas& document) {
         document.auto_painting = std::make_shared<AutoPaintingSettings>();
         document.auto_painting->brush_category = "Oils";
         document.auto_painting->randomness = 0x1234;
     }},
    {"mosaic", lay_tiles},
    {"annotation",
     [](canvas& document) {
         add_annotation(document, document, {60, 50}, {200, 150});
     }},

    // --- Rulers and guides
    {"rulers",
     [](canvas& document) {
         document.ruler = {true, 3, {12 * one, 34 * one}, true};
     }},
    {"guides",
     [](canvas& document) {
         insert_guide(document.guides.vertical, {40 * one + 0x8000, 0x123456, true});
         insert_guide(document.guides.horizontal, {70 * one, 0xFF00FF, false});
     }},
    {"guides shown",
     [](canvas& document) {
         insert_guide(document.guides.vertical, {40 * one, 0x123456, true});
         document.guides.shown = !document.guides.shown;
         document.guides.snap = !document.guides.snap;
     }},
    {"divine proportion",
     [](canvas& document) {
         GoldenGridParam guide;
         guide.shown = true;
         guide.orientation = 5;
         guide.size = 70;
         guide.angle = 1;
         guide.grid_shown = false;
         guide.axis_color = 0x123456;
         guide.offset_x = 0.1;
         guide.opacity = 33;
         guide.levels = 7;
         document.SetDivineProportion(guide);
     }},
    {"layout grid",
     [](canvas& document) {
         LayoutGridParam guide;
         guide.shown = true;
         guide.vertical_divisions = 5;
         guide.sizes_linked = true;
         guide.vertical_size = guide.horizontal_size = 80;
         guide.offset_y = 0.2;
         guide.angle = 0.5;
         guide.horizontal_color = 0x123456;
         guide.opacity = 44;
         document.SetLayoutGrid(guide);
     }},

    // --- Colours
    {"another profile",
     [](canvas& document) {
         for (const auto& [path, name] : profile_catalogues().rgb)
             if (name != colours_of(document).GetProfile().GetName() && colours_of(document).OpenProfileFromFile(path))
                 return;
         std::puts("!! there is no other profile");
     }},
    {"without a profile", [](canvas& document) { colours_of(document).SetUntagged(true); }},
    {"profile stays out of files", [](canvas& document) { colours_of(document).SetEmbedProfile(false); }},
    {"proof of colors", [](canvas& document) { colours_of(document).SetProofing(true); }},
    {"colors as they stand", [](canvas& document) { colours_of(document).SetManaged(false); }},

    // --- Paint on the canvas
    {"thick paint", [](canvas&) { paint("Oils", "Thick Impasto"); }},
    {"thick paint that is not shown",
     [](canvas& document) {
         paint("Oils", "Thick Impasto");
         show_impasto(document, false);
     }},
    {"lights",
     [](canvas& document) {
         paint("Oils", "Thick Impasto");
         CEmap& lights = impasto_map_of(document);
         const float direction[] = {-0.5f, 0.5f, 0.7f}, colour[] = {1, 0.2f, 0.1f};
         lights.add_light(0.7f, direction, colour, 3);
         lights.exposure = 1.5f;
         lights.amount = 150;
         lights.compute_map();
     }},
    {"wet paint", [](canvas&) { paint("Digital Watercolors"); }},
    {"markers", [](canvas&) { paint("Markers"); }},

    // --- Selections and channels
    {"selected rectangle", [](canvas& document) { make_rectangle_selection(&document, part, SelectionMode::Replace); }},
    {"selected oval", [](canvas& document) { make_oval_selection(&document, part, SelectionMode::Replace); }},
    {"selected parts",
     [](canvas& document) {
         make_oval_selection(&document, part, SelectionMode::Replace);
         make_oval_selection(&document, {60, 90, 90, 120}, SelectionMode::Subtract);
         make_rectangle_selection(&document, {150, 200, 180, 280}, SelectionMode::Add);
     }},
    {"feathered selection",
     [](canvas& document) {
         make_oval_selection(&document, part, SelectionMode::Replace);
         feather_selection(&document, 5 * one);
     }},
    {"inverted selection",
     [](canvas& document) {
         make_oval_selection(&document, part, SelectionMode::Replace);
         invert_selection(document);
     }},
    {"soft selection", [](canvas& document) { select_softly(document, 0, 255); }},
    {"weak selection", [](canvas& document) { select_softly(document, 1, 100); }},
    {"selection that paint keeps out of",
     [](canvas& document) {
         make_oval_selection(&document, part, SelectionMode::Replace);
         document.path_mode = true;
         document.path_mode_alt = false;
     }},
    {"selection that ended",
     [](canvas& document) {
         make_oval_selection(&document, part, SelectionMode::Replace);
         deselect();
     }},
    {"channel",
     [](canvas& document) {
         mask_channel& made = add_channel(document, unusual_name);
         made.color = 0x80123456;
         made.opacity = 0x4321;
         made.view_masked = true;
     }},
    {"channel that is shown", [](canvas& document) { add_channel(document).shown = true; }},
    {"many channels",
     [](canvas& document) {
         for (int i = 0; i < 9; ++i)
             add_channel(document);
     }},

    // --- Layers
    {"layer", [](canvas& document) { painted_layer(document); }},
    {"empty layer", [](canvas& document) { new_layer_in(document); }},
    {"layer's name and link",
     [](canvas& document) {
         layer& made = painted_layer(document);
         made.name = unusual_name;
         made.carried_value = 0x12345678;
         made.link_url = unusual_link;
         made.flags |= cruiser_flag::has_link | cruiser_flag::link_circle;
     }},
    {"layer's blend",
     [](canvas& document) {
         layer& made = painted_layer(document);
         made.opacity = 0x7654;
         made.composite_method = 12;
     }},
    {"hidden layer", [](canvas& document) { show_layer(document, painted_layer(document), false); }},
    {"locked layer", [](canvas& document) { lock_layer(document, painted_layer(document), true); }},
    {"layer that stays clear", [](canvas& document) { painted_layer(document).masking_on = false; }},
    {"layer with inverted masking", [](canvas& document) { painted_layer(document).masking_inverted = true; }},
    {"layer's transparency shown", [](canvas& document) { painted_layer(document).transparency_shown = true; }},
    {"layer beyond the edge",
     [](canvas& document) {
         painted_layer(document);
         move_selected_layers(document, -110, 80);
     }},
    {"layer with thick paint",
     [](canvas& document) {
         new_layer_in(document);
         paint("Oils", "Thick Impasto");
     }},
    {"layer that replaces relief",
     [](canvas& document) {
         paint("Oils", "Thick Impasto");
         layer& made = new_layer_in(document);
         paint("Oils", "Thick Impasto");
         made.depth_method = 3;
     }},
    {"layer with wet paint",
     [](canvas& document) {
         new_layer_in(document);
         paint("Digital Watercolors");
     }},
    {"layer with an annotation",
     [](canvas& document) {
         layer& made = painted_layer(document);
         add_annotation(document, made, {60, 50}, {200, 150});
         move_selected_layers(document, 85, 65);
     }},
    {"layer with a mask",
     [](canvas& document) {
         layer& made = painted_layer(document);
         create_layer_mask_covering(&made, document.Whole(), 255);
         std::vector<uint8_t> values(100, 77);
         for (int v = 50; v < 90; ++v)
             made.layer_mask->database->pb_put_mask_packed(v, 70, int(values.size()), values.data());
     }},
    {"layer with a mask that is off",
     [](canvas& document) {
         layer& made = painted_layer(document);
         create_layer_mask_covering(&made, document.Whole(), 0);
         made.layer_mask->mask_enabled = false;
     }},
    {"layer mask's look",
     [](canvas& document) {
         layer& made = painted_layer(document);
         create_layer_mask_covering(&made, document.Whole(), 255);
         made.layer_mask->color = 0x80123456;
         made.layer_mask->opacity = 0x4321;
     }},
    {"layer with a floater",
     [](canvas& document) {
         layer& made = painted_layer(document);
         make_rectangle_selection(&document, part, SelectionMode::Replace);
         float_selection_to_layer(&document, &made, {});
     }},
    {"lower layer is current",
     [](canvas& document) {
         layer& lower = painted_layer(document);
         painted_layer(document);
         select_layer(&document, &lower);
     }},
    {"canvas is current",
     [](canvas& document) {
         painted_layer(document);
         select_layer(&document, nullptr);
     }},
    {"watercolor",
     [](canvas&) {
         run("MenuLayers|New_Watercolor_Layer");
         paint("Watercolors");
         run("MenuLayers|Dry_Watercolor_Layer");
     }},
    {"watercolor that flows",
     [](canvas&) {
         run("MenuLayers|New_Watercolor_Layer");
         paint("Watercolors");
     }},
    {"liquid ink",
     [](canvas& document) {
         run("MenuLayers|New_Liquid_Ink_Layer");
         paint("Liquid Ink");
         set_ink_surface(document, static_cast<liquid_ink_layer&>(*document.current_layer), {0.4f, 3});
     }},
    {"transformed layer",
     [](canvas& document) {
         layer& made = painted_layer(document);
         free_transform_current_layer();
         ReferenceSettings settings = settings_of_reference(made);
         settings.transform.forwards_xx = settings.transform.forwards_yy = one * 3 / 4;
         settings.transform.backwards_xx = settings.transform.backwards_yy = one * 4 / 3;
         settings.interpolation = 0;
         settings.retain_mask = true;
         apply_transform_to_current_layer(document, settings);
     }},
    {"placed picture",
     [](canvas& document) {
         Placement where;
         where.transform = {0, 0, one / 2, 0, 0, one / 2, 2 * one, 0, 0, 2 * one, 60 * one, 40 * one};
         where.pyramid = true;
         place_image_reference(document, document.Duplicate(), where, L"");
     }},
    {"source image",
     [](canvas& document) {
         const OwnedCruiser<canvas> source(document.Duplicate());
         add_source_image_layer(document, *source);
     }},
    {"layer of a plug-in",
     [](canvas& document) {
         cruiser_plugin* const made = new_plugin_layer(document, part);
         made->plugin = "Somebody's";
         made->settings = {1, 2, 3, 0, 255};
         made->places = {9, 8, 7, 6, 5, 4, 3, 2};
         fill_picture_rect(
             made, {made->content_v, made->content_h, int16_t(made->content_v + 30), int16_t(made->content_h + 50)},
             0x123456, true, false);
         put_layer(*made, top_of(document));
     }},

    // --- Groups
    {"group",
     [](canvas& document) {
         painted_layer(document);
         painted_layer(document);
         cruiser_group& made = group_all(document);
         made.name = unusual_name;
         made.link_url = unusual_link;
         made.flags |= cruiser_flag::has_link | cruiser_flag::link_rectangle;
     }},
    {"hidden and locked group",
     [](canvas& document) {
         painted_layer(document);
         cruiser_group& made = group_all(document);
         lock_layer(document, made, true);
         show_layer(document, made, false);
     }},
    {"group that is open",
     [](canvas& document) {
         painted_layer(document);
         open_group(document, group_all(document), true);
     }},
    {"groups within groups",
     [](canvas& document) {
         for (int i = 0; i < 4; ++i) {
             painted_layer(document);
             group_all(document);
         }
     }},
    {"empty group",
     [](canvas& document) {
         cruiser_group* const made = new_cruiser_group();
         made->name = L"Empty";
         put_layer(*made, top_of(document));
     }},

    // --- Shapes
    {"shape", [](canvas& document) { add_shape(document); }},
    {"shape's look",
     [](canvas& document) {
         shape& made = add_shape(document);
         made.flags = (made.flags & ~shape_flag::all) | shape_flag::filled | shape_flag::stroked |
                      shape_flag::even_odd | 5u << shape_flag::fill_method_shift |
                      12u << shape_flag::stroke_method_shift;
         made.fill_color = 0x123456;
         made.stroke_color = 0x654321;
         made.fill_opacity = 0x7654;
         made.stroke_opacity = 0x4567;
         made.stroke_width = 5 * one + 0x8000;
         made.miter_limit = 3 * one;
         made.cap_and_join = 0x21;
         made.flatness = 3;
         shape_compute_bounds(made);
     }},
    {"shape's name and link",
     [](canvas& document) {
         shape& made = add_shape(document);
         made.name = unusual_name;
         made.link_url = unusual_link;
         made.flags |= cruiser_flag::has_link | cruiser_flag::link_polygon;
     }},
    {"open shape",
     [](canvas& document) {
         shape& made = add_shape(document);
         made.flags |= shape_flag::open_path | shape_flag::stroked;
         made.stroke_width = 3 * one;
         made.points[1].flags |= point_flag::corner;
         made.points[1].c1.x += 20 * one;
         shape_compute_bounds(made);
     }},
    {"compound shape",
     [](canvas& document) {
         add_shape(document);
         new_shape_from_rect(document, {60, 90, 90, 120}, ShapeKind::Oval);
         run("MenuOther|Select_All_Layers");
         run("MenuShapes|Make_Compound");
     }},
    {"hidden and locked shape",
     [](canvas& document) {
         shape& made = add_shape(document);
         lock_layer(document, made, true);
         show_layer(document, made, false);
     }},
    {"shape with a mask",
     [](canvas& document) {
         shape& made = add_shape(document);
         create_layer_mask_covering(&made, document.Whole(), 100);
     }},
    {"shape in a group",
     [](canvas& document) {
         add_shape(document);
         group_all(document);
     }},

    // --- Texts
    {"text", [](canvas& document) { add_text(document); }},
    {"long text",
     [](canvas& document) {
         std::wstring text;
         for (int line = 0; line < 120; ++line)
             text += L"\x65E5\x672C and more\r";
         add_text(document, text.c_str());
     }},
    {"text's letters",
     [](canvas& document) {
         add_text_with_style(document, [](LetterStyle& style) {
             style.SetLetterSize(31.25f);
             style.angle = 0.3f;
             style.slant = 0.2f;
             style.tracking = 0.25f;
             style.leading = 1.5f;
             style.Justify(2);
         });
     }},
    {"wide letters", [](canvas& document) { add_text_with_style(document, [](auto& style) { style.ratio = 0.7f; }); }},
    {"mirrored letters",
     [](canvas& document) { add_text_with_style(document, [](auto& style) { style.ratio = -0.7f; }); }},
    {"text's look",
     [](canvas& document) {
         add_text_with_style(document, [](LetterStyle& style) {
             style.fill = {0x123456, 0.6f, 2.5f, 1, 1, 5};
             style.shadow = {0x654321, 0.4f, 3.5f, 2, 1, 12};
             style.shadow_method = TextShadow::Below;
             style.shadow_x = 7.25f;
             style.shadow_y = -3.5f;
         });
     }},
    {"shadow in letters",
     [](canvas& document) {
         add_text_with_style(document, [](LetterStyle& style) { style.shadow_method = TextShadow::Inside; });
     }},
    {"text on a curve",
     [](canvas& document) {
         text_block& text = add_text(document);
         LetterStyle style = text.style;
         style.curve_mode = CurveMode::Turning;
         style.centering = 0.3f;
         set_text_style(text, style);
         text.curve.MoveHandleTo(1, text.curve.Origin() + PlanePoint{120, 60}, {});
         lay_text_out(text);
     }},
    {"text's name and link",
     [](canvas& document) {
         text_cruiser& made = *add_text(document).layer;
         made.name = unusual_name;
         made.link_url = unusual_link;
         made.flags |= cruiser_flag::has_link | cruiser_flag::link_rectangle;
     }},
    {"hidden and locked text",
     [](canvas& document) {
         text_cruiser& made = *add_text(document).layer;
         lock_layer(document, made, true);
         show_layer(document, made, false);
     }},
    {"text with a mask",
     [](canvas& document) { create_layer_mask_covering(add_text(document).layer, document.Whole(), 100); }},
    {"text in a group",
     [](canvas& document) {
         add_text(document);
         group_all(document);
     }},
};

} // namespace

std::span<const UnusualContent> unusual_contents()
{
    return contents;
}

void paint_ground(canvas& document)
{
    constexpr uint32_t bands[] = {0xFFFFFF, 0x3366CC, 0xFFCC33};
    for (int band = 0; band < 3; ++band)
        fill_picture_rect(
            &document,
            {int16_t(band * document.height / 3), 0, int16_t((band + 1) * document.height / 3), document.width},
            bands[band], false, false);
}
