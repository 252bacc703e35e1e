#include "tests/end_to_end/replay/scenes.h"

#include "platform/screen/memory_screen.h"
#include "platform/windows/input.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer_transform.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/io/document_saving.h"
#include "tavolin/io/movies/movie.h"
#include "tavolin/io/movies/new_movies.h"
#include "tavolin/layers/layer_attributes.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_moves.h"
#include "tavolin/layers/layer_options.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/shapes/shape_creation.h"
#include "tavolin/text/text_layers.h"
#include "tavolin/transforms/reference_layers.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/view_rotation.h"
#include "tavolin/views/view_zoom.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <unistd.h>

namespace
{

constexpr POINT left = {300, 300}, right = {600, 500};

void run(const char* key)
{
    if (!ExecuteCommandByKey(key))
        std::printf("!! %s cannot be run in its scene\n", key);
}

void select_part(canvas& document)
{
    make_rectangle_selection(&document, {100, 100, 300, 400}, SelectionMode::Replace);
}

void paint_new_layer(MemoryScreen& screen)
{
    run("MenuLayers|New_Layer");
    paint_across(screen);
}

const NewDocument size_of_pictures = [] {
    NewDocument wanted;
    wanted.width = 500;
    wanted.height = 400;
    return wanted;
}();

void save_picture_to_place()
{
    canvas* const scene = current_document();
    open_picture_for_scene();
    current_document()->SetFilePath(file_of_run("placed.rif").c_str());
    current_document()->from_file = true;
    if (!save_document(current_document(), false, false, false))
        std::printf("!! no file to place\n");
    close_document(current_document(), false);
    set_current_picture(scene);
}

constexpr Scene scenes[] = {
    {"picture", [](canvas&, MemoryScreen& screen) { paint_across(screen); }},
    {"selection",
     [](canvas& document, MemoryScreen& screen) {
         select_part(document);
         paint_across(screen);
     }},
    {"layers",
     [](canvas&, MemoryScreen& screen) {
         run("MenuLayers|New_Layer");
         paint_new_layer(screen);
     }},
    {"layer with selection",
     [](canvas& document, MemoryScreen& screen) {
         run("MenuLayers|New_Layer");
         select_part(document);
         paint_across(screen);
     }},
    {"group", [](canvas&, MemoryScreen& screen) { paint_new_layer(screen); },
     [](canvas&, MemoryScreen&) {
         run("MenuLayers|New_Layer");
         run("MenuOther|Select_All_Layers");
         run("MenuLayers|Group");
         new_tool(ToolKind::LayerAdjuster);
     }},
    {"mask",
     [](canvas&, MemoryScreen& screen) {
         run("MenuLayers|New_Layer");
         run("MenuLayers|Create_Layer_Mask");
         paint_across(screen);
     }},
    {"masked layer", [](canvas&, MemoryScreen& screen) { paint_new_layer(screen); },
     [](canvas&, MemoryScreen&) { run("MenuLayers|Create_LM_From_Transp"); }},
    {"shapes",
     [](canvas& document, MemoryScreen&) {
         for (const int16_t from : {100, 300})
             new_shape_from_rect(document, {100, from, 200, int16_t(from + 120)}, ShapeKind::Oval);
         run("MenuOther|Select_All_Layers");
         new_tool(ToolKind::ShapeSelection);
     }},
    {"text",
     [](canvas& document, MemoryScreen& screen) {
         new_tool(ToolKind::Text);
         add_text_layer(document, {100 * 65536, 200 * 65536});
         screen.TypeText(L"Abc");
     }},
    {"path in hand", [](canvas&, MemoryScreen&) {},
     [](canvas&, MemoryScreen& screen) {
         new_tool(ToolKind::ShapePen);
         for (const POINT place : {left, POINT{450, 350}, right})
             screen.Click(place.x, place.y);
     }},
    {"letters chosen",
     [](canvas& document, MemoryScreen& screen) {
         new_tool(ToolKind::Text);
         add_text_layer(document, {100 * 65536, 200 * 65536});
         screen.TypeText(L"Abcde");
     },
     [](canvas&, MemoryScreen& screen) {
         screen.TypeKey(VK_LEFT);
         screen.PressKey(VK_SHIFT);
         screen.TypeKey(VK_LEFT);
         screen.TypeKey(VK_LEFT);
         screen.ReleaseKey(VK_SHIFT);
     }},
    {"channel",
     [](canvas&, MemoryScreen& screen) {
         run("MenuMasksPal|New");
         paint_across(screen);
     }},
    {"ink",
     [](canvas&, MemoryScreen& screen) {
         run("MenuLayers|New_Liquid_Ink_Layer");
         paint_across(screen, "Liquid Ink");
     }},
    {"water color",
     [](canvas&, MemoryScreen& screen) {
         run("MenuLayers|New_Watercolor_Layer");
         paint_across(screen, "Watercolors");
     },
     [](canvas&, MemoryScreen&) { run("MenuLayers|Dry_Watercolor_Layer"); }}, // or it flows on
    {"wet", [](canvas&, MemoryScreen& screen) { paint_across(screen, "Digital Watercolors"); }},
    {"thick", [](canvas&, MemoryScreen& screen) { paint_across(screen, "Acrylics"); }},
    {"reference", [](canvas&, MemoryScreen& screen) { paint_new_layer(screen); },
     [](canvas&, MemoryScreen&) { run("MenuOther|CreateReference"); }},
    {"copied",
     [](canvas& document, MemoryScreen& screen) {
         select_part(document);
         paint_across(screen);
     },
     [](canvas&, MemoryScreen&) { run("MenuEdit|Copy"); }},
    {"floating", [](canvas&, MemoryScreen& screen) { paint_new_layer(screen); },
     [](canvas& document, MemoryScreen&) {
         select_part(document);
         run("MenuSelect|Float");
     }},
    {"locked", [](canvas&, MemoryScreen& screen) { paint_new_layer(screen); },
     [](canvas&, MemoryScreen&) { run("MenuLayers|Lock"); }},
    {"several chosen", [](canvas&, MemoryScreen& screen) { paint_new_layer(screen); },
     [](canvas& document, MemoryScreen&) {
         new_shape_from_rect(document, {100, 100, 200, 220}, ShapeKind::Oval);
         run("MenuOther|Select_All_Layers");
         new_tool(ToolKind::LayerAdjuster);
     }},
    {"in a group", [](canvas&, MemoryScreen& screen) { paint_new_layer(screen); },
     [](canvas& document, MemoryScreen&) {
         run("MenuLayers|New_Layer");
         run("MenuOther|Select_All_Layers");
         run("MenuLayers|Group");
         cruiser* member = nullptr;
         for_each_layer_in(document, [&member](cruiser& one) { member = &one; });
         select_layer(&document, member);
     }},
    {"compound",
     [](canvas& document, MemoryScreen&) {
         for (const int16_t inset : {0, 40})
             new_shape_from_rect(document, {int16_t(100 + inset), int16_t(100 + inset), int16_t(300 - inset), 300},
                                 ShapeKind::Oval);
         run("MenuOther|Select_All_Layers");
         run("MenuShapes|Make_Compound");
         new_tool(ToolKind::ShapeSelection);
     }},
    {"mask with selection",
     [](canvas& document, MemoryScreen& screen) {
         run("MenuLayers|New_Layer");
         run("MenuLayers|Create_Layer_Mask");
         select_part(document);
         paint_across(screen);
     }},
    {"channel with selection",
     [](canvas& document, MemoryScreen& screen) {
         run("MenuMasksPal|New");
         select_part(document);
         paint_across(screen);
     }},
    {"hidden", [](canvas&, MemoryScreen& screen) { paint_new_layer(screen); },
     [](canvas& document, MemoryScreen&) { show_layer(document, *document.current_layer, false); }},
    {"beyond the edge", [](canvas&, MemoryScreen& screen) { paint_new_layer(screen); },
     [](canvas& document, MemoryScreen&) { move_selected_layers(document, -150, 170); }},
    {"clear stays clear", [](canvas&, MemoryScreen& screen) { paint_new_layer(screen); },
     [](canvas&, MemoryScreen&) { set_preserve_transparency(true); }},
    {"turned view", [](canvas&, MemoryScreen& screen) { paint_new_layer(screen); },
     [](canvas&, MemoryScreen&) {
         set_view_scale(0xC000, *get_current_edit_area());
         set_view_rotation(*get_current_edit_area(), 0.4);
     }},
    {"clone", [](canvas&, MemoryScreen& screen) { paint_across(screen); },
     [](canvas&, MemoryScreen& screen) {
         run("MenuFile|Quick_Clone");
         paint_across(screen, "Cloners");
     }},
    {"transform", [](canvas&, MemoryScreen& screen) { paint_new_layer(screen); },
     [](canvas&, MemoryScreen& screen) {
         new_tool(ToolKind::Transform);
         screen.Drag({350, 450}, {380, 480}, 8);
     }},
    {"movie", [](canvas&, MemoryScreen& screen) { paint_across(screen); },
     [](canvas&, MemoryScreen& screen) {
         new_movie(3, size_of_pictures, file_of_run("frames"));
         run("MenuOther|Next_FrameNode");
         paint_across(screen);
     }},
    {"wet layer",
     [](canvas&, MemoryScreen& screen) {
         run("MenuLayers|New_Layer");
         paint_across(screen, "Digital Watercolors");
     }},
    {"thick layer",
     [](canvas&, MemoryScreen& screen) {
         run("MenuLayers|New_Layer");
         paint_across(screen, "Acrylics");
     }},
    {"far outside", [](canvas&, MemoryScreen& screen) { paint_new_layer(screen); },
     [](canvas& document, MemoryScreen&) { move_selected_layers(document, 900, -700); }},
    {"placed", [](canvas&, MemoryScreen&) { save_picture_to_place(); },
     [](canvas& document, MemoryScreen&) {
         place_file_by_path(document, file_of_run("placed.rif").c_str(),
                            {transform_at({0, 0}, {60 * 65536, 40 * 65536}, 0x14000, 0xC000), false, false});
     }},
    {"copied into a new picture", [](canvas&, MemoryScreen& screen) { paint_new_layer(screen); },
     [](canvas& document, MemoryScreen&) {
         select_part(document);
         run("MenuEdit|Copy");
         run("MenuEdit|Paste_In_New_Image");
     }},
};
} // namespace

std::span<const Scene> all_scenes()
{
    return scenes;
}

std::string file_of_run(const char* name)
{
    return std::string(std::getenv("HOME")) + "/" + name;
}

void open_picture_for_scene()
{
    open_new_document(size_of_pictures);
    fill_picture_rect(current_document(), {20, 30, 200, 250}, 0x2070C0, true, false);
    fill_picture_rect(current_document(), {90, 10, 120, 310}, 0xE09030, true, false);
}

void paint_across(MemoryScreen& screen, const char* category)
{
    select_brush_variant(category);
    take_up_brush();
    new_tool(ToolKind::Brush);
    screen.Drag(where_it_lies(left), where_it_lies(right), 8);
}

void take_frames_of_its_own(canvas& document)
{
    if (!document.frame_of)
        return;
    std::unique_ptr<FrameStack>& frames = document.frame_of->frames;
    const std::string own = frames->Path().GetUTF8() + std::to_string(getpid());
    std::filesystem::copy_file(frames->Path().GetUTF8(), own);
    frames = FrameStack::Open(own);
    std::filesystem::remove(own); // it stays open
}
