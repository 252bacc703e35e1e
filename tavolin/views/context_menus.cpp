#include "tavolin/views/context_menus.h"

#include "nxcore/strings/wide_string.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/texts/menu_texts.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/fills/paint_bucket.h"
#include "tavolin/interface/pop_up_menu.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_picking.h"
#include "tavolin/materials/fill_source.h"
#include "tavolin/shapes/pen_path.h"
#include "tavolin/shapes/point_commands.h"
#include "tavolin/shapes/point_deletion.h"
#include "tavolin/shapes/point_selection.h"
#include "tavolin/upcalls/scripted_work.h"
#include "tavolin/views/brush_ghost.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/tools/brush_tool.h"
#include "tavolin/views/tools/crop_tool.h"
#include "tavolin/views/tools/tool_holder.h"
#include "tavolin/views/view_rotation.h"
#include "tavolin/views/view_zoom.h"

#include <cmath>
#include <numbers>

namespace
{

constexpr int16_t menu_cursor = 406;
constexpr int16_t interface_texts = 400; // string list
constexpr int16_t canvas_text = 123;
constexpr char line[] = "-";

// An item is a command of the program, or something that only makes sense here.
struct ToolMenuItem {
    const char* key;
    void (*run)(const DocMouseEvent& event) = nullptr;
    bool (*is_enabled)(canvas& document) = nullptr; // null: always; commands know it themselves
};
using ToolMenuItems = std::vector<ToolMenuItem>;

void center_view(const DocMouseEvent& event)
{
    center_view_on_picture(*event.editArea);
}

void show_actual_size(const DocMouseEvent& event)
{
    set_view_scale(0x10000, *event.editArea);
    center_view_on_picture(*event.editArea);
}

void zoom_here(const DocMouseEvent& event, bool in)
{
    zoom_view_about(*event.editArea, event.WindowPoint(), event.editArea->NextZoomStep(in));
}

bool is_turned(canvas& document)
{
    return document.view_state.rotation != 0;
}

// From one quarter turn to the next.
void turn_by_quarter(const DocMouseEvent& event, int direction)
{
    constexpr double quarter = std::numbers::pi / 2;
    constexpr double on_quarter = 0.01; // counts as standing there already
    const double full = 4 * quarter;
    const double angle = std::fmod(event.picture->view_state.rotation / 65536.0 + full, full);
    const double place = angle / quarter + direction * on_quarter;
    set_view_rotation(*event.editArea, (direction > 0 ? std::ceil(place) : std::floor(place)) * quarter);
}

const ToolMenuItems view_items = {
    {"ToolMenus|Center", center_view}, {"MenuWindow|Zoom_To_Fit"}, {"ToolMenus|Actual_Size", show_actual_size}};
const ToolMenuItems magnifier_items = {
    {"ToolMenus|Zoom_In_Here", [](const DocMouseEvent& event) { zoom_here(event, true); }},
    {"ToolMenus|Zoom_Out_Here", [](const DocMouseEvent& event) { zoom_here(event, false); }},
    {"ToolMenus|Center", center_view},
    {"MenuWindow|Zoom_To_Fit"},
    {"ToolMenus|Actual_Size", show_actual_size}};
const ToolMenuItems rotation_items = {
    {"ToolMenus|Upright", [](const DocMouseEvent& event) { set_view_rotation(*event.editArea, 0); }, is_turned},
    {"ToolMenus|Quarter_Back", [](const DocMouseEvent& event) { turn_by_quarter(event, -1); }},
    {"ToolMenus|Quarter_On", [](const DocMouseEvent& event) { turn_by_quarter(event, 1); }}};
const ToolMenuItems size_items = {{"MenuOther|Increase_Brush_Size_By10"}, {"MenuOther|Decrease_Brush_Size_By10"}};
const ToolMenuItems brush_items = {
    {"MenuOther|Increase_Brush_Size_By10"}, {"MenuOther|Decrease_Brush_Size_By10"}, {line}, {"MenuFile|Save_Variant"},
    {"MenuFile|Set_Default_Variant"},       {"MenuFile|Restore_Default_Variant"},   {line}}; // then the variants
const ToolMenuItems no_selection_items = {
    {"ToolMenus|Select_All", [](const DocMouseEvent&) { ExecuteCommandByKey("MenuSelect|All"); }},
    {"MenuSelect|Load_Selection"}};
const ToolMenuItems selection_items = {{"ToolMenus|Select_Nothing", // the command is called "None"
                                        [](const DocMouseEvent&) { ExecuteCommandByKey("MenuSelect|None"); }},
                                       {"MenuSelect|Invert"},
                                       {"MenuSelect|Feather"},
                                       {"MenuSelect|Save_Selection"},
                                       {"MenuSelect|Convert_To_Shape"},
                                       {"MenuEffects|Fill"},
                                       {"MenuSelect|Stroke_Selection"},
                                       {"MenuOther|Float_Copy"},
                                       {"MenuSelect|Float"}};

// Of the path that is being drawn; else those that are selected.
void remove_last_point(canvas& document)
{
    if (!delete_back_point(document))
        delete_selected_points(document, false);
}

template <FillSource source>
void fill_with(const DocMouseEvent&)
{
    choose_fill_source(source);
}

const ToolMenuItems bucket_items = {
    {"ToolMenus|Fill_With_Color", fill_with<FillSource::Colour>},
    {"ToolMenus|Fill_With_Gradient", fill_with<FillSource::Gradation>},
    {"ToolMenus|Fill_With_Clone", fill_with<FillSource::CloneSource>},
    {"ToolMenus|Bucket_Options", [](const DocMouseEvent&) { paint_bucket_options_dialog(); }}};

bool has_crop_rect(canvas& document)
{
    return !is_empty_rect(document.crop_rect);
}

const ToolMenuItems crop_items = {
    {"ToolMenus|Crop", [](const DocMouseEvent& event) { crop_to_rect(*event.picture); }, has_crop_rect},
    {"ToolMenus|Clear_Crop", [](const DocMouseEvent& event) { clear_crop_rect(*event.picture); }, has_crop_rect}};

bool has_point_to_remove(canvas& document)
{
    return !selected_points(document).empty();
}

const ToolMenuItems shape_items = {
    {"MenuShapes|Convert_To_Selection"}, {"MenuShapes|Convert_To_Layer"}, {"MenuShapes|Set_Shape_Attributes"}};
const ToolMenuItems path_items = {
    {"ToolMenus|Remove_Last_Point", [](const DocMouseEvent& event) { remove_last_point(*event.picture); },
     has_point_to_remove},
    {"ToolMenus|Close_Path", [](const DocMouseEvent& event) { close_selected_shapes(*event.picture); },
     can_close_shapes},
    {"MenuShapes|Convert_To_Selection"},
    {"MenuShapes|Convert_To_Layer"},
    {"MenuShapes|Set_Shape_Attributes"}};
const ToolMenuItems perspective_items = {{"MenuPerspGrid|Show_Grid"}};
const ToolMenuItems proportion_items = {{"MenuCompositionLayouts|SHDivProp"}};
const ToolMenuItems layout_items = {{"MenuCompositionLayouts|SHLayout_Grid"}};

const ToolMenuItems* items_of_tool(ToolKind kind, const canvas& document)
{
    switch (kind) {
    case ToolKind::Brush:
    case ToolKind::Cloner:
        return &brush_items;
    case ToolKind::Dodge:
    case ToolKind::Burn:
    case ToolKind::RubberStamp:
    case ToolKind::Eraser:
        return &size_items;
    case ToolKind::RectangularSelection:
    case ToolKind::OvalSelection:
    case ToolKind::Lasso:
    case ToolKind::MagicWand:
    case ToolKind::PathAdjuster:
        return picture_has_selection(&document) ? &selection_items : &no_selection_items;
    case ToolKind::PaintBucket:
        return &bucket_items;
    case ToolKind::Crop:
        return &crop_items;
    case ToolKind::DivineProportion:
        return &proportion_items;
    case ToolKind::LayoutGrid:
        return &layout_items;
    case ToolKind::PerspectiveGrid:
        return &perspective_items;
    case ToolKind::Magnifier:
        return &magnifier_items;
    case ToolKind::Hand:
    case ToolKind::Dropper:
        return &view_items;
    case ToolKind::RotatePage:
        return &rotation_items;
    case ToolKind::ShapePen:
    case ToolKind::QuickCurve:
        return &path_items;
    case ToolKind::ShapeRectangle:
    case ToolKind::ShapeOval:
        return &shape_items;
    default:
        return is_path_tool(kind) ? &shape_items : nullptr;
    }
}

int16_t choose_item(const PopUpMenu& menu, Point screen_point)
{
    set_cursor(menu_cursor);
    return menu.Choose(screen_point);
}

void add_item(PopUpMenu& menu, const ToolMenuItem& item, canvas& document)
{
    if (item.key == line) {
        menu.AddLine();
    } else if (item.run) {
        menu.Add(lookup_menu_string(item.key));
        if (item.is_enabled && !item.is_enabled(document))
            menu.Disable(menu.Count());
    } else {
        menu.AddCommand(item.key);
    }
}

void run_tool_menu(const ToolMenuItems& of_tool, const DocMouseEvent& event, Point screen_point)
{
    ToolMenuItems items = of_tool;
    if (Tools::copies_from_chosen_place())
        items.insert(items.begin(), {{"ToolMenus|Copy_From_Here", Tools::copy_from_here}, {line}});
    PopUpMenu menu;
    for (const ToolMenuItem& item : items)
        add_item(menu, item, *event.picture);

    std::vector<BrushListItem> variants;
    if (&of_tool == &brush_items)
        variants = current_brush_variants();
    for (const BrushListItem& variant : variants) {
        menu.Add(utf8_to_w(variant.label));
        menu.Check(menu.Count(), variant.name == current_brush().variant);
        if (!can_use_brush({current_brush().library, current_brush().category, variant.name}))
            menu.Disable(menu.Count());
    }

    const size_t chosen = size_t(choose_item(menu, screen_point));
    if (chosen > items.size()) {
        select_brush_variant(current_brush().category, variants[chosen - items.size() - 1].name);
        take_up_brush();
    } else if (chosen > 0 && items[chosen - 1].run)
        items[chosen - 1].run(event);
    else if (chosen > 0)
        ExecuteCommandByKey(items[chosen - 1].key);
}

// The layers under the pointer, and the canvas.
void run_layer_menu(const DocMouseEvent& event, Point screen_point)
{
    canvas* const document = event.picture;
    const TNxPoint point(event.picturePoint.x << 16, event.picturePoint.y << 16);
    std::vector<PickedLayer> layers = layers_under_point(*document, point);
    std::erase_if(layers, [](const PickedLayer& hit) { return hit.layer->flags & cruiser_flag::locked; });
    PopUpMenu menu;
    for (const PickedLayer& hit : layers)
        menu.Add(hit.layer->name.GetWide());
    std::wstring canvas_name;
    get_ind_string_w(canvas_name, interface_texts, canvas_text);
    menu.Add(canvas_name);
    const size_t chosen = size_t(choose_item(menu, screen_point));
    if (chosen > layers.size()) {
        clear_current_layer(document, true);
    } else if (chosen > 0) {
        choose_layer(document, layers[chosen - 1].layer);
        record_chosen_layers(*document);
    }
}

} // namespace

void show_tool_context_menu(const DocMouseEvent& event)
{
    if (!event.IsValid() || event.editArea->IsBrushCreatorPad() || feature_enabled("NoContextMenus"))
        return;
    if (CBrushGhost* ghost = event.editArea->GetBrushGhost())
        ghost->Hide();
    const Point place = {int16_t(event.globalPoint.y), int16_t(event.globalPoint.x)};
    const ToolKind kind = current_tool_kind();
    if (kind == ToolKind::LayerAdjuster)
        run_layer_menu(event, place);
    else if (const ToolMenuItems* items = items_of_tool(kind, *event.picture))
        run_tool_menu(*items, event, place);
}
