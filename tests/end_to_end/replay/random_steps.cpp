#include "tests/end_to_end/replay/random_steps.h"

#include "platform/screen/memory_screen.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/input.h"
#include "platform/windows/window.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/brush_values.h"
#include "tavolin/brushes/variant_files.h"
#include "tavolin/cloning/underpainting.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/commands/command_row.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/engine/paper_grain.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/object_registry.h"
#include "tavolin/materials/current_gradation.h"
#include "tavolin/materials/current_pattern.h"
#include "tavolin/materials/fill_source.h"
#include "tavolin/materials/gradient_library.h"
#include "tavolin/materials/image_portfolio.h"
#include "tavolin/materials/library_items.h"
#include "tavolin/materials/material_libraries.h"
#include "tavolin/materials/nozzle.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/materials/paper_script.h"
#include "tavolin/materials/path_library.h"
#include "tavolin/materials/weave.h"
#include "tavolin/materials/weave_library.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/views/current_document.h"
#include "tests/end_to_end/replay/own_materials.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstring>

namespace
{

// What a hand may leave in any palette.
class AnyValue : public palette_obj
{
public:
    explicit AnyValue(std::mt19937& random)
        : m_fixed(Fixed(random() % (random() % 2 ? 0x18000 : 0x400000))),
          m_choice(int16_t(random() % 9)),
          m_on(random() % 2)
    {
    }
    bool HasFixedValue() const override { return true; }
    bool HasShortValue() const override { return true; }
    bool HasStateValue() const override { return true; }
    Fixed GetFixedValue() const override { return m_fixed; }
    int16_t GetShortValue() const override { return m_choice; }
    bool GetState() const override { return m_on; }

private:
    const Fixed m_fixed;
    const int16_t m_choice;
    const bool m_on;
};

} // namespace

RandomSteps::RandomSteps(Chance& chance, MemoryScreen& screen, const Options& options)
    : m_chance(chance), m_screen(screen), m_options(options), m_longer(chance, screen, *this)
{
}

void RandomSteps::Begin()
{
    m_library = current_brush().library;
}

void RandomSteps::Say(const std::string& what)
{
    m_last = what;
    std::fprintf(stderr, "%d %s\n", m_left, what.c_str());
}

void RandomSteps::Choose()
{
    switch (m_chance.Below(9)) {
    case 0:
    case 1:
        Say("own brush");
        select_library_category_variant(own::brush, false);
        take_up_brush();
        break;
    case 2: {
        const std::vector<std::string> categories = list_brush_categories(m_library);
        const std::string category = any_of(categories, m_chance.Below(1000));
        const std::vector<std::string> all = list_brush_variants(m_library, category);
        const BrushName name = {m_library, category, any_of(all, m_chance.Below(1000))};
        BrushVariant wanted;
        if (!read_default_variant_definition(name, wanted) || wanted.clone_sample || !wanted.identifier.empty() ||
            category.find("Clon") != category.npos || category.find("Liquid") != category.npos)
            break;
        Say("brush " + name.category + "/" + name.variant);
        select_library_category_variant(name, false);
        take_up_brush();
        break;
    }
    case 3: {
        const std::vector<std::string> names = paper_names();
        const std::string name =
            m_chance.Below(2) && m_options.has_own ? own::paper : any_of(names, m_chance.Below(1000));
        Say("paper " + name);
        select_paper(name);
        set_paper_contrast(0x10000 + m_chance.Below(0x10000));
        reload_paper();
        record_paper_control(PaperControl::Contrast);
        break;
    }
    case 4: {
        const std::vector<std::string> names = gradient_names();
        Say("gradient");
        select_gradation_by_name(m_chance.Below(2) && m_options.has_own ? own::gradient
                                                                        : any_of(names, m_chance.Below(1000)));
        break;
    }
    case 5: {
        const std::vector<LibraryItemPlace> items = list_material_items(MaterialKind::Patterns);
        const LibraryItemPlace& item = any_of(items, m_chance.Below(1000));
        Say("pattern " + item.name);
        select_pattern_entry(item);
        break;
    }
    case 6: {
        const std::vector<LibraryItemPlace> items = list_material_items(MaterialKind::Nozzles);
        const LibraryItemPlace item = any_of(items, m_chance.Below(1000));
        Say("nozzle " + item.name);
        select_nozzle_entry(item);
        break;
    }
    case 7: {
        const std::vector<std::string> names = weave_names();
        Say("weave");
        select_weave(m_chance.Below(2) && m_options.has_own ? own::weave : any_of(names, m_chance.Below(1000)));
        break;
    }
    default:
        Say("colours, size");
        set_main_and_additional_colors(uint32_t(m_chance.Below(0x1000000)), uint32_t(m_chance.Below(0x1000000)));
        record_current_colors();
        set_brush_radius(2 + float(m_chance.Below(3000)) / 97);
        commit_brush_radius();
    }
}

void RandomSteps::AnyCommand()
{
    static constexpr std::string_view menus[] = {
        "MenuCanvas|",      "MenuEdit|",   "MenuEffects|", "MenuSurfaceControl|", "MenuTonalControl|", "MenuFocus|",
        "MenuOrientation|", "MenuLayers|", "MenuSelect|",  "MenuModify|",         "MenuShapes|",       "MenuMasksPal|"};
    static constexpr const char* without_record[] = {"CM_", "Color_Management", "Undo", "Fade",
                                                     "Pref"}; // or with steps of ours
    std::vector<const CommandTableRow*> possible;
    for (const CommandRows& rows : command_rows())
        for (const CommandTableRow& row : rows)
            if (std::ranges::any_of(menus, [&](auto menu) { return std::string_view(row.key).starts_with(menu); }) &&
                std::ranges::none_of(without_record, [&](auto part) { return std::strstr(row.key, part); }) &&
                row.State().enabled)
                possible.push_back(&row);
    const CommandTableRow& row = *any_of(possible, m_chance.Below(1000));
    Say(std::string("command ") + row.key);
    ExecuteCommandByKey(row.key);
}

POINT RandomSteps::OnPoint(canvas& document) // of a shape
{
    std::vector<TNxPoint> places;
    for_each_shape_in(document, [&](shape& drawn) {
        for_each_outline(drawn, [&](const shape& outline) {
            for (const ShapePoint& point : outline.points)
                for (const TNxPoint place : {point.anchor, point.anchor, point.c1, point.c2})
                    places.push_back(place);
        });
    });
    const TNxPoint place = places.empty() ? TNxPoint{m_chance.Below(400) * 65536, m_chance.Below(300) * 65536}
                                          : any_of(places, m_chance.Below(100000));
    const Point point = document.PictureToWindowPoint({int16_t(place.y >> 16), int16_t(place.x >> 16)});
    POINT at = {point.h, point.v};
    ClientToScreen(document.window->native, &at);
    return at;
}

template <class Input>
void RandomSteps::WithModifier(Input&& input)
{
    const int key = std::array{0, 0, 0, VK_SHIFT, VK_SHIFT, VK_CONTROL, VK_MENU}[size_t(m_chance.Below(7))];
    if (key)
        m_screen.PressKey(key);
    input();
    if (key) {
        m_screen.ReleaseKey(key);
        std::fprintf(stderr, "   with modifier %d\n", key);
    }
}

void RandomSteps::ShapeStep(canvas& document)
{
    constexpr ToolKind tools[] = {ToolKind::ShapePen,       ToolKind::QuickCurve,    ToolKind::ShapeRectangle,
                                  ToolKind::ShapeOval,      ToolKind::Text,          ToolKind::ShapeSelection,
                                  ToolKind::ShapeSelection, ToolKind::Scissors,      ToolKind::AddPoint,
                                  ToolKind::RemovePoint,    ToolKind::ConvertPoint,  ToolKind::LayerAdjuster,
                                  ToolKind::ShapeSelection, ToolKind::ShapeSelection};
    if (int(std::distance(list_members<cruiser>(document.members).begin(),
                          list_members<cruiser>(document.members).end())) < 3) {
        new_tool(tools[m_chance.Below(4)]);
        const POINT from = OnPoint(document),
                    to = {from.x + m_chance.Below(200) - 100, from.y + m_chance.Below(200) - 100};
        Say("draw with tool " + std::to_string(int(current_tool_kind())));
        return m_screen.Drag(from, to, 3 + m_chance.Below(10));
    }
    const int choice = m_chance.Below(112);
    if (choice < 25) {
        new_tool(any_of(tools, m_chance.Below(1000)));
        Say("tool " + std::to_string(int(current_tool_kind())));
    } else if (choice < 70) {
        WithModifier([&] {
            const POINT from = OnPoint(document),
                        to = {from.x + m_chance.Below(160) - 80, from.y + m_chance.Below(160) - 80};
            const bool clicks = m_chance.Below(2);
            Say((clicks ? "click " : "drag ") + std::to_string(from.x) + ' ' + std::to_string(from.y) + " tool " +
                std::to_string(int(current_tool_kind())));
            if (clicks)
                m_screen.Click(from.x, from.y);
            else
                m_screen.Drag(from, to, 3 + m_chance.Below(10));
        });
    } else if (choice < 82) {
        constexpr int keys[] = {VK_DELETE, VK_LEFT, VK_RIGHT, VK_UP, VK_DOWN, VK_LEFT, VK_DOWN};
        const int key = any_of(keys, m_chance.Below(1000));
        Say("key " + std::to_string(key));
        m_screen.TypeKey(key);
    } else if (choice < 88) {
        Say("letters");
        if (current_tool_kind() == ToolKind::Text)
            m_screen.TypeText(L"aЯ日");
    } else if (choice < 92) {
        Say("undo");
        undo_last(false);
    } else {
        constexpr const char* commands[] = {"MenuShapes|Average_Points",
                                            "MenuShapes|Join_Endpoints",
                                            "MenuShapes|Duplicate",
                                            "MenuShapes|Make_Compound",
                                            "MenuShapes|Release_Compound",
                                            "MenuShapes|Blend",
                                            "MenuSelect|All",
                                            "MenuLayers|Group",
                                            "MenuLayers|Convert_Text_to_Shapes",
                                            "MenuLayers|Convert_To_Default_Layer",
                                            "MenuLayers|Create_Layer_Mask",
                                            "MenuLayers|Create_LM_From_Transp",
                                            "MenuLayers|Apply_Layer_Mask",
                                            "MenuLayers|Enable_Layer_Mask",
                                            "MenuMasksPal|Feather",
                                            "MenuMasksPal|Invert",
                                            "MenuLayers|Collapse",
                                            "MenuLayers|Ungroup",
                                            "MenuLayers|Lock",
                                            "MenuLayers|Drop",
                                            "MenuLayers|Duplicate_Layer",
                                            "MenuLayers|Move_Down_One_Layer",
                                            "MenuLayers|Move_to_Top",
                                            "MenuSelect|None"};
        const CommandTableRow* const command = find_command(any_of(commands, m_chance.Below(1000)));
        if (!command->State().enabled)
            return;
        Say(std::string("command ") + command->key);
        ExecuteCommandByKey(command->key);
    }
}

POINT RandomSteps::AnyPlace()
{
    canvas& document = *current_document();
    const Point point = document.PictureToWindowPoint({int16_t(m_chance.Below(400)), int16_t(m_chance.Below(500))});
    POINT at = {point.h, point.v};
    if (!m_options.longer) {
        ClientToScreen(document.window->native, &at);
        at.y = std::max(at.y, 30); // below the menus, which would wait for a choice
        return at;
    }
    RECT shown = {};
    GetClientRect(document.window->native, &shown); // the view may be enlarged
    constexpr int rulers = 30;
    at = {std::clamp<int>(at.x, rulers, shown.right - rulers), std::clamp<int>(at.y, rulers, shown.bottom - rulers)};
    ClientToScreen(document.window->native, &at);
    return at;
}

void RandomSteps::AnyTool()
{
    static constexpr std::array keys = {VK_SHIFT, VK_CONTROL, VK_MENU};
    const auto kind = ToolKind(1 + m_chance.Below(last_tool_kind));
    if (!has_tool(kind) || kind == ToolKind::Hand || kind == ToolKind::RotatePage || kind == ToolKind::Magnifier)
        return;
    new_tool(kind);
    const int key = m_chance.Below(4) ? 0 : keys[size_t(m_chance.Below(3))];
    Say("tool " + std::to_string(int(kind)) + " with key " + std::to_string(key));
    if (key)
        m_screen.PressKey(key);
    for (int i = 1 + m_chance.Below(3); i > 0; --i) {
        const POINT from = AnyPlace(), to = AnyPlace();
        if (m_chance.Below(2))
            m_screen.Drag(from, to, 5 + m_chance.Below(20));
        else
            m_screen.Click(from.x, from.y);
    }
    if (key)
        m_screen.ReleaseKey(key);
    if (kind == ToolKind::Text && !key)
        m_screen.TypeText(L"Abc");
}

void RandomSteps::AnyPaletteValue()
{
    constexpr int last_object = 500;
    for (int attempt = 0; attempt < 50; ++attempt) {
        const auto id = int16_t(m_chance.Below(last_object));
        if (!find_object_by_id(id) || id == objects::brushes_palette_menu) // which waits for a choice
            continue;
        if (id == objects::ap_script_playing) { // paints until somebody stops it
            for (int i = 0; i < 40; ++i)
                m_screen.MoveMouse(3 + i % 5, 300);
            m_screen.TypeKey(VK_ESCAPE, L"\x1B");
        }
        const AnyValue value(m_chance.random);
        Say("palette value " + std::to_string(id) + " = " + std::to_string(value.GetFixedValue()) + ", " +
            std::to_string(value.GetShortValue()) + ", " + std::to_string(value.GetState()));
        if (take_value_in_palette(id, value))
            return;
    }
}

void RandomSteps::TryUnderpainting()
{
    if (!can_prepare_underpainting()) // the palette is grey
        return;
    Underpainting& underpainting = get_underpainting();
    underpainting.Settle();
    Say("underpainting");
    switch (m_chance.Below(5)) {
    case 0:
        underpainting.values.hue = m_chance.Below(100) / 100.0 - 0.5;
        break;
    case 1:
        underpainting.values.brightness = m_chance.Below(1000) / 10.0;
        break;
    case 2:
        underpainting.values.smart_blur = m_chance.Below(100) / 100.0;
        break;
    case 3:
        underpainting.scheme = int16_t(m_chance.Below(8));
        break;
    default:
        underpainting.edge = FadedEdge(m_chance.Below(4));
    }
    underpainting.Refresh();
}

void RandomSteps::Next()
{
    --m_left;
    if (m_options.shapes && m_chance.Below(10))
        return ShapeStep(*current_document());
    if (m_options.longer && m_chance.Below(3) == 0)
        return m_longer.Next();
    const bool does_all = m_options.commands && !m_options.shapes;
    const auto place = [this] { return AnyPlace(); };
    const int choice = m_chance.Below(100);
    if (does_all && choice % 4 == 0)
        return AnyCommand();
    if (does_all && choice % 4 == 1)
        return AnyTool();
    if (does_all && choice % 8 == 2)
        return AnyPaletteValue();
    if (does_all && choice % 16 == 3)
        return TryUnderpainting();
    if (choice < 35) {
        Choose();
    } else if (choice < 70) {
        new_tool(ToolKind::Brush);
        const POINT from = place(), to = place();
        Say("stroke");
        m_screen.Drag(from, to, 5 + m_chance.Below(20));
    } else if (choice < 76) {
        constexpr FillSource sources[] = {FillSource::Colour, FillSource::Gradation, FillSource::CloneSource,
                                          FillSource::Weave};
        new_tool(ToolKind::PaintBucket);
        choose_fill_source(sources[m_chance.Below(4)]);
        const POINT at = place();
        Say("fill with " + std::to_string(int(fill_source())));
        m_screen.Click(at.x, at.y);
    } else if (choice < 79) {
        Say("image");
        place_portfolio_item(own::image);
    } else if (choice < 82) {
        Say("selection");
        choose_library_path(own::selection);
    } else if (choice < 85) {
        Say("deselect");
        ExecuteCommandByKey("MenuSelect|None");
    } else if (choice < 88) {
        Say("undo");
        ExecuteCommandByKey("MenuEdit|Undo"); // which finishes a transform
    } else if (choice < 89) {
        Say("redo");
        redo_last();
    } else if (choice < 91) {
        Say("new layer");
        ExecuteCommandByKey("MenuLayers|New_Layer");
    } else if (choice < 93) {
        Say("drop all");
        ExecuteCommandByKey("MenuLayers|Drop_All");
    } else {
        Say("other materials");
        make_own_materials(m_chance);
    }
}
