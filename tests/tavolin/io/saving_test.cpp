#include "platform/screen/answers.h"
#include "platform/screen/memory_screen.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/window.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/files/file_type_table.h"
#include "tavolin/base/files/file_types.h"
#include "tavolin/commands/document_commands.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/guide_changes.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/nozzle_cells.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/save_format.h"
#include "tavolin/document/selection.h"
#include "tavolin/effects/mosaic/mosaic.h"
#include "tavolin/io/document_saving.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/formats/gif_codec.h"
#include "tavolin/io/kept_parts.h"
#include "tavolin/io/open_by_type.h"
#include "tavolin/io/output_file.h"
#include "tavolin/io/recent_documents.h"
#include "tavolin/io/save_by_type.h"
#include "tavolin/layers/layer_attributes.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_order.h"
#include "tavolin/layers/layer_picking.h"
#include "tavolin/layers/wet/impasto.h"
#include "tavolin/selection/selection_commands.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/selection/stored_selection.h"
#include "tavolin/text/text_block.h"
#include "tavolin/text/text_object.h"
#include "tavolin/undo/memory_shortage.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/drawn_layers.h"
#include "tavolin/views/closing_question.h"
#include "tavolin/views/guides.h"
#include "tavolin/views/rulers.h"
#include "tests/tavolin/app/scratch_folder.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/failing_memory.h"

#include <iterator>
#include <sstream>

namespace
{

namespace fs = std::filesystem;

struct Saving : DocumentTest {
    Saving()
    {
        Feature::Instance().LoadEdition(settings.Write("Edition.xml", R"(<edition>
            <remove feature="NoLayers"/>
            <add feature="LayerGroups"/>
            <add feature="ft_RIFF"/>
        </edition>)"));
    }
    ~Saving() override { Feature::Instance().UseCompiledNames(); }

    SaveResult SaveAs(const char* name, file_type_id type, bool keep_backup = false)
    {
        document->SetFilePath((folder.path / name).wstring());
        save_format_of(*document).SetType(type);
        return save_document_by_type(document.get(), {.keep_backup = keep_backup});
    }

    size_t CountFiles() const { return size_t(std::distance(fs::directory_iterator(folder.path), {})); }

    ScratchFolder folder;
    ScratchFolder settings; // made last: the program's own files go there
};

} // namespace

TEST_F(Saving, GivesBackWhatWasSavedByTheNameAlone)
{
    document->resolution = 200;
    document->pixels->pb_put(5, 5, 1, std::vector<uint32_t>{0x00123456}.data());
    const std::pair<const char*, file_type_id> files[] = {
        {"one.rif", file_type_id::riff}, {"two.PNG", file_type_id::png}, {"three.tif", file_type_id::tiff}};
    for (const auto& [name, type] : files) {
        ASSERT_EQ(SaveAs(name, type), SaveResult::Saved);
        const Owned<canvas> read(open_document_by_type({.path = (folder.path / name).wstring()}));
        ASSERT_TRUE(read) << name;
        uint32_t shown = 0;
        composite_row(read.get(), 5, 5, 1, &shown);
        EXPECT_EQ(shown & 0xFFFFFF, 0x123456u);
        EXPECT_EQ(read->file_name, name);
        EXPECT_EQ(save_format_of(*read).format, type);
        EXPECT_NEAR(read->resolution, 200, 0.01);
    }
    EXPECT_EQ(CountFiles(), std::size(files));
}

TEST_F(Saving, LeavesTheOldFileWhenItFails)
{
    folder.Write("picture.png", "old");
    document->SetFilePath((folder.path / "picture.png").wstring());
    save_format_of(*document).SetType(file_type_id::sketchbook); // which no writer knows
    EXPECT_EQ(save_document_by_type(document.get(), {}), SaveResult::NotStored);
    {
        const auto file = OutputFile::Create((folder.path / "picture.png").wstring());
        file->stream() << "half";
    }
    EXPECT_EQ(folder.Read("picture.png"), "old");
    EXPECT_EQ(CountFiles(), 1u);
}

// Other programs take the channel of such files for what is to be seen of the picture.
TEST_F(Saving, PutsAKeptSelectionIntoATiffOrTargaOnlyWhereOneWas)
{
    const auto open = [this](const char* name) {
        canvas* const read = open_document_by_type({.path = (folder.path / name).wstring()});
        read->from_file = true;
        return Owned<canvas>(read);
    };
    const auto save_as = [this](canvas& saved, const char* name) {
        MemoryScreen screen{1024, 768};
        screen.TypeText((folder.path / name).wstring());
        screen.TypeKey(VK_RETURN);
        return save_document_as(&saved);
    };
    Feature::Instance().Add("ft_Targa");
    ASSERT_EQ(SaveAs("page.tif", file_type_id::tiff), SaveResult::Saved);
    const Owned<canvas> page = open("page.tif");
    new_mask_channel(page.get(), page.get(), L"Panel");
    ASSERT_TRUE(save_document(page.get()));
    EXPECT_EQ(list_count(&open("page.tif")->mask_channels), 0);

    for (const bool with_box : {false, true}) {
        if (with_box)
            Feature::Instance().Add("LegacyNavigationUI");
        save_format_of(*page).SetType(file_type_id::riff);
        ASSERT_TRUE(save_as(*page, with_box ? "box.tga" : "plain.tga"));
        EXPECT_EQ(list_count(&open(with_box ? "box.tga" : "plain.tga")->mask_channels), 0);
    }

    save_format_of(*page).keep_alpha = true; // as the painter ticked
    ASSERT_TRUE(save_document(page.get()));
    const Owned<canvas> cut_out = open("box.tga");
    ASSERT_EQ(list_count(&cut_out->mask_channels), 1);
    ASSERT_TRUE(save_document(cut_out.get()));
    EXPECT_EQ(list_count(&open("box.tga")->mask_channels), 1);
    ASSERT_TRUE(save_as(*cut_out, "copy.tif"));
    EXPECT_EQ(list_count(&open("copy.tif")->mask_channels), 1);
}

TEST_F(Saving, SparesWhatOthersHaveWrittenMeanwhile)
{
    ASSERT_EQ(SaveAs("one.rif", file_type_id::riff), SaveResult::Saved);
    EXPECT_EQ(save_document_by_type(document.get(), {}), SaveResult::Saved) << "its own file is no surprise";
    const std::string path = (folder.path / "one.rif").string();
    const Owned<canvas> read(open_document_by_type({.path = path}));
    folder.Write("one.rif", "another painter's work");
    for (canvas* const opened : {document.get(), read.get()})
        EXPECT_EQ(save_document_by_type(opened, {}), SaveResult::Declined);
    EXPECT_EQ(folder.Read("one.rif"), "another painter's work");
    EXPECT_EQ(save_document_by_type(document.get(), {.replace = true}), SaveResult::Saved);
    EXPECT_EQ(save_document_by_type(document.get(), {}), SaveResult::Saved);
    fs::remove(path);
    EXPECT_EQ(save_document_by_type(document.get(), {}), SaveResult::Saved) << "nothing is lost";
}

namespace
{

std::string animated_gif()
{
    std::ostringstream stream;
    GifWriter writer(stream, {.width = 2, .height = 1, .bits = 1, .animated = true});
    writer.Begin(std::vector<uint32_t>{0x000000, 0xFFFFFF});
    for (const uint8_t index : {0, 1})
        writer.WritePicture(std::vector<uint8_t>{index, 0});
    writer.Finish();
    return stream.str();
}

// A directory more, of the same strips.
std::string with_second_page(std::string tiff)
{
    const auto number = [&](size_t place, int count) {
        return little_endian<4>(reinterpret_cast<const uint8_t*>(&tiff[place])) & (count == 2 ? 0xFFFF : ~0u);
    };
    const size_t directory = number(4, 4), size = 2 + 12 * number(directory, 2);
    std::string next;
    append_little_endian(next, uint32_t(tiff.size()), 4);
    const std::string second = tiff.substr(directory, size + 4);
    return tiff.replace(directory + size, 4, next) + second;
}

std::string with_second_frame(std::string png)
{
    constexpr size_t behind_header = 33;
    return png.insert(behind_header, "\000\000\000\010acTL\000\000\000\002\000\000\000\000\363\215\223p", 20);
}

} // namespace

TEST_F(Saving, AsksBeforeItReplacesWhatWasOpenedInPart)
{
    Feature::Instance().Add("ft_GIF");
    ASSERT_EQ(SaveAs("one.tif", file_type_id::tiff), SaveResult::Saved);
    ASSERT_EQ(SaveAs("one.png", file_type_id::png), SaveResult::Saved);
    const std::pair<std::string, std::string> files[] = {{"pages.tif", with_second_page(folder.Read("one.tif"))},
                                                         {"frames.png", with_second_frame(folder.Read("one.png"))},
                                                         {"frames.gif", animated_gif()}};
    for (const auto& [name, content] : files) {
        folder.Write(name, content);
        const Owned<canvas> read(open_document_by_type({.path = (folder.path / name).wstring()}));
        ASSERT_TRUE(read) << name;
        EXPECT_EQ(save_document_by_type(read.get(), {}), SaveResult::Declined) << name;
        EXPECT_EQ(folder.Read(name), content);
        EXPECT_EQ(save_document_by_type(read.get(), {.ask = false}), SaveResult::Saved);
        EXPECT_FALSE(save_format_of(*read).file_holds_more) << "it has what is open now";
    }
    const Owned<canvas> plain(open_document_by_type({.path = (folder.path / "one.tif").wstring()}));
    EXPECT_EQ(save_document_by_type(plain.get(), {}), SaveResult::Saved);
}

TEST_F(Saving, LeavesTheOldFileWhenPixelsWereLost)
{
    ASSERT_EQ(SaveAs("one.rif", file_type_id::riff), SaveResult::Saved);
    const std::string good = folder.Read("one.rif");
    layer* const damaged = add_layer({0, 0, 50, 50});
    damaged->pixels->GetTileControl(0)->SetFlag(ITileControl::lost); // as after a change that found no room
    EXPECT_EQ(save_document_by_type(document.get(), {}), SaveResult::NotStored);
    EXPECT_EQ(folder.Read("one.rif"), good);
    EXPECT_EQ(SaveAs("two.rif", file_type_id::riff), SaveResult::Saved) << "a new file harms nobody";
}

TEST_F(Saving, LeavesAWholeFileWhenMemoryRunsOut)
{
    ASSERT_EQ(SaveAs("one.rif", file_type_id::riff), SaveResult::Saved);
    const std::string old = folder.Read("one.rif");
    add_layer({0, 0, 50, 50});
    SaveResult result = SaveResult::Failed;
    try_without_memory(
        [&] {
            result = SaveResult::Failed;
            run_within_memory([&] { result = save_document_by_type(document.get(), {.replace = true}); });
        },
        [&] {
            EXPECT_EQ(folder.Read("one.rif") == old, result != SaveResult::Saved);
            EXPECT_EQ(CountFiles(), 1u);
            folder.Write("one.rif", old);
        });
    memory_ran_out() = false;
}

TEST_F(Saving, LeavesTheNameWhenMemoryRunsOutForTheNextVersion)
{
    ASSERT_EQ(SaveAs("one.rif", file_type_id::riff), SaveResult::Saved);
    document->from_file = true;
    set_current_document(document.get());
    const auto save = [] {
        run_within_memory([] {
            queue_answer(Question::File, {}); // it may ask for another place
            save_next_version();
        });
        clear_queued_answers();
    };
    try_without_memory(save, [this] {
        EXPECT_STREQ(document->file_name.GetUTF8(), CountFiles() == 1 ? "one.rif" : "one_001.rif");
        fs::remove(folder.path / "one_001.rif");
        document->SetFileName("one.rif");
    });
    memory_ran_out() = false;
    set_current_document(nullptr);
}

TEST_F(Saving, KeepsTheOldFileAsBackupWhenAsked)
{
    folder.Write("picture.png", "old");
    ASSERT_EQ(SaveAs("picture.png", file_type_id::png, true), SaveResult::Saved);
    EXPECT_EQ(CountFiles(), 2u);
    EXPECT_EQ(folder.Read("picture (backup).png"), "old");
    ASSERT_EQ(SaveAs("picture.png", file_type_id::png, true), SaveResult::Saved);
    EXPECT_EQ(CountFiles(), 2u);
}

TEST_F(Saving, RevertsToTheFileButOnlyWhenItCanBeRead)
{
    ASSERT_EQ(SaveAs("one.rif", file_type_id::riff), SaveResult::Saved);
    document->from_file = true;
    add_layer({0, 0, 50, 50});
    document->feathered = true;
    StructuredCloneParams cells;
    cells.width = cells.height = 10;
    set_nozzle_cells(*document, cells);
    const std::wstring path = (folder.path / "one.rif").wstring();
    const std::string saved = folder.Read("one.rif");

    folder.Write("one.rif", saved.substr(0, 10));
    EXPECT_EQ(open_document_by_type({.path = path, .reverted = document.get()}), nullptr);
    EXPECT_EQ(list_count(&document->members), 1);

    folder.Write("one.rif", saved);
    EXPECT_EQ(open_document_by_type({.path = path, .reverted = document.get()}), document.get());
    EXPECT_EQ(list_count(&document->members), 0);
    EXPECT_EQ(document->pixels->GetPixel(5, 5) & 0xFFFFFF, white);
    EXPECT_FALSE(document->feathered);
    EXPECT_FALSE(nozzle_cells_of(*document));
}

TEST_F(Saving, RevertLeavesNothingOfWhatWasDone)
{
    make_rectangle_selection(document.get(), {10, 10, 60, 80}, SelectionMode::Replace);
    insert_guide(document->guides.vertical, {.position = 20 << 16});
    add_layer({0, 0, 50, 50});
    ASSERT_EQ(SaveAs("one.rif", file_type_id::riff), SaveResult::Saved);
    document->from_file = true;

    make_rectangle_selection(document.get(), {100, 100, 160, 180}, SelectionMode::Replace);
    document->feathered = document->masking_on = document->masking_inverted = true;
    document->feather = 5 << 16;
    document->guides = {};
    document->ruler.shown = !document->ruler.shown;
    document->resolution = 144;
    document->resolution_unit = document->width_unit = document->height_unit = 2;
    document->opacity = 3;
    document->paper_color = 0x123456;
    document->shape_counter = document->blend_counter = document->channel_name_counter = 7;
    add_layer({0, 0, 150, 150});
    ASSERT_EQ(open_document_by_type({.path = (folder.path / "one.rif").wstring(), .reverted = document.get()}),
              document.get());
    const std::string saved = folder.Read("one.rif");
    ASSERT_EQ(SaveAs("two.rif", file_type_id::riff), SaveResult::Saved);
    EXPECT_EQ(folder.Read("two.rif"), saved);
}

TEST_F(Saving, RevertsTextsToTheOpenDocument)
{
    put_layer(*new_text_layer({50 << 16, 100 << 16}, document.get()), top_of(*document));
    ASSERT_EQ(SaveAs("one.rif", file_type_id::riff), SaveResult::Saved);
    document->from_file = true;
    document->crop_rect = {10, 10, 50, 50};
    const std::wstring path = (folder.path / "one.rif").wstring();
    ASSERT_EQ(open_document_by_type({.path = path, .reverted = document.get()}), document.get());
    const auto* const text = dynamic_cast<text_cruiser*>(static_cast<cruiser*>(document->members.next));
    ASSERT_TRUE(text && text->text);
    EXPECT_EQ(text->text->document, document.get());
    EXPECT_TRUE(is_empty_rect(document->crop_rect));
}

TEST_F(Saving, OpensWithWhatCanBeSeenAndPainted)
{
    ASSERT_TRUE(ensure_impasto_map(document.get()));
    document->impasto_display = true;
    add_layer({0, 0, 50, 50});
    document->flags |= cruiser_flag::hidden;
    ASSERT_EQ(SaveAs("one.rif", file_type_id::riff), SaveResult::Saved);
    const Owned<canvas> read(open_document_by_type({.path = (folder.path / "one.rif").wstring()}));
    ASSERT_TRUE(read);
    EXPECT_TRUE(read->impasto_display);
    EXPECT_EQ(read->current_layer, static_cast<cruiser*>(read->members.next)) << "the canvas is hidden";
}

TEST_F(Saving, ShowsTheLayerThatWasChosenInItsGroup)
{
    cruiser* const chosen = add_layer({0, 0, 50, 50});
    select_layer(document.get(), chosen);
    ASSERT_TRUE(group_selected_layers());
    open_group(*document, *document->current_layer, true);
    select_layer(document.get(), chosen);
    ASSERT_EQ(SaveAs("one.rif", file_type_id::riff), SaveResult::Saved);
    const Owned<canvas> read(open_document_by_type({.path = (folder.path / "one.rif").wstring()}));
    ASSERT_TRUE(read && read->current_layer);
    EXPECT_EQ(read->current_layer->type, CruiserType::Image);
    EXPECT_TRUE(static_cast<cruiser*>(read->members.next)->open);
}

TEST_F(Saving, FlattensWhatIsOpenedWhereThereAreNoLayers)
{
    add_layer({10, 10, 100, 100}, 0x40FF0000);
    layer* const hidden = add_layer({0, 0, 400, 600}, 0x00123456);
    hidden->flags |= cruiser_flag::hidden;
    uint32_t look = 0;
    composite_row(document.get(), 50, 50, 1, &look);
    ASSERT_EQ(SaveAs("one.rif", file_type_id::riff), SaveResult::Saved);

    Feature::Instance().Add("NoLayers");
    const Owned<canvas> read(open_document_by_type({.path = (folder.path / "one.rif").wstring()}));
    ASSERT_TRUE(read);
    EXPECT_TRUE(list_is_empty(&read->members));
    EXPECT_EQ(read->pixels->GetPixel(50, 50) & 0xFFFFFF, look & 0xFFFFFF);
    EXPECT_EQ(read->pixels->GetPixel(200, 200) & 0xFFFFFF, white);
    EXPECT_EQ(list_count(&document->members), 2) << "the open document stays as it is";
}

TEST_F(Saving, AsPixelsLeavesLettersUnsaved)
{
    layer* const painted = add_layer({10, 10, 100, 100}, 0x40FF0000);
    save_format_of(*document).SetType(file_type_id::photoshop);
    painted->composite_method = 5; // which only this program knows
    ASSERT_TRUE(ensure_impasto_depth_database(painted));
    EXPECT_TRUE(save_format_keeps_all(*document));
    cruiser_group *const outer = new_cruiser_group(), *const inner = new_cruiser_group();
    put_layer(*outer, top_of(*document));
    EXPECT_TRUE(save_format_keeps_all(*document));
    put_layer(*inner, top_of(*outer));
    EXPECT_TRUE(save_format_keeps_all(*document));
    put_layer(*new_text_layer({0x320000, 0x960000}, document.get()), top_of(*document));
    EXPECT_FALSE(save_format_keeps_all(*document));
    save_format_of(*document).SetType(file_type_id::riff);
    EXPECT_TRUE(save_format_keeps_all(*document));
}

TEST_F(Saving, KnowsWhatEachTypeLeavesOut)
{
    using enum file_type_id;
    const file_type_id types[] = {riff, photoshop, png, tiff, targa, jpeg, gif, bmp, pcx, pict};
    const auto kept_by = [&] {
        std::vector<file_type_id> keeping;
        std::ranges::copy_if(types, std::back_inserter(keeping),
                             [this](file_type_id type) { return type_keeps_all(*document, type); });
        return keeping;
    };
    using Types = std::vector<file_type_id>;
    EXPECT_EQ(kept_by(), Types(std::begin(types), std::end(types)));

    mosaic_of(*document).Add(std::make_shared<MosaicTile>());
    EXPECT_EQ(kept_by(), Types{riff});
    mosaic_of(*document).Remove(mosaic_of(*document).Tiles().front());

    auto* const note = new annotation;
    list_append(&document->annotations, note);
    EXPECT_EQ(kept_by(), Types{riff});
    list_remove(note);
    delete note;

    document->link_url = L"https://example.org";
    EXPECT_EQ(kept_by(), Types{riff});
    document->link_url = {};

    ASSERT_TRUE(ensure_impasto_map(document.get()));
    EXPECT_EQ(kept_by().size(), std::size(types)) << "it is flat";
    const uint32_t flat = document->depth_plane->GetConstValue(), raised = flat + 7;
    document->depth_plane->pb_put(5, 5, 1, &raised);
    EXPECT_EQ(kept_by(), (Types{riff, photoshop}));
    document->depth_plane->pb_put(5, 5, 1, &flat);

    new_mask_channel(document.get(), document.get(), L"Panel");
    EXPECT_EQ(kept_by(), (Types{riff, photoshop, pict}));
    save_format_of(*document).SetType(tiff);
    save_format_of(*document).keep_alpha = true; // it came with one
    EXPECT_EQ(kept_by(), (Types{riff, photoshop, tiff, targa, pict}));
    new_mask_channel(document.get(), document.get(), L"Another");
    EXPECT_EQ(kept_by(), (Types{riff, photoshop}));
}

TEST_F(Saving, KeepsOneClearPictureAsPngAndNothingElseOfLayers)
{
    const auto is_kept = [this] { return type_keeps_all(*document, file_type_id::png); };
    layer* const only = add_layer(document->bounds, 0x40FF0000);
    EXPECT_FALSE(is_kept()) << "the canvas is seen";
    document->flags |= cruiser_flag::hidden;
    EXPECT_TRUE(is_kept());
    only->opacity = 0x8000;
    EXPECT_FALSE(is_kept());
    only->opacity = 0xFFFF;
    offset_layer(document.get(), only, 10, 0);
    EXPECT_FALSE(is_kept()) << "the paint goes on beyond the edge";
    offset_layer(document.get(), only, -10, 0);
    EXPECT_TRUE(is_kept());
    fill(*document, {10, 10, 20, 20}, 0x0000FF00);
    EXPECT_FALSE(is_kept());
}

TEST_F(Saving, IsNoQuestionWhereAPainterOnlyLookedAround)
{
    const ShownPixels window(*document);
    cruiser* const layers[] = {add_layer({10, 10, 60, 60}), add_layer({20, 20, 60, 60})};
    cruiser_group* const group = new_cruiser_group();
    put_layer(*group, top_of(*document));
    fill_picture_rect(document.get(), {10, 10, 50, 50}, 0, true, false);
    take_stored_mask(*document); // drawn, and in the file
    mark_document_modified(document.get(), false);
    choose_layer(document.get(), layers[0], false);
    choose_layer(document.get(), layers[1], false);
    clear_current_layer(document.get(), true);
    select_all_layers();
    deselect_all_layers();
    select_layers_in_rect(document.get(), {0, 0, 15 * 65536, 15 * 65536}, false);
    open_group(*document, *group, true);
    toggle_guides(*document);
    toggle_snap_to_guides(*document);
    toggle_snap_to_ruler_ticks();
    toggle_divine_proportion();
    toggle_layout_grid();
    EXPECT_TRUE(document->modified) << "it can be saved";
    ASSERT_EQ(unsaved_work(*document), UnsavedWork::None);
    EXPECT_TRUE(confirm_close_document(*document));
    show_layer(*document, *layers[0], false);
    EXPECT_EQ(unsaved_work(*document), UnsavedWork::Picture);
}

TEST_F(Saving, IsNoQuestionWhereOnlyAPlainSelectionChanged)
{
    const auto select = [this] { make_rectangle_selection(document.get(), {10, 10, 50, 50}, SelectionMode::Replace); };
    mark_document_modified(document.get(), false);
    select();
    EXPECT_TRUE(document->modified) << "it can be saved";
    EXPECT_TRUE(confirm_close_document(*document));
    select_nothing(document.get());
    EXPECT_TRUE(confirm_close_document(*document));
    note_document_changed(*document);
    select();
    EXPECT_EQ(unsaved_work(*document), UnsavedWork::Picture) << "there is other work";
}

TEST_F(Saving, WithoutLayersLeavesThemAsUnsavedAsBefore)
{
    add_layer({10, 10, 100, 100});
    save_format_of(*document).SetType(file_type_id::jpeg);
    for (const bool changed : {true, false}) {
        mark_document_modified(document.get(), changed);
        document_was_saved(*document);
        EXPECT_EQ(document->modified, changed);
    }
}

TEST_F(Saving, AsEpsIsNoWayBackToThePicture)
{
    const std::wstring path = (folder.path / "poster.eps").wstring();
    document->SetFilePath(path);
    save_format_of(*document).SetType(file_type_id::eps);
    mark_document_modified(document.get(), true);
    document_was_saved(*document);
    EXPECT_TRUE(document->modified);
    EXPECT_EQ(std::ranges::count(recent_documents(), path, &RecentDocument::path), 0);
}

TEST(FileTypes, FollowFromTheEndOfTheName)
{
    const std::pair<const wchar_t*, file_type_id> names[] = {
        {L"picture.JPG", file_type_id::jpeg},     {L"/old.tif/picture.jpeg", file_type_id::jpeg},
        {L"a.tif.png", file_type_id::png},        {L"/old.tif/scan", file_type_id::unknown},
        {L"picture.jpe", file_type_id::unknown},  {L"picture.zemimage", file_type_id::zem},
        {L"/folder/.png", file_type_id::unknown}, {L"picture.", file_type_id::unknown},
    };
    for (const auto& [name, type] : names)
        EXPECT_EQ(file_format_from_ostype(type_of_file_name(name)), type) << w_to_utf8(name);
}

TEST_F(Saving, KnowsAPictureUnderAnotherTypesNameAndGivesItItsOwn)
{
    ASSERT_EQ(SaveAs("right.png", file_type_id::png), SaveResult::Saved);
    const std::string picture = folder.Read("right.png");
    for (const char* const name : {"wrong.jpg", "scan"}) {
        folder.Write(name, picture);
        const Owned<canvas> read(open_document_by_type({.path = (folder.path / name).wstring()}));
        ASSERT_TRUE(read) << name;
        EXPECT_EQ(save_format_of(*read).format, file_type_id::png);
        read->from_file = true;
        read->pixels->pb_put(5, 5, 1, std::vector<uint32_t>{0x00123456}.data());
        MemoryScreen screen{1024, 768};
        screen.TypeKey(VK_RETURN); // the proposed name
        ASSERT_TRUE(save_document(read.get()));
        EXPECT_EQ(read->file_name, fs::path(name).replace_extension("png").string());
        EXPECT_EQ(folder.Read(name), picture);
    }
}

TEST_F(Saving, WhileClosingPutsThePictureIntoTheRecentOnes)
{
    ASSERT_EQ(SaveAs("picture.rif", file_type_id::riff), SaveResult::Saved);
    document->from_file = true;
    mark_document_modified(document.get(), true);
    MemoryScreen screen{1024, 768};
    screen.TypeKey(VK_RETURN); // yes, save it
    ASSERT_TRUE(confirm_close_document(*document));
    ASSERT_FALSE(recent_documents().empty());
    EXPECT_EQ(recent_documents().front().path, document->GetFilePath().GetWide());
}

TEST_F(Saving, WhileClosingKeepsLayersThatTheFormerTypeLeftOut)
{
    add_layer({10, 10, 100, 100});
    add_layer({50, 50, 100, 100});
    document->SetFilePath((folder.path / "picture.jpg").wstring());
    save_format_of(*document).SetType(file_type_id::jpeg);
    document->from_file = true;
    mark_document_modified(document.get(), true);
    MemoryScreen screen{1024, 768};
    screen.TypeKey(VK_RETURN); // yes, save it
    screen.TypeText((folder.path / "picture.rif").wstring());
    screen.TypeKey(VK_RETURN);
    ASSERT_TRUE(confirm_close_document(*document));
    const Owned<canvas> read(open_document_by_type({.path = document->GetFilePath().GetWide()}));
    ASSERT_TRUE(read);
    EXPECT_EQ(list_count(&read->members), 2);
}

TEST_F(Saving, WhileClosingKeepsASelectionInATypeThatHasSuch)
{
    ASSERT_EQ(SaveAs("photo.jpg", file_type_id::jpeg), SaveResult::Saved);
    const std::string photo = folder.Read("photo.jpg");
    document->from_file = true;
    mark_document_modified(document.get(), false);
    make_oval_selection(document.get(), {10, 10, 50, 50}, SelectionMode::Replace);
    MemoryScreen screen{1024, 768};
    screen.TypeKey(VK_RETURN); // yes, save it
    screen.TypeText((folder.path / "photo.rif").wstring());
    screen.TypeKey(VK_RETURN);
    ASSERT_TRUE(confirm_close_document(*document));
    EXPECT_EQ(folder.Read("photo.jpg"), photo);
    const Owned<canvas> read(open_document_by_type({.path = document->GetFilePath()}));
    ASSERT_TRUE(read);
    EXPECT_TRUE(picture_has_selection(read.get()));
}

TEST_F(Saving, WhileClosingANewPictureKeepsItsLayersWhateverTypeWasUsedLast)
{
    MemoryScreen screen{1024, 768};
    document->follow_last_format = true;
    screen.TypeText((folder.path / "export.jpg").wstring());
    screen.TypeKey(VK_RETURN);
    screen.TypeKey(VK_RETURN); // its options
    ASSERT_TRUE(save_document_as(document.get()));
    ASSERT_EQ(save_format_of(*document).format, file_type_id::jpeg);

    const Owned<canvas> next(new_document(100, 100, "", 0xFFFFFFFF, false));
    ASSERT_TRUE(next);
    next->follow_last_format = true;
    put_layer(*new_text_layer({0x320000, 0x960000}, next.get()), top_of(*next));
    screen.TypeText((folder.path / "layers").wstring());
    screen.TypeKey(VK_RETURN);
    EXPECT_TRUE(save_closing_document(*next));
    EXPECT_EQ(save_format_of(*next).format, file_type_id::riff);
}

// A second tap on "Close" would close the picture that the first one asks about.
TEST_F(Saving, WhileClosingLeavesClicksThatWait)
{
    static int clicks = 0;
    RegisterClass({.name = L"CountingButton", .procedure = [](HWND window, UINT message, WPARAM w, LPARAM l) {
                       clicks += message == WM_LBUTTONDOWN;
                       return DefWindowProcW(window, message, w, l);
                   }});
    MemoryScreen screen{1024, 768};
    HWND const button =
        CreateWindowExW(0, L"CountingButton", L"", WS_POPUP | WS_VISIBLE, 0, 0, 100, 100, nullptr, 0, nullptr, nullptr);
    mark_document_modified(document.get(), true);
    screen.Click(50, 50);
    screen.TypeKey(VK_ESCAPE);
    EXPECT_FALSE(confirm_close_document(*document));
    EXPECT_EQ(clicks, 0);
    DestroyWindow(button);
}

// Earlier versions left them behind when they were killed.
TEST_F(Saving, RemovesUnfinishedFilesOfItsOwnOnly)
{
    document->pixels->pb_put(5, 5, 1, std::vector<uint32_t>{0x00123456}.data());
    add_layer({10, 10, 60, 60});
    ASSERT_EQ(SaveAs("picture.rif", file_type_id::riff), SaveResult::Saved);
    const fs::path picture = folder.path / "picture.rif";
    const auto copy = [&](const char* name, uintmax_t size) {
        const fs::path path = folder.path / name;
        fs::copy_file(picture, path);
        fs::resize_file(path, std::min(size, fs::file_size(path)));
        return path;
    };
    const fs::path cut = copy("picture.rif.a1B2c3", fs::file_size(picture) / 8);
    const fs::path whole = copy("picture.rif.backup", UINTMAX_MAX);
    const fs::path other = copy("other.rif.a1B2c3", fs::file_size(picture) / 8);
    const fs::path being_written = copy("picture.rif.d4E5f6", fs::file_size(picture) / 8);
    const fs::path text = folder.Write("picture.rif.letter", std::string(500, 'a'));
    const std::ofstream writer(being_written, std::ios::app);

    ASSERT_EQ(SaveAs("picture.rif", file_type_id::riff), SaveResult::Saved);
    EXPECT_FALSE(fs::exists(cut));
    for (const fs::path& kept : {picture, whole, other, being_written, text})
        EXPECT_TRUE(fs::exists(kept)) << kept;
}
