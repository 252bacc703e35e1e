// Paints with materials of one's own, records that, and plays it in another home, where others have their names.
//
// usage: replay record SEED STEPS FILE     writes FILE.script and FILE.pixels
//        replay play SEED STEPS FILE       tells on stderr what differs; SEED 0: a home without materials of its own
//
// With REPLAY_COMMANDS=1 commands of the menus, all tools and values of palettes are among the steps, and whoever plays
// has worked on another picture before. With REPLAY_SHAPES=1 it draws shapes and texts and changes them by tools and
// keys. HOME and the XDG folders tell which home it is.

#include "platform/screen/memory_screen.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/input.h"
#include "platform/windows/window.h"
#include "riplib/picture_database.h"
#include "tavolin/app/startup/process_entry.h"
#include "tavolin/brushes/applied_brush.h"
#include "tavolin/brushes/brush_dab.h"
#include "tavolin/brushes/brush_folders.h"
#include "tavolin/brushes/brush_images.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/variant_files.h"
#include "tavolin/cloning/clone_source.h"
#include "tavolin/cloning/underpainting.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/commands/command_row.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/fills/fill_source.h"
#include "tavolin/fills/paint_bucket.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/object_registry.h"
#include "tavolin/materials/current_gradation.h"
#include "tavolin/materials/current_pattern.h"
#include "tavolin/materials/gradient_library.h"
#include "tavolin/materials/image_portfolio.h"
#include "tavolin/materials/library_items.h"
#include "tavolin/materials/material_libraries.h"
#include "tavolin/materials/nozzle.h"
#include "tavolin/materials/paper_grain.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/materials/paper_script.h"
#include "tavolin/materials/path_library.h"
#include "tavolin/materials/path_library_script.h"
#include "tavolin/materials/resource_library.h"
#include "tavolin/materials/weave.h"
#include "tavolin/materials/weave_library.h"
#include "tavolin/painting/brush_tracking.h"
#include "tavolin/painting/brush_values.h"
#include "tavolin/painting/engine_state.h"
#include "tavolin/scripts/held_records.h"
#include "tavolin/scripts/recordings.h"
#include "tavolin/scripts/script_files.h"
#include "tavolin/scripts/script_items.h"
#include "tavolin/scripts/script_libraries.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_storage.h"
#include "tavolin/selection/magic_wand.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/shapes/shape_attributes.h"
#include "tavolin/shapes/shape_outline.h"
#include "tavolin/shapes/shape_preferences.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/event_loop.h"
#include "tavolin/views/current_document.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <random>
#include <sstream>

namespace
{

const std::string paper = "Бумага 紙", gradient = "Закат 夕焼け", pattern = "Узор 模様", weave = "Ткань 布",
                  nozzle = "Листья 葉", image = "Картинка 絵", selection = "Звезда 星";
const BrushName brush = {"Мои 筆 Brushes", "Мазки 塗り", "Кисть 筆"};

std::string picture_of(canvas& document)
{
    std::string pixels;
    std::vector<uint32_t> row(size_t(document.width));
    reset_impasto_row_cache();
    for (int v = 0; v < document.height; ++v) {
        composite_row(&document, v, 0, document.width, row.data());
        pixels.append(reinterpret_cast<const char*>(row.data()), row.size() * 4);
    }
    return pixels;
}

// What does not show, and what comes later works on.
std::string stack_of(canvas& document)
{
    std::ostringstream told;
    const auto tell = [&told](const Rect& r) {
        told << ' ' << r.left << ' ' << r.top << ' ' << r.right << ' ' << r.bottom;
    };
    told << "undo " << document.history.undo.size() << " selection " << document.selection_active;
    if (document.selection_active)
        tell(document.mask_bounds);
    for_each_layer_and_group_in(document, [&](cruiser& object) {
        told << "\nkind " << int(object.type) << (&object == document.current_layer ? " current" : "")
             << (object.IsHidden() ? " hidden" : "") << (object.layer_mask ? " masked" : "");
        if (const auto* const image = dynamic_cast<const layer*>(&object)) {
            int painted = 0;
            std::vector<uint32_t> row(size_t(image->width));
            for (int v = 0; v < image->height; ++v) {
                image->pixels->pb_get(v, 0, image->width, row.data());
                painted += int(std::ranges::count_if(row, [](uint32_t pixel) { return pixel >> 24 != 255; }));
            }
            told << " pixels " << painted;
        }
        tell(object.bounds);
    });
    return told.str();
}

// What a hand may leave in any palette.
class AnyValue : public palette_obj
{
public:
    explicit AnyValue(std::mt19937& random)
        : fixed(Fixed(random() % (random() % 2 ? 0x18000 : 0x400000))), choice(int16_t(random() % 9)), on(random() % 2)
    {
    }
    bool HasFixedValue() const override { return true; }
    bool HasShortValue() const override { return true; }
    bool HasStateValue() const override { return true; }
    Fixed GetFixedValue() const override { return fixed; }
    int16_t GetShortValue() const override { return choice; }
    bool GetState() const override { return on; }

private:
    const Fixed fixed;
    const int16_t choice;
    const bool on;
};

class Replay
{
public:
    Replay(bool records, uint32_t seed, int steps, std::string file)
        : records(records), has_own(seed != 0), random(seed), steps(steps), file(std::move(file)), screen(1280, 800)
    {
        screen.SetPace(10);
        screen.WhenWaiting([this] { return Act(); });
    }

private:
    int Below(int limit) { return int(random() % uint32_t(limit)); }

    template <class Work>
    void Do(Work&& work)
    {
        EventRecord nothing = {};
        GetMouse(&nothing.where);
        LocalToGlobal(&nothing.where);
        MainDispatcher::Instance().DispatchEvent(nothing, nullptr);
        work();
    }

    bool Act()
    {
        if (!loop_is_waiting()) {
            screen.Advance(16);
            if (++turns > (phase == 0 || commands ? 20 : 200)) {
                if (phase != 0 && !commands)
                    std::fprintf(stderr, "!! waits after %s\n", last.c_str());
                screen.SavePng("waits.png");
                screen.TypeKey(phase == 0 ? VK_ESCAPE : VK_RETURN, phase == 0 ? L"\x1B" : L"\r");
                turns = 0;
            } else {
                screen.MoveMouse(3 + turns % 5, 300);
            }
            return true;
        }
        turns = 0;
        if (is_script_playing())
            return false;
        if (phase == 0 && ++starting < 60) { // the program welcomes the painter
            screen.Advance(200);
            if (starting % 20 == 0)
                screen.TypeKey(VK_ESCAPE, L"\x1B");
            screen.MoveMouse(3 + starting % 5, 300);
        } else if (phase == 0) {
            ++phase;
            Do([this] { Begin(); });
        } else if (phase == 1 && steps-- > 0 && current_document()) {
            Do([this] { Step(); });
        } else if (phase == 1) {
            Do([this] { records ? new_tool(ToolKind::Brush) : Play(); }); // with it ends what has just begun
            ++phase;
        } else {
            Do([this] { End(); });
            std::_Exit(0); // nobody asks what to save
        }
        return true;
    }

    // --- Materials, different ones each time under the same names

    void MakePaper()
    {
        const int side = 8 + Below(30);
        PaperTexture made = {side, side, false, {}};
        for (int i = 0; i < side * side; ++i)
            made.pixels.push_back(uint8_t(Below(256)));
        add_paper_to_library(made, paper, true);
    }
    void MakeGradient()
    {
        Gradation made;
        for (int i = 0; i < 20; ++i)
            made.colours.push_back(uint32_t(Below(0x1000000)));
        ResourceLibrary::Find(LibraryKind::Gradients)->Write(gradient, write_gradation(made));
    }
    owned_cruiser<layer> Tile(int height, int width)
    {
        owned_cruiser<layer> tile(new_layer(height, width, 0));
        tile->bounds = tile->Whole();
        tile->masking_on = true;
        std::vector<uint32_t> row(size_t(width), 0);
        for (int v = 0; v < height; ++v) {
            for (uint32_t& pixel : row)
                pixel = uint32_t(Below(0x1000000)) & 0xF0F0F0;
            tile->pixels->pb_put(v, 0, width, row.data());
        }
        return tile;
    }
    void MakePattern()
    {
        const owned_cruiser<layer> tile = Tile(20 + Below(50), 20 + Below(50));
        set_wrap_shift(*tile, WrapKind::ShiftedRows, 0x5000);
        save_library_item(*material_libraries(MaterialKind::Patterns).user, *tile, pattern);
    }
    void MakeNozzle()
    {
        const StructuredCloneParams cells = {.width = 20, .height = 20, .rank_counts = {6, 1, 1}, .rank_dimensions = 1};
        save_library_item(*material_libraries(MaterialKind::Nozzles).user, *Tile(40, 60), nozzle, &cells);
    }
    void MakeImage() { store_in_image_portfolio(*Tile(30 + Below(50), 40), image); }
    void MakeWeave()
    {
        WeavingDraft draft;
        draft.warp = {1 + Below(5), 1, "12", "R"};
        draft.weft = {1 + Below(5), 0, "12", "B"};
        draft.lifted[0][0] = draft.lifted[1][1] = true;
        draft.color_symbols = "RB";
        draft.colors = {uint32_t(Below(0x1000000)), uint32_t(Below(0x1000000))};
        ResourceLibrary::Find(LibraryKind::Weaves)->Write(weave, write_weaving_draft(draft));
    }
    void MakeSelection()
    {
        std::vector<uint32_t> points;
        for (int i = 0; i < 5; ++i)
            for (int j = 0; j < 2; ++j)
                points.push_back(uint32_t(Below(250) << 16));
        add_library_path(selection, points);
    }
    void MakeBrush(const BrushName& name)
    {
        BrushVariant made = current_variant();
        const std::vector<std::string> categories = list_brush_categories(current_brush().library);
        for (int attempt = 0; attempt < 20; ++attempt) {
            const std::string category = categories[size_t(Below(int(categories.size())))];
            const std::vector<std::string> all = list_brush_variants(current_brush().library, category);
            if (!all.empty() &&
                read_default_variant_definition(
                    {current_brush().library, category, all[size_t(Below(int(all.size())))]}, made) &&
                !made.clone_sample && made.identifier.empty() &&
                made.dab_type != DabType::Captured) // which needs a picture beside it
                break;
        }
        std::fprintf(stderr, "  own brush is like %s, method %d, dab %d\n", made.variant_name.c_str(),
                     int(made.pen_type), int(made.dab_type));
        made.radius = 3 + float(Below(200)) / 7;
        made.opacity = 0.3f + float(Below(70)) / 100;
        made.velocity_bias = float(Below(10)) / 10;
        made.variant_name = name.variant;
        std::error_code error;
        std::filesystem::create_directories(category_folder(name.library, name.category, BrushRoot::User), error);
        write_variant_definition(made, variant_file(name, VariantFile::Definition, BrushRoot::User));
        forget_variant_changes(name);
        constexpr int side = 30;
        write_jpeg_file(category_icon_file(name.library, name.category, BrushRoot::User),
                        {side, side, std::vector<uint32_t>(side * side)});
    }
    void MakeAll()
    {
        MakePaper();
        MakeGradient();
        MakePattern();
        MakeNozzle();
        MakeImage();
        MakeWeave();
        MakeSelection();
        MakeBrush(brush);
    }

    static void OpenPicture()
    {
        NewDocument wanted;
        wanted.width = 500;
        wanted.height = 400;
        open_new_document(wanted);
    }

    void Begin()
    {
        OpenPicture();
        library = current_brush().library;
        if (commands && has_own) { // each hand has its own pace
            BrushTrackingSettings hand = brush_tracking_get();
            hand.velocity_scale = 0x4000 + Below(0x10000);
            hand.velocity_power = 0x4000 + Below(0x18000);
            brush_tracking_apply(hand);
        }
        if (has_own)
            MakeAll();
        if (records) {
            for (int i = 0; i < 5; ++i) // what is in hand is no default
                Choose();
            write_held_records();
            recording = record_script_start(true);
            if (!recording)
                std::fprintf(stderr, "!! no recording\n");
            return;
        }
        if (has_own)
            for (int i = 0; i < 5; ++i)
                Choose();
        if (!works_before)
            steps = 0;
    }

    void Play()
    {
        if (works_before) // on a picture that stays open
            OpenPicture();
        if (works_before && Below(3) == 0) {
            Say("tries an underpainting");
            get_underpainting().values.brightness = 20;
            get_underpainting().Refresh();
        }
        before = State();
        std::ifstream in(file + ".script", std::ios::binary);
        ScriptBytes bytes{std::istreambuf_iterator<char>(in), {}};
        last = "playing";
        if (!playback_start(read_script_bytes(std::move(bytes)), PlaybackMode::Script))
            std::fprintf(stderr, "!! does not begin\n");
    }

    void End()
    {
        std::string told = "layers:";
        for_each_layer_and_group_in(*current_document(), [&](const cruiser& item) {
            told += " " + std::to_string(int(item.type)) + " " + item.name.GetUTF8() + (item.selected ? "*" : "") +
                    (current_document()->current_layer == &item ? "!" : "");
        });
        told += "\nlayers, points:";
        for_each_shape_in(*current_document(), [&](shape& drawn) {
            told += " |";
            for (const shape_point& point : drawn.points)
                for (const TNxPoint place : {point.anchor, point.c1, point.c2})
                    told += " " + std::to_string(place.x >> 16) + "," + std::to_string(place.y >> 16);
        });
        told += "\nsteps:";
        for (const auto& step : current_document()->history.undo)
            told += " " + std::to_string(step->name_id);
        std::fprintf(stderr, "%s\n", told.c_str());
        if (records) {
            write_held_records();
            session_finish(*recording);
            const ScriptBytes bytes = all_bytes_of(*open_script(recording->storage->Stored()));
            std::ofstream(file + ".script", std::ios::binary)
                .write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
            script_export_text(*open_script(recording->storage->Stored()), 0, {file.begin(), file.end()});
            std::ofstream(file + ".pixels", std::ios::binary) << picture_of(*current_document());
            std::ofstream(file + ".stack") << stack_of(*current_document());
            recording.reset();
            screen.SavePng(file + ".recorded.png");
            return;
        }
        const std::string now = picture_of(*current_document());
        std::ifstream in(file + ".pixels", std::ios::binary);
        const std::string painted{std::istreambuf_iterator<char>(in), {}};
        size_t differences = 0;
        for (size_t i = 0; i < std::min(now.size(), painted.size()); i += 4)
            differences += now.compare(i, 3, painted, i, 3) != 0;
        std::fprintf(stderr, "%s: %zu pixels differ of %zu\n", file.c_str(), differences, painted.size() / 4);
        std::ifstream stack(file + ".stack");
        const std::string made{std::istreambuf_iterator<char>(stack), {}}, got = stack_of(*current_document());
        if (made != got)
            std::fprintf(stderr, "!! stack\n%s\nplayed as\n%s\n", made.c_str(), got.c_str());
        if (const std::string after = State(); after != before)
            std::fprintf(stderr, "!! state\n%s\nbecame\n%s\n", before.c_str(), after.c_str());
        screen.SavePng(file + ".played.png");
    }

    // What belongs to the painter.
    std::string State() const
    {
        std::ostringstream told;
        const PaperRecord& grain = get_current_paper();
        told << "brush " << current_brush().library << '/' << current_brush().category << '/' << current_brush().variant
             << ' ' << brush_radius() << ' ' << current_variant().opacity << " damping " << current_variant().damping
             << "\ncolours " << current_colors().main.rgb << ' ' << current_colors().additional.rgb << "\npaper "
             << grain.name << ' ' << grain.scale << ' ' << grain.contrast << ' ' << grain.brightness << ' '
             << grain.inverted << "\ngradient " << current_gradation_name() << " weave " << current_weave()
             << "\npattern " << get_current_pattern_name() << ' ' << get_pattern_scale() << ' '
             << get_pattern_offset_fraction() << " source " << (clone_points().clone_source != nullptr) << ' '
             << (clone_points().clone_source == get_current_pattern()) << "\nnozzle " << get_current_nozzle_name()
             << ' ' << get_nozzle_scale() << "\nwand " << wand_options().tolerance << ' ' << wand_options().feather
             << ' ' << wand_options().smooth_edges << wand_options().contiguous << " bucket "
             << bucket_options().tolerance << ' ' << bucket_options().feather << ' ' << bucket_options().smooth_edges
             << bucket_options().between_lines << " shapes " << look_of_shape(default_shape()).stroke_colour << ' '
             << look_of_shape(default_shape()).fill_colour << ' ' << look_of_shape(default_shape()).stroke_width << ' '
             << look_of_shape(default_shape()).filled << look_of_shape(default_shape()).stroked
             << shape_preferences().fill_closed << shape_preferences().stroke_open << " selects "
             << int(usual_selection_mode()) << int(usual_wand_selection_mode()) << "\nfill " << int(fill_source())
             << " tool " << int(current_tool_kind()) << "\nportfolio " << to_narrow(portfolio_library()->GetPath())
             << " selections " << path_library_name() << " gradients "
             << ResourceLibrary::Find(LibraryKind::Gradients)->Name() << " weaves "
             << ResourceLibrary::Find(LibraryKind::Weaves)->Name() << " categories";
        for (const std::string& category : list_brush_categories(library))
            told << ' ' << read_category_data(library, category);
        return told.str();
    }
    static std::string to_narrow(const std::wstring& text) { return std::string(text.begin(), text.end()); }

    template <class Names>
    static auto& AnyOf(Names& names, int index)
    {
        return names[size_t(index) % std::size(names)];
    }

    void Say(const std::string& what)
    {
        last = what;
        std::fprintf(stderr, "%d %s\n", steps, what.c_str());
    }

    void Choose()
    {
        switch (Below(9)) {
        case 0:
        case 1:
            Say("own brush");
            select_library_category_variant(brush, false);
            take_up_brush();
            break;
        case 2: {
            const std::vector<std::string> categories = list_brush_categories(library);
            const std::string category = AnyOf(categories, Below(1000));
            const std::vector<std::string> all = list_brush_variants(library, category);
            const BrushName name = {library, category, AnyOf(all, Below(1000))};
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
            const std::string name = Below(2) && has_own ? paper : AnyOf(names, Below(1000));
            Say("paper " + name);
            select_paper(name);
            set_paper_contrast(0x10000 + Below(0x10000));
            reload_paper();
            record_paper_control(PaperControl::Contrast);
            break;
        }
        case 4: {
            const std::vector<std::string> names = gradient_names();
            Say("gradient");
            select_gradation_by_name(Below(2) && has_own ? gradient : AnyOf(names, Below(1000)));
            break;
        }
        case 5: {
            const std::vector<library_item_place> items = list_material_items(MaterialKind::Patterns);
            const library_item_place& item = AnyOf(items, Below(1000));
            Say("pattern " + item.name);
            select_pattern_entry(item);
            break;
        }
        case 6: {
            const std::vector<library_item_place> items = list_material_items(MaterialKind::Nozzles);
            const library_item_place item = AnyOf(items, Below(1000));
            Say("nozzle " + item.name);
            select_nozzle_entry(item);
            break;
        }
        case 7: {
            const std::vector<std::string> names = weave_names();
            Say("weave");
            select_weave(Below(2) && has_own ? weave : AnyOf(names, Below(1000)));
            break;
        }
        default:
            Say("colours, size");
            set_main_and_additional_colors(uint32_t(Below(0x1000000)), uint32_t(Below(0x1000000)));
            record_current_colors();
            set_brush_radius(2 + float(Below(3000)) / 97);
            commit_brush_radius();
        }
    }

    void AnyCommand()
    {
        static constexpr std::string_view menus[] = {"MenuCanvas|",         "MenuEdit|",         "MenuEffects|",
                                                     "MenuSurfaceControl|", "MenuTonalControl|", "MenuFocus|",
                                                     "MenuOrientation|",    "MenuLayers|",       "MenuSelect|",
                                                     "MenuModify|",         "MenuShapes|",       "MenuMasksPal|"};
        static constexpr const char* without_record[] = {"Match_Palette", "CM_",  "Color_Management",
                                                         "Undo",          "Fade", "Pref"}; // or with steps of ours
        std::vector<const CommandTableRow*> possible;
        for (const CommandRows& rows : command_rows())
            for (const CommandTableRow& row : rows)
                if (std::ranges::any_of(menus,
                                        [&](auto menu) { return std::string_view(row.key).starts_with(menu); }) &&
                    std::ranges::none_of(without_record, [&](auto part) { return std::strstr(row.key, part); }) &&
                    row.State().enabled)
                    possible.push_back(&row);
        const CommandTableRow& row = *AnyOf(possible, Below(1000));
        Say(std::string("command ") + row.key);
        ExecuteCommandByKey(row.key);
    }

    POINT OnPoint(canvas& document) // of a shape
    {
        std::vector<TNxPoint> places;
        for_each_shape_in(document, [&](shape& drawn) {
            for_each_outline(drawn, [&](const shape& outline) {
                for (const shape_point& point : outline.points)
                    for (const TNxPoint place : {point.anchor, point.anchor, point.c1, point.c2})
                        places.push_back(place);
            });
        });
        const TNxPoint place =
            places.empty() ? TNxPoint{Below(400) * 65536, Below(300) * 65536} : AnyOf(places, Below(100000));
        const Point point = document.PictureToWindowPoint({int16_t(place.y >> 16), int16_t(place.x >> 16)});
        POINT at = {point.h, point.v};
        ClientToScreen(document.window->native, &at);
        return at;
    }

    template <class Input>
    void WithModifier(Input&& input)
    {
        const int key = std::array{0, 0, 0, VK_SHIFT, VK_SHIFT, VK_CONTROL, VK_MENU}[size_t(Below(7))];
        if (key)
            screen.PressKey(key);
        input();
        if (key) {
            screen.ReleaseKey(key);
            std::fprintf(stderr, "   with modifier %d\n", key);
        }
    }

    void ShapeStep(canvas& document)
    {
        constexpr ToolKind tools[] = {ToolKind::ShapePen,       ToolKind::QuickCurve,    ToolKind::ShapeRectangle,
                                      ToolKind::ShapeOval,      ToolKind::Text,          ToolKind::ShapeSelection,
                                      ToolKind::ShapeSelection, ToolKind::Scissors,      ToolKind::AddPoint,
                                      ToolKind::RemovePoint,    ToolKind::ConvertPoint,  ToolKind::LayerAdjuster,
                                      ToolKind::ShapeSelection, ToolKind::ShapeSelection};
        if (int(std::distance(list_members<cruiser>(document.members).begin(),
                              list_members<cruiser>(document.members).end())) < 3) {
            new_tool(tools[Below(4)]);
            const POINT from = OnPoint(document), to = {from.x + Below(200) - 100, from.y + Below(200) - 100};
            Say("draw with tool " + std::to_string(int(current_tool_kind())));
            return screen.Drag(from, to, 3 + Below(10));
        }
        const int choice = Below(112);
        if (choice < 25) {
            new_tool(AnyOf(tools, Below(1000)));
            Say("tool " + std::to_string(int(current_tool_kind())));
        } else if (choice < 70) {
            WithModifier([&] {
                const POINT from = OnPoint(document), to = {from.x + Below(160) - 80, from.y + Below(160) - 80};
                const bool clicks = Below(2);
                Say((clicks ? "click " : "drag ") + std::to_string(from.x) + ' ' + std::to_string(from.y) + " tool " +
                    std::to_string(int(current_tool_kind())));
                if (clicks)
                    screen.Click(from.x, from.y);
                else
                    screen.Drag(from, to, 3 + Below(10));
            });
        } else if (choice < 82) {
            constexpr int keys[] = {VK_DELETE, VK_LEFT, VK_RIGHT, VK_UP, VK_DOWN, VK_LEFT, VK_DOWN};
            const int key = AnyOf(keys, Below(1000));
            Say("key " + std::to_string(key));
            screen.TypeKey(key);
        } else if (choice < 88) {
            Say("letters");
            if (current_tool_kind() == ToolKind::Text)
                screen.TypeText(L"aЯ日");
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
            const CommandTableRow* const command = find_command(AnyOf(commands, Below(1000)));
            if (!command->State().enabled)
                return;
            Say(std::string("command ") + command->key);
            ExecuteCommandByKey(command->key);
        }
    }

    POINT AnyPlace()
    {
        canvas& document = *current_document();
        const Point point = document.PictureToWindowPoint({int16_t(Below(400)), int16_t(Below(500))});
        POINT at = {point.h, point.v};
        ClientToScreen(document.window->native, &at);
        at.y = std::max(at.y, 30); // below the menus, which would wait for a choice
        return at;
    }

    void AnyTool()
    {
        static constexpr std::array keys = {VK_SHIFT, VK_CONTROL, VK_MENU};
        const auto kind = ToolKind(1 + Below(last_tool_kind));
        if (!has_tool(kind) || kind == ToolKind::Hand || kind == ToolKind::RotatePage || kind == ToolKind::Magnifier)
            return;
        new_tool(kind);
        const int key = Below(4) ? 0 : keys[size_t(Below(3))];
        Say("tool " + std::to_string(int(kind)) + " with key " + std::to_string(key));
        if (key)
            screen.PressKey(key);
        for (int i = 1 + Below(3); i > 0; --i) {
            const POINT from = AnyPlace(), to = AnyPlace();
            if (Below(2))
                screen.Drag(from, to, 5 + Below(20));
            else
                screen.Click(from.x, from.y);
        }
        if (key)
            screen.ReleaseKey(key);
        if (kind == ToolKind::Text && !key)
            screen.TypeText(L"Abc");
    }

    void AnyPaletteValue()
    {
        constexpr int last_object = 500;
        for (int attempt = 0; attempt < 50; ++attempt) {
            const auto id = int16_t(Below(last_object));
            if (!find_object_by_id(id) || id == objects::brushes_palette_menu) // which waits for a choice
                continue;
            const AnyValue value(random);
            Say("palette value " + std::to_string(id) + " = " + std::to_string(value.GetFixedValue()) + ", " +
                std::to_string(value.GetShortValue()) + ", " + std::to_string(value.GetState()));
            if (take_value_in_palette(id, value))
                return;
        }
    }

    void TryUnderpainting()
    {
        if (!can_prepare_underpainting()) // the palette is grey
            return;
        Underpainting& underpainting = get_underpainting();
        underpainting.Settle();
        Say("underpainting");
        switch (Below(5)) {
        case 0:
            underpainting.values.hue = Below(100) / 100.0 - 0.5;
            break;
        case 1:
            underpainting.values.brightness = Below(1000) / 10.0;
            break;
        case 2:
            underpainting.values.smart_blur = Below(100) / 100.0;
            break;
        case 3:
            underpainting.scheme = int16_t(Below(8));
            break;
        default:
            underpainting.edge = FadedEdge(Below(4));
        }
        underpainting.Refresh();
    }

    void Step()
    {
        if (shapes && Below(10))
            return ShapeStep(*current_document());
        const bool does_all = commands && !shapes;
        const auto place = [this] { return AnyPlace(); };
        const int choice = Below(100);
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
            screen.Drag(from, to, 5 + Below(20));
        } else if (choice < 76) {
            constexpr FillSource sources[] = {FillSource::Colour, FillSource::Gradation, FillSource::CloneSource,
                                              FillSource::Weave};
            new_tool(ToolKind::PaintBucket);
            choose_fill_source(sources[Below(4)]);
            const POINT at = place();
            Say("fill with " + std::to_string(int(fill_source())));
            screen.Click(at.x, at.y);
        } else if (choice < 79) {
            Say("image");
            place_portfolio_item(image);
        } else if (choice < 82) {
            Say("selection");
            choose_library_path(selection);
        } else if (choice < 85) {
            Say("deselect");
            ExecuteCommandByKey("MenuSelect|None");
        } else if (choice < 88) {
            Say("undo");
            undo_last(false);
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
            MakeAll();
        }
    }

    const bool records, has_own;
    const bool shapes = std::getenv("REPLAY_SHAPES");
    const bool commands =
        shapes || std::getenv("REPLAY_COMMANDS"); // of the menus, too; dialogs are accepted as they come
    const bool works_before = !records && commands && has_own;
    std::mt19937 random;
    int steps;
    const std::string file;
    MemoryScreen screen;
    std::unique_ptr<ScriptSession> recording;
    std::string before, last, library;
    int phase = 0, turns = 0, starting = 0;
};

} // namespace

int main(int count, char** arguments)
{
    if (count < 5)
        return 2;
    Replay replay(std::strcmp(arguments[1], "record") == 0, uint32_t(std::atoi(arguments[2])), std::atoi(arguments[3]),
                  arguments[4]);
    char name[] = "tavolin";
    char* program[] = {name, nullptr};
    run_program(1, program);
    return 0;
}
