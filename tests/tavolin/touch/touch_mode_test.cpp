#include "platform/toolbox/paths.h"
#include "riplib/picture_database.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/commands/document_commands.h"
#include "tavolin/document/automatic_names.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/save_format.h"
#include "tavolin/framework/widgets/touch_inertia.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/open_by_type.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/touch/tactiva_dialogs.h"
#include "tavolin/undo/memory_shortage.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/event_loop.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/window_procedures.h"
#include "tavolin/views/closing_question.h"
#include "tests/platform/temporary_folder.h"
#include "tests/tavolin/app/scratch_folder.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/document/every_layer.h"
#include "tests/tavolin/failing_memory.h"
#include "tests/tavolin/views/document_window_fixture.h"

#include <cstdlib>
#include <fstream>
#include <sstream>

namespace
{

namespace fs = std::filesystem;

// A home of its own, with a folder of pictures.
struct AutomaticNames : testing::Test {
    AutomaticNames()
    {
        fs::create_directories(pictures);
        setenv("HOME", folder.path.c_str(), 1);
    }
    ~AutomaticNames() override { setenv("HOME", home.c_str(), 1); }
    void AddPicture(const fs::path& name) const { std::ofstream(pictures / name) << "picture"; }

    const std::string home = std::getenv("HOME") ? std::getenv("HOME") : "";
    ScratchFolder folder;
    const fs::path pictures = folder.path / "Pictures";
    const Owned<canvas> document{new_document(8, 8, L"", 0xFFFFFF, false)};
};

TEST_F(AutomaticNames, TakeOffKnownExtensionsOnly)
{
    const std::wstring usual = DocumentSaveFormat().GetExtension();
    EXPECT_EQ(EnsureExtension(L"Tree", false), L"Tree" + usual);
    EXPECT_EQ(EnsureExtension(L"Tree" + usual, false), L"Tree" + usual);
    EXPECT_EQ(EnsureExtension(L"Tree.jpg", false), L"Tree" + usual);
    EXPECT_EQ(EnsureExtension(L"Tree.jpg", true), L"Tree.jpg" + usual);
    EXPECT_EQ(EnsureExtension(L"Study 2.5", false), L"Study 2.5" + usual);
    EXPECT_EQ(EnsureExtension(L"", false), L"");
}

TEST_F(AutomaticNames, NeverNameAnotherPicture)
{
    const std::string usual = DocumentSaveFormat().GetExtension().GetUTF8();
    AddPicture("Tree" + usual);
    AddPicture("Tree 2" + usual);
    document->SetFileName(L"Tree");
    EnsureDocumentLocation(*document);
    EXPECT_TRUE(document->from_file);
    EXPECT_EQ(to_path(document->GetFilePath().GetWide()), pictures / ("Tree 3" + usual));

    EnsureDocumentLocation(*document); // saved again
    EXPECT_EQ(to_path(document->GetFilePath().GetWide()), pictures / ("Tree 3" + usual));
}

TEST_F(AutomaticNames, CountOn)
{
    const std::wstring usual = DocumentSaveFormat().GetExtension();
    AddPicture(to_path(default_document_name(1) + usual));
    AddPicture(to_path(default_document_name(2) + usual));
    EXPECT_EQ(NextFreeDefaultNumber(1), 3);

    AddPicture(to_path(L"Sea sketch 1" + usual));
    document->SetFileName(L"Sea.png");
    EXPECT_EQ(NextFreeDocumentName(*document, L" sketch ", 1), L"Sea sketch 2" + usual);
}

// There is no way back to another one.
TEST_F(DocumentOnScreen, DrawTakesThePlaceOfThePictureBefore)
{
    CGettingStartedDialog(get_tactiva()).HandleResult("idDrawing");
    ASSERT_EQ(open_documents().size(), 1u);
    EXPECT_NE(open_documents().front()->width, 600);
}

struct TouchSaving : DocumentOnScreen {
    TouchSaving()
    {
        fs::create_directories(folder.path / "Pictures/Trips");
        setenv("HOME", folder.path.c_str(), 1);
        for (const char* const name : {"Chromeless-Mode", "ft_RIFF"})
            Feature::Instance().Add(name);
        document->SetFilePath((folder.path / "Pictures/Trips/Bird.jpg").wstring());
        document->from_file = true;
    }
    ~TouchSaving() override
    {
        Feature::Instance().UseCompiledNames();
        setenv("HOME", home.c_str(), 1);
    }
    // In the dialog of Save As, where the painter types a name.
    void SaveAs(const std::wstring& name)
    {
        CSaveDialog dialog(get_tactiva());
        dialog.Show();
        DataBinding::set_source_value("save-file-name", name);
        dialog.HandleResult("idSave");
        dialog.UnloadLayout();
    }
    // Whether the page of Save As has come up. It closes again.
    bool AsksForPlace()
    {
        screen.Advance(1);
        screen.RunUntilIdle();
        const bool has_page = menu_bar_is_modal();
        get_tactiva().CloseDialog();
        return has_page;
    }

    const std::string home = std::getenv("HOME") ? std::getenv("HOME") : "";
    ScratchFolder folder;
};

TEST_F(TouchSaving, LeavesTheNameAloneUntilItIsSaved)
{
    CSaveDialog dialog(get_tactiva());
    dialog.Show();
    EXPECT_EQ(DataBinding::find_source<std::wstring>("save-file-name")->GetValue(), L"Bird.rif");
    dialog.HandleResult("idCancel");
    EXPECT_STREQ(document->file_name.GetUTF8(), "Bird.jpg");
}

TEST_F(TouchSaving, TakesTheTypeThatThePainterNames)
{
    SaveAs(L"Cat.png");
    EXPECT_EQ(save_format_of(*document).format, file_type_id::png);
    EXPECT_TRUE(fs::exists(folder.path / "Pictures/Trips/Cat.png"));
    SaveAs(L"Cat");
    EXPECT_TRUE(fs::exists(folder.path / "Pictures/Trips/Cat.rif"));
}

TEST_F(TouchSaving, HidesNoPicture)
{
    SaveAs(L".Mia");
    EXPECT_TRUE(fs::exists(folder.path / "Pictures/Trips/Mia.rif"));
    SaveAs(L"..");
    EXPECT_TRUE(fs::exists(folder.path / "Pictures/Trips" / to_path(default_document_name(1) + L".rif")));
}

// Nobody there knows the dialogs of the desktop, and a silent failure would keep them from leaving the picture.
TEST_F(TouchSaving, AsksForAnotherPlaceOnItsOwnPage)
{
    folder.Shipped("Framework/Dialogs/File Save Dialog.xml", "<daubery-ui><palette/></daubery-ui>");
    const uint32_t painted = 0x112233;
    document->pixels->pb_put(3, 3, 1, &painted);
    SaveAs(std::wstring(200, L'\x00E4')); // more bytes than a name may have
    EXPECT_TRUE(AsksForPlace());
    EXPECT_STREQ(document->file_name.GetUTF8(), "Bird.jpg") << "a name that no file can have";

    fs::rename(folder.path / "Pictures/Trips", folder.path / "Away");
    touch_save_command();
    EXPECT_TRUE(AsksForPlace());
    get_tactiva().pending_save_path = folder.Write("Pictures/Bird.rif", "a template that nobody may change");
    CReplaceDialog(get_tactiva()).HandleResult("idCancel");
    EXPECT_EQ(DataBinding::find_source<std::wstring>("save-file-path")->GetValue(),
              (folder.path / "Pictures/").wstring());
    EXPECT_EQ(DataBinding::find_source<std::wstring>("save-file-name")->GetValue(), L"Bird 2.rif");
    EXPECT_TRUE(AsksForPlace());
    mark_document_modified(document, true);
    EXPECT_FALSE(confirm_close_document(*document));
    EXPECT_TRUE(AsksForPlace());
    fs::rename(folder.path / "Away", folder.path / "Pictures/Trips");
    EXPECT_TRUE(confirm_close_document(*document));
    EXPECT_FALSE(AsksForPlace());
    EXPECT_TRUE(fs::exists(folder.path / "Pictures/Trips/Bird.rif"));
}

TEST_F(TouchSaving, AsksForAnotherPlaceWhereMemoryRunsOut)
{
    folder.Shipped("Framework/Dialogs/File Save Dialog.xml", "<daubery-ui><palette/></daubery-ui>");
    document->SetFileName("Bird.png");
    SetFormatFromName(*document);
    const fs::path file = folder.path / "Pictures/Trips/Bird.png";
    const auto save = [this] {
        try {
            get_tactiva().Save(*document);
        } catch (const std::bad_alloc&) { // when it was saved
        }
    };
    try_without_memory(save, [&] {
        const bool asks = AsksForPlace();
        EXPECT_TRUE(asks || fs::exists(file)) << "no message is seen there";
        fs::remove(file);
    });
    memory_ran_out() = false;
}

TEST_F(TouchSaving, ReplacesAFileThatHeldMoreOnceThePainterAgrees)
{
    SaveAs(L"Cat.png");
    save_format_of(*document).file_holds_more = true;
    get_tactiva().pending_save_path = (folder.path / "Pictures/Trips/Cat.png").wstring();
    CReplaceDialog(get_tactiva()).HandleResult("idReplace");
    EXPECT_FALSE(save_format_of(*document).file_holds_more);
}

TEST_F(TouchSaving, GoesBackToThePaintingOnceThereIsOne)
{
    document->source_file_name = "Bird.jpg";
    const uint32_t painted = 0x112233, later = 0x445566;
    document->pixels->pb_put(3, 3, 1, &painted);
    SaveAs(L"Painting");
    document->pixels->pb_put(3, 3, 1, &later);
    ASSERT_TRUE(revert_to_saved());
    uint32_t pixel = 0;
    document->pixels->pb_get(3, 3, 1, &pixel);
    EXPECT_EQ(pixel & 0xFFFFFF, painted);
}

struct TouchPainting : EveryLayer {
    TouchPainting() { Feature::Instance().Add("Chromeless-Mode"); }
    ~TouchPainting() override { Feature::Instance().Remove("Chromeless-Mode"); }
};

TEST_F(TouchPainting, GetsALayerWhereTheChosenOneWouldHideItOrBecomePixels)
{
    std::vector<cruiser*> all;
    for_each_layer_and_group_in(*document, [&](cruiser& object) {
        if (!floats_on(object)) // it is dropped, as ever
            all.push_back(&object);
    });
    const auto layers_that_take = [&](const BrushVariant& brush) {
        std::vector<cruiser*> taking;
        Use(brush);
        for (cruiser* const object : all) {
            choose_layer(document, object);
            EXPECT_FALSE(paint_target_locked()) << "there would be no Redo, either";
            EXPECT_TRUE(check_stroke_preconditions(StrokeCaller::Pen)) << object->name.GetUTF8();
            if (document->current_layer == object)
                taking.push_back(object);
            else
                undo_last(false);
            EXPECT_EQ(document->current_layer, object);
        }
        return taking;
    };
    const auto of_type = [&](CruiserType type) { return *std::ranges::find(all, type, &cruiser::type); };
    layer* const painted = static_cast<layer*>(document->members.next);
    painted->composite_method = 0;
    painted->opacity = 0xFFFF;
    BrushVariant eraser = PlainBrush(), water = PlainBrush();
    eraser.dab_type = DabType::Eraser;
    water.pen_type = PaintMethod::GrainWetSubtractive;
    EXPECT_THAT(layers_that_take(water), testing::UnorderedElementsAre(of_type(CruiserType::WaterColor)));
    EXPECT_THAT(layers_that_take(PlainBrush()), testing::UnorderedElementsAre(painted));
    EXPECT_THAT(layers_that_take(eraser), testing::UnorderedElementsAre(painted, of_type(CruiserType::WaterColor),
                                                                        of_type(CruiserType::LiquidInk)));
    set_current_layer(document, nullptr);
    document->flags |= cruiser_flag::hidden;
    EXPECT_TRUE(check_stroke_preconditions(StrokeCaller::Pen));
    EXPECT_TRUE(document->current_layer);
}

TEST_F(TouchPainting, LaysPaintWhereItIsSeenAndWorksOnPaintWhereItIs)
{
    BrushVariant pencil = PlainBrush(), marker = PlainBrush(), eraser = PlainBrush(), blender = PlainBrush();
    marker.pen_type = PaintMethod::GrainPenSubtractive;
    eraser.pen_type = PaintMethod::Eraser;
    blender.resat = 0;
    const struct {
        const char* name;
        void (*change)(layer& chosen);
        bool pencil_stays, marker_stays;
    } looks[] = {
        {"plain", [](layer&) {}, true, true},
        {"faint", [](layer& chosen) { chosen.opacity = 0x2000; }, false, false},
        {"soft light", [](layer& chosen) { chosen.composite_method = 12; }, false, false},
        {"dye", [](layer& chosen) { chosen.composite_method = 1; }, false, true},
        {"masked",
         [](layer& chosen) {
             ASSERT_TRUE(create_layer_mask_channel(&chosen, chosen.bounds, {0, 0, 300, 600}, 255));
             chosen.layer_mask->mask_enabled = true;
         },
         false, false},
    };
    for (const auto& look : looks) {
        layer* const chosen = AddLayer();
        chosen->opacity = 0xFFFF;
        look.change(*chosen);
        const auto stays = [&](const BrushVariant& brush) {
            Use(brush);
            set_current_layer(document, chosen);
            EXPECT_TRUE(check_stroke_preconditions(StrokeCaller::Pen));
            return document->current_layer == chosen;
        };
        EXPECT_EQ(stays(pencil), look.pencil_stays) << look.name;
        EXPECT_EQ(stays(marker), look.marker_stays) << look.name;
        EXPECT_TRUE(stays(eraser)) << look.name;
        EXPECT_TRUE(stays(blender)) << look.name;
    }
}

struct TouchOnScreen : DocumentOnScreen {
    TouchOnScreen() { Feature::Instance().Add("Chromeless-Mode"); }
    ~TouchOnScreen() override { Feature::Instance().Remove("Chromeless-Mode"); }
};

TEST_F(TouchOnScreen, ErasersReachThePaintThatStrokesLeftAlone)
{
    BrushVariant eraser = PlainEraser();
    eraser.radius = 10;
    const auto leaves = [&](picture* lines, layer* chosen) {
        Drag({100, 150}, {100, 250});
        EXPECT_EQ(document->current_layer, chosen) << "the next stroke lies on top";
        uint32_t pixel = 0;
        lines->pixels->pb_get(100, 200, 1, &pixel);
        return (pixel & 0xFFFFFF) == 0 && pixel >> 24 == 0;
    };
    Stroke({At(100, 100), At(300, 100)});
    layer* const dye = AddLayer();
    Stroke({At(100, 100), At(300, 100)});
    dye->composite_method = 1;
    layer* const chalk = AddLayer();
    Use(eraser);
    EXPECT_FALSE(leaves(dye, chalk)) << "with nothing above, as after Undo";
    EXPECT_TRUE(leaves(document, chalk)) << "where the layer above took any stroke";

    Use(PlainBrush());
    set_current_layer(document, dye);
    Stroke({At(100, 100), At(300, 100)});
    set_current_layer(document, chalk);
    Stroke({At(100, 200), At(300, 200)});
    new_tool(ToolKind::Eraser); // the other end of a pen
    EXPECT_FALSE(leaves(dye, chalk));
    new_tool(ToolKind::Brush);
}

TEST_F(TouchOnScreen, ErasersReachTheCanvasBelowAText)
{
    Stroke({At(100, 100), At(300, 100)});
    text_cruiser* const title = new_text_layer({0x320000, 0x960000}, document);
    text_set_string(*title->text, L"Title");
    put_layer(*title, top_of(*document));
    set_current_layer(document, title);
    Use(PlainEraser());
    Drag({100, 150}, {100, 250});
    EXPECT_EQ(Pixel(200, 100), 0xFFFFFFu);
    EXPECT_EQ(document->members.prev, title) << "no layer was added";
}

TEST_F(TouchOnScreen, ErasersReachThePaintInAGroup)
{
    Stroke({At(100, 100), At(300, 100)});
    cruiser_group* const outer = new_cruiser_group();
    cruiser_group* const inner = new_cruiser_group();
    layer* const lines = AddLayer();
    lines->opacity = 0xFFFF;
    Stroke({At(100, 200), At(300, 200)});
    put_layer(*outer, top_of(*document));
    put_layer(*inner, top_of(*outer));
    put_layer(*lines, top_of(*inner));
    const auto line_is_there = [&] {
        uint32_t pixel = clear_pixel;
        lines->pixels->pb_get(200 - lines->origin_v, 200 - lines->origin_h, 1, &pixel);
        return pixel >> 24 == 0;
    };
    set_current_layer(document, outer);
    for (const bool has_layer_above : {false, true}) {
        if (has_layer_above) { // as a stroke gets it
            undo_last(false);
            ASSERT_TRUE(line_is_there());
            AddLayer();
        }
        Use(PlainEraser());
        Drag({190, 200}, {210, 200});
        EXPECT_FALSE(line_is_there()) << has_layer_above;
        EXPECT_EQ(Pixel(200, 100), 0u) << "the canvas below it";
    }

    undo_last(false);
    unselect_all_layers(document);
    set_current_layer(document, nullptr); // as other programs' files open
    Drag({200, 200}, {200, 220});
    EXPECT_FALSE(line_is_there());
    undo_last(false);
    lines->composite_method = 12;
    Drag({200, 200}, {200, 220});
    EXPECT_TRUE(line_is_there()) << "colors below line art are changed through it";
}

TEST_F(TouchOnScreen, ErasersReachASketchOverBlankPaperFromBesideIt)
{
    layer* const sketch = AddLayer();
    sketch->opacity = 0xFFFF;
    Stroke({At(100, 200), At(300, 200)});
    unselect_all_layers(document);
    set_current_layer(document, nullptr); // as other programs' files open
    Use(PlainEraser());
    Drag({150, 200}, {250, 200});
    uint32_t pixel = 0;
    sketch->pixels->pb_get(200 - sketch->origin_v, 200 - sketch->origin_h, 1, &pixel);
    EXPECT_NE(pixel >> 24, 0u);
}

TEST_F(TouchOnScreen, ErasersReachTheNearestPaint)
{
    layer* const figure = AddLayer();
    figure->opacity = 0xFFFF;
    figure->masking_on = true;
    const Rect on_canvas = {100, 100, 300, 110}, on_layer = {100, 210, 300, 300};
    fill_picture_rect(document, on_canvas, 0, true, false);
    fill_picture_rect(figure, moved_rect(on_layer, -figure->origin_h, -figure->origin_v), 0, true, false);
    include_layer_content(*figure);
    Use(PlainEraser());
    const auto expect_erased = [this](int16_t from, int16_t to) {
        unselect_all_layers(document);
        set_current_layer(document, nullptr); // as other programs' files open
        Drag({200, from}, {200, to});
        screen.RunUntilIdle();
        EXPECT_GT(Shown(to, 200) & 0xFF, 0xC0u) << to;
    };
    expect_erased(165, 250);
    expect_erased(155, 105);
}

// But what line art encloses is colored below it.
TEST_F(TouchOnScreen, StrokesAreSeenOnPaintAboveTheCanvas)
{
    Use(PlainBrush());
    layer* const figure = AddLayer();
    figure->opacity = 0xFFFF;
    figure->masking_on = true;
    const auto shows_stroke = [this](int h, int v) {
        unselect_all_layers(document);
        set_current_layer(document, nullptr); // as other programs' files open
        Drag({int16_t(v), int16_t(h)}, {int16_t(v), int16_t(h + 100)});
        screen.RunUntilIdle();
        const bool is_seen = (Shown(h + 80, v) & 0xFFFFFF) == 0;
        undo_last(false);
        return is_seen;
    };
    const auto paint = [figure](const Rect& area) {
        fill_picture_rect(figure, moved_rect(area, -figure->origin_h, -figure->origin_v), 0x00408020, true, false);
        include_layer_content(*figure);
    };
    for (const int16_t left : {50, 200, 275, 350, 425, 500})
        paint({0, left, 300, int16_t(left + 12)});
    EXPECT_FALSE(shows_stroke(126, 150)) << "bold outlines";
    fill_picture_rect(figure, figure->Whole(), clear_pixel, true, false);
    paint({100, 100, 102, 300});
    EXPECT_FALSE(shows_stroke(150, 101)) << "a line";
    paint({200, 100, 240, 220});
    EXPECT_TRUE(shows_stroke(110, 220)) << "a small figure";
    paint({190, 100, 290, 400});
    EXPECT_TRUE(shows_stroke(50, 220)) << "a large one, from beside it";
}

// Nobody could choose another layer, and would see nothing of what is painted.
TEST_F(TouchOnScreen, PicturesOpenWithTheLayerChosenThatHidesAllBelowIt)
{
    const auto add = [this](const wchar_t* name, const Rect& area, uint32_t colour) {
        layer* const made = AddLayer();
        made->name = name;
        made->opacity = 0xFFFF;
        made->masking_on = true;
        fill_picture_rect(made, moved_rect(area, -made->origin_h, -made->origin_v), colour, true, false);
        return made;
    };
    const auto chosen = [this] {
        std::stringstream file;
        EXPECT_EQ(write_psd_document(file, *document, {}), SaveResult::Saved);
        const Owned<canvas> read(
            open_document_by_type({.path = L"/Bird.psd", .contents = std::make_shared<std::string>(file.str())}));
        const cruiser* const current = read ? read->current_layer : nullptr;
        EXPECT_TRUE(!current || (current->selected && !read->selected));
        return current ? std::string(current->name.GetUTF8()) : "";
    };
    Feature::Instance().Remove("NoLayers");
    const Rect whole = document->Whole();
    Stroke({At(100, 100), At(300, 100)});
    add(L"Paper", whole, 0x00E0E0C0);
    layer* const photograph = add(L"Photograph", whole, 0x00408020);
    add(L"Signature", {250, 500, 290, 590}, 0x00000000);
    EXPECT_EQ(chosen(), "Photograph");
    photograph->composite_method = 12;
    EXPECT_EQ(chosen(), "Paper");
    photograph->composite_method = 0;
    fill_picture_rect(photograph, {0, 0, int16_t(photograph->height / 2), photograph->width}, clear_pixel, true, false);
    EXPECT_EQ(chosen(), "Paper");
    static_cast<cruiser*>(document->members.next)->flags |= cruiser_flag::hidden;
    EXPECT_EQ(chosen(), "") << "the canvas is seen";
    Feature::Instance().Remove("Chromeless-Mode");
    static_cast<cruiser*>(document->members.next)->flags &= ~cruiser_flag::hidden;
    EXPECT_EQ(chosen(), "");
    Feature::Instance().UseCompiledNames();
}

TEST_F(TouchOnScreen, KeysAreThereForNames)
{
    make_rectangle_selection(document, {0, 0, 300, 600}, SelectionMode::Replace);
    EventRecord paint_anywhere = {};
    paint_anywhere.what = keyDown;
    paint_anywhere.message = 18 << 8 | '!'; // Shift and 1
    paint_anywhere.modifiers = shiftKey;
    MainDispatcher::Instance().DispatchEvent(paint_anywhere, nullptr);
    EXPECT_TRUE(document->path_mode);
    Feature::Instance().Remove("Chromeless-Mode");
    MainDispatcher::Instance().DispatchEvent(paint_anywhere, nullptr);
    EXPECT_FALSE(document->path_mode);
}

// A file that another program hands over while the first page asks what to paint on.
TEST_F(DocumentOnScreen, InTouchModeAFileOpensInPlaceOfTheFirstPage)
{
    const AlertSilence silence;
    const TemporaryFolder folder;
    std::ofstream file(folder / "Bird.png", std::ios::binary);
    ASSERT_EQ(write_png_document(file, *document, {}), SaveResult::Saved);
    file.close();
    close_all_documents(false);
    Feature::Instance().Add("Chromeless-Mode");
    ASSERT_TRUE(get_tactiva().OpenGettingStartedIfIdle());
    const auto drop = [&](const char* name) {
        handle_dropped_files(new DroppedFiles{{to_wide(folder / name)}, {}});
        open_dropped_files();
    };
    drop("None.png");
    EXPECT_TRUE(menu_bar_is_modal()) << "the page is back";
    drop("Bird.png");
    EXPECT_EQ(open_documents().size(), 1u);
    EXPECT_FALSE(menu_bar_is_modal());
    ASSERT_TRUE(get_tactiva().OpenGettingStartedIfIdle());
    drop("Bird.png");
    EXPECT_FALSE(menu_bar_is_modal()) << "also over a picture";
    Feature::Instance().Remove("Chromeless-Mode");
}

TEST(TouchTitles, LoseTheirMiddle)
{
    const std::wstring title = L"abcdefghijklmnopqrstuvwxyz1234"; // 30 letters
    EXPECT_EQ(fitted_title(title, 100, 180, 25), L"abcdefghijk...tuvwxyz1234");
    EXPECT_EQ(fitted_title(L"short", 100, 180, 25), L"short");
    EXPECT_EQ(fitted_title(title, 1800, 180, 25), L"abc");
}

TEST(Glide, SlowsDownAndEndsAtTheEdge)
{
    const Framework::GlideAxis free = {100, 0.6, 0.003, 0, 1000};
    EXPECT_NEAR(free.At(free.Duration()), 160, 0.01); // 0.6² / (2 · 0.003)

    const Framework::GlideAxis stopped = {900, 3, 0.003, 0, 1000};
    double farthest = 0;
    for (double time = 0; time <= stopped.Duration(); time += 10)
        farthest = std::max(farthest, stopped.At(time));
    EXPECT_GT(farthest, 1000);
    EXPECT_LE(farthest, 1100);
    EXPECT_NEAR(stopped.At(stopped.Duration()), 1000, 0.01);
}

} // namespace
