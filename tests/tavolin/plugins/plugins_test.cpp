#include "tavolin/plugins/host/plugin_host.h"
#include "tavolin/upcalls/plugin_suites.h"

#include "platform/drawing/graphics.h"
#include "platform/toolbox/memory.h"
#include "riplib/picture_database.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/brushes/brush_kind.h"
#include "tavolin/brushes/plugin_brushes.h"
#include "tavolin/colour/profile_changes.h"
#include "tavolin/commands/registered_menus.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/plugin_layer.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/tonal/negative.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/layers/dynamic_layers.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_conversion.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/plugins/host/plugin_commands.h"
#include "tavolin/plugins/plugin_registry.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_session.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/text/text_block.h"
#include "tavolin/transforms/canvas_size.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/command_menus.h"
#include "tavolin/upcalls/ui_conditions.h"
#include "tests/tavolin/app/scratch_folder.h"
#include "tests/tavolin/colour/exchanged_profile.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/painting/painter.h"

#include <sstream>
#include <string_view>

namespace
{

namespace fs = std::filesystem;

struct Plugins : Painter {
    Plugins()
    {
        set_current_document(document);
        fs::create_directories(folder.path / "Plug-ins");
        fs::copy_file(SAMPLE_PLUGIN, folder.path / "Plug-ins/sample.so");
        folder.Write("Plug-ins/broken.so", "no library");
        LoadAllPlugins();
    }
    ~Plugins() override { end_plugins(); }

    static uint32_t ColourOf(const layer& object)
    {
        uint32_t pixel = 0;
        object.pixels->pb_get(5 - object.origin_v, 5 - object.origin_h, 1, &pixel);
        return pixel;
    }
    cruiser_plugin* MadeLayer()
    {
        EXPECT_TRUE(make_plugin_layer(*find_plugin("Sample")));
        return dynamic_cast<cruiser_plugin*>(document->current_layer);
    }

    ScratchFolder folder;
    AlertSilence silence;
};

// Of a plug-in whose layer shows what lies below it as a negative, and is a little wider each time.
int show_negative(const char* message, void* record, const SuiteTable* suites)
{
    const std::string_view asked = message;
    if (asked == "AI Startup Plug-in") {
        *static_cast<PluginDescription*>(record) = {"Negative", "", kMakesLayers | kFollowsBelow | kChangesLayer};
        return 0;
    }
    if (asked != "Plugin Floater New" && asked != "Plugin Floater Update")
        return plugin_knows_not;
    const PluginLayerRecord& made = *static_cast<PluginLayerRecord*>(record);
    static_cast<const AILayerSuite*>(suites->find("AI Layer Suite", 1))->resize(made.layer, 0, 0, 0, 10);
    const auto& below = *static_cast<const AICompositeSuite*>(suites->find("AI Composite Suite", 1));
    const auto& pictures = *static_cast<const AIPictureSuite*>(suites->find("AI Picture Suite", 1));
    int16_t height = 0, width = 0;
    pictures.size(made.document, &height, &width);
    std::vector<uint32_t> row(size_t(width), 0);
    for (int v = 0; v < height; ++v) {
        below.row(made.document, made.layer, v, 0, width, row.data());
        for (uint32_t& pixel : row)
            pixel = ~pixel & 0xFFFFFF;
        pictures.put_row(made.layer, 0, int16_t(-made.layer->origin_h), int16_t(v - made.layer->origin_v), width,
                         row.data());
    }
    return 0;
}

} // namespace

TEST_F(Plugins, AreLoadedUnlessTheyAreNone)
{
    ASSERT_EQ(plugin_list().size(), 1u);
    EXPECT_EQ(plugin_list()[0].title, L"Sample Stripes");
    EXPECT_EQ(plugin_suites().find("AI Brush Suite", 2), nullptr);
    EXPECT_EQ(find_plugin("sample"), nullptr);
}

TEST_F(Plugins, PaintWithTheirOwnMethod)
{
    Use(PlainBrush());
    ASSERT_TRUE(select_plugin_method("Sample"));
    Stroke({At(50, 50), At(150, 50)});
    EXPECT_EQ(Pixel(96, 50), 0u) << "a stripe";
    EXPECT_EQ(Pixel(100, 50), 0xFFFFFFu) << "between stripes";

    BrushVariant stored = current_variant();
    stored.pen_type = PaintMethod(first_plugin_method + 7); // its number in another session
    EXPECT_EQ(stored.identifier, "Sample");
    EXPECT_TRUE(plugin_renumber_by_identifier(stored.identifier, stored));
    EXPECT_EQ(stored.pen_type, current_variant().pen_type);
    choose_method(PaintMethod::Opacity);
    Stroke({At(50, 90), At(150, 90)});
    EXPECT_EQ(Pixel(100, 90), 0u) << "plain paint again";
}

TEST_F(Plugins, ChangeTheirLayersAsStepsOfUndo)
{
    cruiser_plugin* const made = MadeLayer();
    ASSERT_TRUE(made);
    const int width = made->width;
    EXPECT_EQ(ColourOf(*made), 0xC83232u);
    EXPECT_TRUE(change_plugin_layer(*document, *made));
    const auto* const changed = dynamic_cast<cruiser_plugin*>(document->current_layer);
    ASSERT_TRUE(changed);
    EXPECT_EQ(ColourOf(*changed), 0x3232C8u);
    EXPECT_EQ(changed->width, width + 20) << "by the plug-in itself";
}

TEST_F(Plugins, MakeTheirLayersAnewInAnotherSize)
{
    cruiser_plugin* const made = MadeLayer();
    ASSERT_TRUE(made);
    const std::vector<uint8_t> settings = made->settings;
    const int width = made->width;
    made->plugin_flags = plugin_layer_flag::fixed_size;
    EXPECT_FALSE(apply_canvas_size(*document, {0, 0, 0, 30})) << "not by the painter";
    const auto& layers = *static_cast<const AILayerSuite*>(plugin_suites().find("AI Layer Suite", 1));
    EXPECT_EQ(layers.resize(made, 0, 0, 0, 30), 0);
    EXPECT_EQ(made->width, width + 30);
    EXPECT_EQ(made->plugin_flags, plugin_layer_flag::fixed_size);
    EXPECT_EQ(ColourOf(*made), 0x32C832u);
    undo_last(false);
    EXPECT_EQ(made->width, width);
    EXPECT_EQ(made->settings, settings);
    EXPECT_EQ(layers.resize(document, 0, 0, 0, 30), plugin_parameter_error) << "not another's";
}

TEST_F(Plugins, LayersBecomeAgainWhatTheyWereMadeFrom)
{
    constexpr uint32_t colour = 0x00123456;
    layer* const original = new_layer_in_rect(document, {0, 0, 20, 20}, {.fill = clear_pixel});
    ASSERT_TRUE(original);
    original->pixels->pb_put(5 - original->origin_v, 5 - original->origin_h, 1, &colour);
    layer_content_bounds(original, true);
    cruiser_plugin* const made = MadeLayer();
    ASSERT_TRUE(made);
    EXPECT_EQ(document->members.next, document->members.prev) << "in place of the layer";
    EXPECT_NE(ColourOf(*made), colour);
    uint32_t shown = 0;
    composite_row(document, 5, 5, 1, &shown);
    EXPECT_EQ(shown & 0xFFFFFF, 0xFFFFFFu) << "the canvas, where the layer is clear";
    uint32_t mirrored = 0;
    made->pixels->pb_get(5 - made->origin_v, made->width - 6 + made->origin_h, 1, &mirrored);
    EXPECT_EQ(mirrored, colour);
    offset_layer(document, made, 4, 0);
    revert_to_original();
    ASSERT_EQ(document->current_layer->type, CruiserType::Image);
    offset_layer(document, document->current_layer, -4, 0);
    EXPECT_EQ(ColourOf(*static_cast<layer*>(document->current_layer)), colour);
    undo_last(false);
    EXPECT_EQ(document->members.next, static_cast<ListLink*>(made));
}

// Bounds of opened documents lie tight around the paint.
TEST_F(Plugins, LayersShowAllThatWasPaintedOnThem)
{
    constexpr uint32_t colour = 0x00123456;
    layer* const original = new_layer_in_rect(document, {0, 50, 20, 70}, {.fill = clear_pixel});
    ASSERT_TRUE(original);
    original->pixels->pb_put(5 - original->origin_v, 60 - original->origin_h, 1, &colour);
    layer_content_bounds(original, true);
    const int mirrored = original->width - 1 - (60 - original->origin_h) + original->origin_h;
    ASSERT_LT(mirrored, document->width) << "in sight";
    ASSERT_TRUE(MadeLayer());
    uint32_t shown = 0;
    composite_row(document, 5, mirrored, 1, &shown);
    EXPECT_EQ(shown & 0xFFFFFF, colour);
}

TEST_F(Plugins, LayersFollowWhatChangesBelowWithoutStepsOfTheirOwn)
{
    ShownPixels view(*document);
    view.Show(0x10000);
    ASSERT_TRUE(new_layer_in_rect(document, document->bounds, {.fill = 0x00FF0000}));
    const Plugin* const plugin = add_plugin(show_negative);
    ASSERT_TRUE(plugin);
    ASSERT_TRUE(make_plugin_layer(*plugin)) << "in place of the red one";
    view.Show(0x10000);
    EXPECT_EQ(view.At(100, 100) & 0xFFFFFF, 0u);

    const int width = static_cast<const layer*>(document->current_layer)->width;
    ASSERT_TRUE(set_current_layer(document, nullptr));
    const size_t steps = document->history.undo.size();
    run_negative();
    EXPECT_EQ(view.At(100, 100) & 0xFFFFFF, 0xFFFFFFu);
    EXPECT_EQ(document->history.undo.size(), steps + 1);
    EXPECT_GT(static_cast<const layer*>(static_cast<cruiser*>(document->members.next))->width, width);
    undo_last(false);
    view.Show(0x10000);
    EXPECT_EQ(view.At(100, 100) & 0xFFFFFF, 0u);
    redo_last();
    view.Show(0x10000);
    EXPECT_EQ(view.At(100, 100) & 0xFFFFFF, 0xFFFFFFu);
}

TEST_F(Plugins, LayersKeepTheColoursOfTheirOriginalInAnotherProfile)
{
    constexpr uint32_t red = 0x00FF0000, blue = 0x000000FF;
    const auto exchanged = std::make_shared<CMProfile>();
    ASSERT_TRUE(exchanged->OpenFromMemory(exchanged_profile()));
    ASSERT_TRUE(new_layer_in_rect(document, {0, 0, 20, 20}, {.fill = red}));
    ASSERT_TRUE(MadeLayer());
    ASSERT_TRUE(convert_picture_to_profile(*document, exchanged));
    revert_to_original();
    EXPECT_EQ(ColourOf(*static_cast<layer*>(document->current_layer)), blue);
    undo_last(false);
    undo_last(false);
    revert_to_original();
    EXPECT_EQ(ColourOf(*static_cast<layer*>(document->current_layer)), red);
}

TEST_F(Plugins, LayersReachAsFarAsBeforeOnceTheyAreWhatTheyWereMadeFrom)
{
    constexpr uint32_t colour = 0x00123456;
    for (const Rect& extent : {document->bounds, Rect{0, 0, 40, 60}}) {
        layer* const original = new_layer_in_rect(document, extent);
        ASSERT_TRUE(original);
        original->pixels->pb_put(5 - original->origin_v, 5 - original->origin_h, 1, &colour);
        ASSERT_TRUE(MadeLayer());
        revert_to_original();
        EXPECT_EQ(document->current_layer->bounds, extent);
        ASSERT_TRUE(MadeLayer());
        ASSERT_TRUE(apply_canvas_size(*document, {0, 0, -10, -10}));
        revert_to_original();
        EXPECT_EQ(document->current_layer->bounds,
                  (Rect{0, 0, int16_t(extent.bottom - 10), int16_t(extent.right - 10)}));
    }
}

TEST_F(Plugins, PicturesOfLayersThatWereCutHaveRoomForPaintAgain)
{
    ASSERT_TRUE(new_layer_in_rect(document, {0, 0, 20, 20}, {.fill = clear_pixel}));
    ASSERT_TRUE(MadeLayer());
    ASSERT_TRUE(apply_canvas_size(*document, {-60, -60, -60, -60}));
    revert_to_original();
    const auto& picture = static_cast<const layer&>(*document->current_layer);
    ASSERT_EQ(picture.type, CruiserType::Image);
    const Rect room = moved_rect(picture.Whole(), picture.origin_h, picture.origin_v);
    EXPECT_EQ(common_rect(room, document->bounds), document->bounds);
}

// Scripts don't know what plug-ins do, but that it can be undone.
TEST_F(Plugins, StepsOfTheirLayersAreCountedInRecordings)
{
    session_init();
    const auto recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    recorded->live = true;
    record_start_random();
    const auto& layers = *static_cast<const AILayerSuite*>(plugin_suites().find("AI Layer Suite", 1));
    EXPECT_TRUE(change_plugin_layer(*document, *MadeLayer()));
    EXPECT_EQ(layers.resize(static_cast<layer*>(document->current_layer), 0, 0, 0, 30), 0);
    convert_selected_layers();
    EXPECT_TRUE(MadeLayer()) << "of the image";
    revert_to_original();
    EXPECT_TRUE(commit_dynamic_layer(MadeLayer()));
    const size_t made = document->history.undo.size();
    recorded->live = false;
    session_finish(*recorded);
    while (!document->history.undo.empty())
        undo_last(false);
    play_script_now(session_reopen(*recorded), PlaybackMode::Script);
    EXPECT_EQ(made, 8u);
    EXPECT_EQ(document->history.undo.size(), made);
    while (!document->history.undo.empty())
        undo_last(false);
    EXPECT_TRUE(list_is_empty(&document->members));
}

TEST_F(Plugins, RecordingsBringWhatTheyMade)
{
    session_init();
    const auto recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    recorded->live = true;
    record_start_random();
    EXPECT_TRUE(change_plugin_layer(*document, *MadeLayer()));
    const uint32_t colour = ColourOf(*static_cast<layer*>(document->current_layer));
    const Rect bounds = document->current_layer->bounds;
    recorded->live = false;
    session_finish(*recorded);
    while (!document->history.undo.empty())
        undo_last(false);

    end_plugins(); // nobody has to have them
    play_script_now(session_reopen(*recorded), PlaybackMode::Script);
    const auto* const played = dynamic_cast<cruiser_plugin*>(document->current_layer);
    ASSERT_TRUE(played);
    EXPECT_EQ(ColourOf(*played), colour);
    EXPECT_EQ(played->bounds, bounds);
    EXPECT_EQ(played->plugin, "Sample");
    EXPECT_EQ(document->history.undo.size(), 2u);
}

// Undo is recorded, too, and has to find the step.
TEST_F(Plugins, RecordingsBringWhatTheirFiltersDid)
{
    session_init();
    constexpr int16_t menu_id = 902;
    const MenuHandle menu = NewMenuUnicode(menu_id, L"Effects");
    set_menu_item("MenuEffects|Plugins", {menu, menu_id});
    build_plugin_menus();
    const ShownPixels view(*document);
    layer* const above = AddLayer();
    for (const bool on_layer : {false, true}) {
        ASSERT_TRUE(set_current_layer(document, on_layer ? above : nullptr));
        const picture& target = on_layer ? *static_cast<picture*>(above) : *document;
        Stroke({At(50, 50), At(150, 50)});
        select_shape(document, Path().Ellipse({20, 20, 200, 60}), SelectionMode::Replace);
        const size_t steps = document->history.undo.size();
        const auto stroke = Pixels(target);
        const auto recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
        recorded->live = true;
        EXPECT_TRUE(choose_plugin_item(menu_id, 1));
        const auto filtered = Pixels(target);
        EXPECT_NE(filtered, stroke);
        undo_last(false);
        redo_last();
        recorded->live = false;
        session_finish(*recorded);
        undo_last(false);
        EXPECT_EQ(Pixels(target), stroke);
        play_script_now(session_reopen(*recorded), PlaybackMode::Script);
        EXPECT_EQ(Pixels(target), filtered);
        EXPECT_EQ(document->history.undo.size(), steps + 1);
        undo_last(false);
        EXPECT_EQ(Pixels(target), stroke);
    }
    unregister_menu(menu_id);
    set_menu_item("MenuEffects|Plugins", {});
    DisposeMenu(menu);
}

TEST_F(Plugins, AreOfferedWhereTheyHaveSomethingToChange)
{
    constexpr int16_t menu_id = 901;
    const MenuHandle menu = NewMenuUnicode(menu_id, L"Layers");
    set_menu_item("MenuLayers|Dynamic_Plugins", {menu, menu_id});
    build_plugin_menus();
    const int16_t chosen_before = query_ui_condition(kPluginChosen);
    EXPECT_TRUE(choose_plugin_item(menu_id, 1));
    EXPECT_EQ(document->current_layer, nullptr) << "neither a layer nor a selection";
    EXPECT_EQ(query_ui_condition(kPluginChosen), chosen_before);

    ASSERT_TRUE(new_layer_in_rect(document, {0, 0, 20, 20}, {.fill = clear_pixel}));
    EXPECT_TRUE(choose_plugin_item(menu_id, 1));
    ASSERT_TRUE(document->current_layer);
    EXPECT_EQ(document->current_layer->type, CruiserType::PlugIn);
    EXPECT_EQ(query_ui_condition(kPluginChosen), 1);
    EXPECT_EQ(query_ui_condition(kPluginCanRunAgain), 1);
    unregister_menu(menu_id);
    set_menu_item("MenuLayers|Dynamic_Plugins", {});
    DisposeMenu(menu);
}

TEST_F(Plugins, LayersComeBackWithTheirDataEvenWithoutThem)
{
    const std::vector<uint8_t> kept = MadeLayer()->settings;
    ASSERT_EQ(kept.size(), 4u);
    end_plugins();
    canvas* source = document;
    Owned<canvas> read;
    for (int generation = 0; generation < 2; ++generation) {
        std::stringstream file;
        ASSERT_EQ(write_riff_document(file, *source, {}), SaveResult::Saved);
        file.seekg(0);
        read.reset(read_riff_document(file, L"again.rif", {}));
        ASSERT_TRUE(read);
        source = read.get();
    }
    const auto* const layer = dynamic_cast<cruiser_plugin*>(static_cast<cruiser*>(read->members.next));
    ASSERT_TRUE(layer);
    EXPECT_EQ(layer->plugin, "Sample");
    EXPECT_EQ(layer->settings, kept);
    EXPECT_EQ(ColourOf(*layer), 0xC83232u);
    set_current_document(document);
}

TEST_F(Plugins, TextsOfOlderProgramsBecomeTexts)
{
    cruiser_plugin* const made = MadeLayer();
    const Owned<text_cruiser> text(new_text_layer({}, document));
    text_set_string(*text->text, "Lighthouse");
    const Handle record = write_text_record(*text->text);
    made->plugin = "VKN Dynamic Text Flo";
    made->settings.assign(*record, *record + GetHandleSize(record));
    DisposeHandle(record);
    offset_layer(document, made, 40, 30);
    const Rect place = made->bounds;

    std::stringstream file;
    ASSERT_EQ(write_riff_document(file, *document, {}), SaveResult::Saved);
    file.seekg(0);
    const Owned<canvas> read(read_riff_document(file, L"again.rif", {}));
    ASSERT_TRUE(read);
    auto* const layer = dynamic_cast<text_cruiser*>(static_cast<cruiser*>(read->members.next));
    ASSERT_TRUE(layer);
    EXPECT_EQ(std::string(text_get_string(*layer->text)), "Lighthouse");
    EXPECT_EQ(get_layer_bounds(*layer).left, place.left);
    EXPECT_EQ(get_layer_bounds(*layer).top, place.top);
    set_current_document(document);
}
