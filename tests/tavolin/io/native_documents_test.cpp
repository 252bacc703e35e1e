#include "platform/renderer/impasto.h"
#include "riplib/combine_methods.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/cloning/auto_painting_settings.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/nozzle_cells.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/save_format.h"
#include "tavolin/document/selection.h"
#include "tavolin/effects/mosaic/mosaic.h"
#include "tavolin/io/document_preview.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/native/record_writer.h"
#include "tavolin/layers/annotations.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/wet/impasto.h"
#include "tavolin/selection/path_conversion.h"
#include "tavolin/selection/selection_commands.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/selection/stored_selection.h"
#include "tavolin/shapes/frisket_block.h"
#include "tavolin/shapes/shape_record.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/painting/painter.h"

#include "platform/media/riff.h"
#include "platform/toolbox/memory.h"
#include "tavolin/document/shape.h"
#include "tavolin/upcalls/drawn_layers.h"
#include "tavolin/upcalls/selections.h"

#include <cstring>
#include <functional>
#include <random>
#include <sstream>

namespace
{

class NativeDocuments : public testing::Test
{
protected:
    NativeDocuments() : document(new_document(300, 500, L"", 0x00FFFFFF, false))
    {
        Feature::Instance().Add("LayerGroups");
        document->resolution = 150.5f;
        for (int row = 0; row < 300; row++)
            document->pixels->pb_put(row, 0, 500, Noise(500).data());
    }

    std::vector<uint32_t> Noise(int count)
    {
        std::vector<uint32_t> pixels;
        for (int i = 0; i < count; i++)
            pixels.push_back(random() & 0xFF3F3F3F);
        return pixels;
    }

    layer* AddLayer(cruiser_group& parent, const wchar_t* name, Rect area)
    {
        layer* made = new_layer_for_rect(document.get(), area, 0xFF000000);
        made->bounds = area;
        made->origin_h = int16_t(area.left - made->content_h);
        made->origin_v = int16_t(area.top - made->content_v);
        made->name = name;
        made->opacity = 0x8000;
        made->composite_method = method_count - 1;
        for (int row = area.top; row < area.bottom; row++)
            made->pixels->pb_put(row - made->origin_v, area.left - made->origin_h, area.right - area.left,
                                 Noise(area.right - area.left).data());
        put_layer(*made, top_of(parent));
        return made;
    }

    Owned<canvas> SaveAndOpen(bool uncompressed = false)
    {
        document->uncompressed = uncompressed;
        std::stringstream stream;
        EXPECT_EQ(write_riff_document(stream, *document, {}), SaveResult::Saved);
        file = stream.str();
        return Owned<canvas>(read_riff_document(stream, L"", {}));
    }

    static std::vector<uint32_t> PixelsOf(const picture& source)
    {
        std::vector<uint32_t> pixels;
        for (int row = source.bounds.top; row < source.bounds.bottom; row++) {
            std::vector<uint32_t> line(size_t(source.bounds.right - source.bounds.left));
            source.pixels->pb_get(row - source.origin_v, source.bounds.left - source.origin_h, int(line.size()),
                                  line.data());
            pixels.insert(pixels.end(), line.begin(), line.end());
        }
        return pixels;
    }

    static std::vector<cruiser*> Members(cruiser_group& group)
    {
        std::vector<cruiser*> members;
        for (cruiser& object : list_members<cruiser>(group.members))
            members.push_back(&object);
        return members;
    }

    std::mt19937 random{7};
    Owned<canvas> document;
    std::string file;
};

} // namespace

TEST_F(NativeDocuments, SelectNothingAroundLayersInTheirChannels)
{
    for (const bool view_masked : {false, true}) {
        layer* const object = AddLayer(*document, L"Layer", {50, 60, 150, 180});
        new_mask_channel(document.get(), object, L"Channel")->view_masked = view_masked;
        const Owned<canvas> read = SaveAndOpen();
        ASSERT_TRUE(read);
        const auto& same = static_cast<const layer&>(*Members(*read).back());
        uint8_t value = 0;
        channel_get_mask_packed(static_cast<const mask_channel*>(same.mask_channels.next), 45 - same.origin_v,
                                55 - same.origin_h, 1, &value);
        EXPECT_EQ(value, view_masked ? 255 : 0);
    }
}

TEST_F(NativeDocuments, ComeBackWithAllTheirLayers)
{
    layer* bottom = AddLayer(*document, L"Bottom \x65E5", {-20, 30, 100, 200});
    cruiser_group* group = new_cruiser_group();
    group->name = L"Group";
    put_layer(*group, top_of(*document));
    layer* inner = AddLayer(*group, L"Inner", {50, 60, 250, 480});
    layer* top = AddLayer(*document, L"Top", {0, 0, 10, 10});
    top->flags |= cruiser_flag::hidden;
    top->link_url = L"A note";
    document->current_layer = inner;

    for (const bool uncompressed : {false, true}) {
        const Owned<canvas> read = SaveAndOpen(uncompressed);
        ASSERT_TRUE(read);
        EXPECT_EQ(read->resolution, 150.5f);
        EXPECT_EQ(PixelsOf(*read), PixelsOf(*document));
        const auto members = Members(*read);
        ASSERT_EQ(members.size(), 3u);
        EXPECT_EQ(members[0]->name, bottom->name);
        EXPECT_EQ(members[0]->bounds, bottom->bounds);
        EXPECT_EQ(PixelsOf(dynamic_cast<layer&>(*members[0])), PixelsOf(*bottom));
        EXPECT_EQ(members[1]->name, L"Group");
        EXPECT_TRUE(members[2]->IsHidden());
        EXPECT_EQ(members[2]->link_url, L"A note");
        const auto inside = Members(dynamic_cast<cruiser_group&>(*members[1]));
        ASSERT_EQ(inside.size(), 1u);
        auto& same = dynamic_cast<layer&>(*inside[0]);
        EXPECT_EQ(PixelsOf(same), PixelsOf(*inner));
        EXPECT_EQ(same.opacity, 0x8000);
        EXPECT_EQ(same.composite_method, method_count - 1);
        EXPECT_EQ(read->current_layer, &same);
    }
}

TEST_F(NativeDocuments, OpenWithLayersFarAwayAndTheirMasks)
{
    set_current_document(document.get());
    layer* const far = AddLayer(*document, L"Far", {10, 20, 110, 220});
    ASSERT_TRUE(create_layer_mask_covering(far, document->bounds, 255));
    const uint8_t value = 77;
    far->layer_mask->database->pb_put_mask_packed(50, 60, 1, &value);
    for (const Point place : {Point{10, 17000}, Point{32000, 32500}, Point{-32000, -300}}) {
        offset_layer(document.get(), far, place.h - far->bounds.left, place.v - far->bounds.top);
        const Owned<canvas> read = SaveAndOpen();
        ASSERT_TRUE(read);
        EXPECT_LT(file.size(), 2'000'000u);
        set_current_document(read.get());
        auto& same = dynamic_cast<layer&>(*Members(*read).at(0));
        EXPECT_EQ(same.bounds, far->bounds);
        EXPECT_EQ(PixelsOf(same), PixelsOf(*far));
        offset_layer(read.get(), &same, 20 - same.bounds.left, 10 - same.bounds.top);
        uint8_t seen = 0;
        read_layer_mask_block(*same.layer_mask, {50, 60, 51, 61}, &seen);
        EXPECT_EQ(seen, value);
        EXPECT_LE(same.origin_h, -50); // there is room to paint again
        EXPECT_GE(same.origin_h + same.width, document->width + 50);
        set_current_document(document.get());
    }
    set_current_document(nullptr);
}

// Copies for recovery are written by themselves: commands must go on working within the same bounds.
TEST_F(NativeDocuments, KeepOnlyWhatIsPaintedAndHowFarALayerReaches)
{
    layer* const painted = AddLayer(*document, L"Painted", {40, 50, 60, 90});
    layer* const everywhere = AddLayer(*document, L"Everywhere", {40, 50, 60, 90});
    painted->masking_on = true; // the other one also shows where it is clear
    const Rect larger = {10, 20, 200, 300};
    painted->bounds = everywhere->bounds = larger;
    const Owned<canvas> read = SaveAndOpen();
    EXPECT_EQ(painted->bounds, larger);
    const auto members = Members(*read);
    ASSERT_EQ(members.size(), 2u);
    EXPECT_EQ(members[0]->bounds, larger);
    EXPECT_EQ(members[1]->bounds, larger);

    offset_layer(document.get(), painted, -200, 150); // partly out of the picture
    EXPECT_EQ(Members(*SaveAndOpen()).at(0)->bounds, moved_rect(larger, -200, 150));
}

// As on a new one, the first brush chooses how its paint lies on what is below.
TEST_F(NativeDocuments, LeaveTheMethodOfEmptyLayersToTheFirstBrush)
{
    for (const bool painted : {false, true}) {
        layer* const made = AddLayer(*document, L"", {0, 0, int16_t(painted), int16_t(painted)});
        made->bounds = {30, 40, 250, 350};
        made->masking_on = true;
        made->composite_method = 0;
    }
    const Owned<canvas> read = SaveAndOpen();
    const auto members = Members(*read);
    ASSERT_EQ(members.size(), 2u);
    EXPECT_TRUE(dynamic_cast<layer&>(*members[0]).auto_method);
    EXPECT_FALSE(dynamic_cast<layer&>(*members[1]).auto_method);
    EXPECT_EQ(members[0]->bounds, (Rect{30, 40, 250, 350}));
}

TEST_F(NativeDocuments, KnowTheCellsOfANozzle)
{
    EXPECT_FALSE(nozzle_cells_of(*SaveAndOpen()));
    set_nozzle_cells(*document, {.width = 100, .height = 100, .rank_counts = {5, 3, 1}, .rank_dimensions = 2});
    const Owned<canvas> read = SaveAndOpen();
    const std::optional<StructuredCloneParams> cells = nozzle_cells_of(*read);
    ASSERT_TRUE(cells);
    EXPECT_EQ(cells->rank_counts[1], 3);
    EXPECT_EQ(cells->columns, 5);
    read->height = 150; // resized
    read->width = 250;
    EXPECT_EQ(nozzle_cells_of(*read)->width, 50);
}

TEST_F(NativeDocuments, KeepWhatLiesInTheDeepestGroup)
{
    cruiser_group* holder = document.get();
    for (int level = 0; level < cruiser_iterator::max_level; level++) {
        cruiser_group* const group = new_cruiser_group();
        put_layer(*group, top_of(*holder));
        holder = group;
    }
    AddLayer(*holder, L"Deep", {0, 0, 10, 10});
    const Owned<canvas> read = SaveAndOpen();
    ASSERT_TRUE(read);
    cruiser_iterator walk(read->members, false, true);
    const cruiser* const deep = walk.next();
    ASSERT_TRUE(deep);
    EXPECT_EQ(deep->name, L"Deep");
    EXPECT_EQ(deep->depth, cruiser_iterator::max_level + 1);
}

TEST_F(NativeDocuments, KeepChannelsMasksAndRelief)
{
    layer* owner = AddLayer(*document, L"Layer", {20, -30, 120, 100});
    mask_channel* channel = new_mask_channel(document.get(), document.get(), L"Channel");
    const uint8_t values[] = {1, 2, 3};
    channel->database->pb_put_mask_packed(10, 20, 3, values);
    ASSERT_TRUE(create_layer_mask_channel(owner, owner->bounds, {0, 0, 300, 500}, 255));
    const Rect covered = mask_channel_get_bounds(*owner->layer_mask);
    owner->layer_mask->database->pb_put_mask_packed(30 - covered.top, 40 - covered.left, 3, values);
    ASSERT_TRUE(ensure_impasto_depth_database(owner));
    const uint32_t depth = 0x9123;
    owner->depth_plane->pb_put(owner->content_v + 5, owner->content_h + 6, 1, &depth);

    const Owned<canvas> read = SaveAndOpen();
    ASSERT_TRUE(read);
    ASSERT_EQ(list_count(&read->mask_channels), 1);
    const mask_channel& same = *list_members<mask_channel>(read->mask_channels).begin();
    EXPECT_EQ(same.name, L"Channel");
    uint8_t found[3];
    same.database->pb_get_mask_packed(10, 20, 3, found, false);
    EXPECT_THAT(found, testing::ElementsAre(1, 2, 3));

    const auto& layer_read = dynamic_cast<layer&>(*Members(*read).at(0));
    ASSERT_TRUE(layer_read.layer_mask);
    const Rect area = mask_channel_get_bounds(*layer_read.layer_mask);
    layer_read.layer_mask->database->pb_get_mask_packed(30 - area.top, 40 - area.left, 3, found, false);
    EXPECT_THAT(found, testing::ElementsAre(1, 2, 3)) << "a mask stays in its place";
    EXPECT_EQ(layer_read.depth_plane->GetPixel(layer_read.content_v + 5, layer_read.content_h + 6), depth);
}

TEST_F(NativeDocuments, KeepPathsAnnotationsRulersAndPaintingSettings)
{
    auto* path = new frisket;
    path->flags = frisket_flag::inverted;
    path->name = L"Path";
    path->points = {{0, 0}, {0x50000, 0}, {0, 0x60000}, {0, 0}};
    auto* hole = new frisket;
    hole->control_points = {{0x10000, {0, 0}, {0, 0x10000}, {0x10000, 0}}, {0x10000, {0x20000, 0}, {}, {}}};
    list_append(&path->children, hole);
    path->flags |= frisket_flag::active;
    list_append(&document->friskets, path);
    document->selection_active = true;
    auto* note = new annotation;
    note->area = {1, 2, 3, 4};
    note->text = L"Ultramarin \x2013 dunkel";
    list_append(&document->annotations, note);
    document->ruler.origin = {0x10000, 0x20000};
    document->auto_painting = std::make_shared<AutoPaintingSettings>();
    document->auto_painting->number_of_strokes = 0x23456;

    const Owned<canvas> read = SaveAndOpen();
    ASSERT_EQ(list_count(&read->friskets), 1);
    const frisket& same = *list_members<frisket>(read->friskets).begin();
    EXPECT_EQ(same.name, L"Path");
    EXPECT_EQ(same.points, path->points);
    EXPECT_TRUE(same.flags & frisket_flag::inverted);
    EXPECT_TRUE(same.flags & frisket_flag::active);
    ASSERT_EQ(list_count(&same.children), 1);
    EXPECT_GT((*list_members<frisket>(same.children).begin()).points.size(), 10u) << "drawn from its curves";
    const annotation& same_note = *list_members<annotation>(read->annotations).begin();
    EXPECT_EQ(same_note.area, note->area);
    EXPECT_EQ(same_note.text, note->text);
    EXPECT_EQ(read->ruler.origin, document->ruler.origin);
    ASSERT_NE(read->auto_painting, nullptr);
    EXPECT_EQ(*read->auto_painting, *document->auto_painting);
}

TEST_F(NativeDocuments, KeepNotesOfALayerWhereItWasMovedTo)
{
    layer* const moved = AddLayer(*document, L"Moved", {10, 20, 60, 90});
    offset_layer(document.get(), moved, 85, 65);
    add_annotation(*document, *moved, {80, 110}, {90, 200});
    const Owned<canvas> read = SaveAndOpen();
    const auto& same = static_cast<picture&>(static_cast<layer&>(*read->members.next));
    const AnnotationLine line = annotation_line(same, *list_members<const annotation>(same.annotations).begin());
    EXPECT_EQ(line.source, (Point{80, 110}));
    EXPECT_EQ(line.destination, (Point{90, 200}));
}

TEST_F(NativeDocuments, KeepHiddenReliefTheDefaultLinkAndAFaintSelection)
{
    ASSERT_TRUE(ensure_impasto_map(document.get()));
    document->impasto_display = false;
    document->impasto_map->lights_slopes_only = true;
    document->flags |= cruiser_flag::link_rectangle;
    fill_picture_rect(document.get(), document->Whole(), 0xFF102030, true, false);
    fill_picture_rect(document.get(), {10, 20, 60, 90}, 0xA0102030, true, false);
    take_stored_mask(*document);
    Owned<canvas> read = SaveAndOpen();
    EXPECT_FALSE(read->impasto_display);
    EXPECT_TRUE(read->impasto_map->lights_slopes_only);
    EXPECT_TRUE(read->flags & cruiser_flag::link_rectangle);
    EXPECT_TRUE(picture_has_selection(read.get()));
    EXPECT_EQ(read->mask_bounds, (Rect{10, 20, 60, 90}));

    document->selection_active = false;
    document->impasto_display = true;
    read = SaveAndOpen();
    EXPECT_TRUE(read->impasto_display);
    EXPECT_FALSE(picture_has_selection(read.get()));
}

TEST_F(NativeDocuments, KeepWhatIsSelected)
{
    const auto selected = [](const canvas& one) {
        return std::vector{point_in_selection(&one, {50, 50}), point_in_selection(&one, {50, 100}),
                           point_in_selection(&one, {150, 100})};
    };
    set_current_document(document.get());
    bool is_rect = false;
    make_rectangle_selection(document.get(), {10, 20, 90, 80}, SelectionMode::Replace);
    Owned<canvas> read = SaveAndOpen();
    EXPECT_EQ(selected(*read), (std::vector{true, false, false}));
    EXPECT_TRUE(picture_has_selection(read.get(), &is_rect) && is_rect);
    EXPECT_EQ(read->mask_bounds, (Rect{10, 20, 90, 80}));

    set_current_document(document.get());
    invert_selection(*document);
    read = SaveAndOpen();
    EXPECT_EQ(selected(*read), (std::vector{false, true, true}));

    set_current_document(document.get());
    deselect();
    EXPECT_FALSE(picture_has_selection(SaveAndOpen().get()));

    fill_picture_rect(document.get(), document->Whole(), 0xFF102030, true, false);
    fill_picture_rect(document.get(), {10, 20, 60, 90}, 0x40102030, true, false);
    take_stored_mask(*document);
    read = SaveAndOpen();
    EXPECT_TRUE(read->selection_is_mask) << "paths would make it hard when it is moved";
    EXPECT_TRUE(list_is_empty(&read->friskets));
}

TEST_F(NativeDocuments, KeepWherePaintGoesAndWhichGroupsAreOpen)
{
    cruiser_group* const group = new_cruiser_group();
    group->open = true;
    put_layer(*group, top_of(*document));
    set_current_document(document.get());
    make_oval_selection(document.get(), {10, 20, 90, 80}, SelectionMode::Replace);
    for (const int mode : {0, 1, 2}) {
        set_frisket_draw_mode(*document, mode);
        const Owned<canvas> read = SaveAndOpen();
        EXPECT_EQ(read->path_mode, mode != 0);
        EXPECT_TRUE(mode == 0 || read->path_mode_alt == (mode == 2));
        EXPECT_TRUE(picture_has_selection(read.get()));
        EXPECT_TRUE(static_cast<cruiser*>(read->members.next)->open);
    }
}

// Where no command opens groups, and none ends a selection.
TEST_F(NativeDocuments, GoThroughTheSimplifiedEditionAsTheyWere)
{
    cruiser_group* const group = new_cruiser_group();
    put_layer(*group, top_of(*document));
    AddLayer(*group, L"Leaf", {10, 20, 60, 90});
    set_current_layer(document.get(), group);
    set_current_document(document.get());
    make_oval_selection(document.get(), {10, 20, 90, 80}, SelectionMode::Replace);
    for (const int mode : {0, 1, 2}) {
        set_frisket_draw_mode(*document, mode);
        std::stringstream whole, simplified;
        ASSERT_EQ(write_riff_document(whole, *document, {}), SaveResult::Saved);
        ASSERT_TRUE(Feature::Instance().LoadEdition(find_shipped_file(L"SimplifiedEdition.xml")));
        Owned<canvas> read(read_riff_document(whole, L"", {}));
        EXPECT_FALSE(read->path_mode) << "paint would not go everywhere";
        ASSERT_EQ(Members(*read).at(0)->type, CruiserType::Group);
        EXPECT_TRUE(Members(*read)[0]->open) << "its layers could not be chosen";
        EXPECT_FALSE(read->current_layer) << "groups take no paint";
        ASSERT_EQ(write_riff_document(simplified, *read, {}), SaveResult::Saved);
        Feature::Instance().UseCompiledNames();
        Feature::Instance().Add("LayerGroups");

        read.reset(read_riff_document(simplified, L"", {}));
        EXPECT_EQ(Members(static_cast<cruiser_group&>(*Members(*read).at(0))).size(), 1u);
        EXPECT_TRUE(picture_has_selection(read.get()));
        EXPECT_EQ(read->path_mode, mode != 0);
        EXPECT_TRUE(mode == 0 || read->path_mode_alt == (mode == 2));
    }
}

TEST_F(NativeDocuments, HaveTheStatedLayout)
{
    document->paper_color = 0x123456;
    SaveAndOpen(true);
    const auto bytes_at = [&](size_t place, size_t count) { return file.substr(place, count); };
    EXPECT_EQ(bytes_at(0, 16), std::string("\0\x02\x20\0\x01\x2C\x01\xF4\0\x03\0\x07\x01\0\0\0", 16));
    EXPECT_EQ(bytes_at(30, 4), std::string("\0\x96\x80\0", 4));
    EXPECT_EQ(bytes_at(56, 4), std::string(4, '\0'));
    EXPECT_EQ(bytes_at(64 + 200, 1), "\xC8") << "the levels follow the header";
    const size_t paper = file.find("PCOL");
    ASSERT_NE(paper, std::string::npos);
    EXPECT_EQ(file.substr(paper + 14, 16), std::string("\x0BPaper Color\0\x12\x34\x56", 16));
    std::istringstream stream(file);
    int16_t height = 0, width = 0;
    EXPECT_TRUE(riffOpenFile(stream, &height, &width));
    EXPECT_EQ(height, 300);
    EXPECT_EQ(width, 500);
}

TEST_F(NativeDocuments, ThatAreDamagedLeaveNothingBehind)
{
    AddLayer(*document, L"Layer", {0, 0, 40, 40});
    SaveAndOpen();
    const size_t before = existing_documents().size();
    for (int attempt = 0; attempt < 150; attempt++) {
        std::string damaged = file;
        if (attempt % 3 == 0)
            damaged.resize(random() % damaged.size());
        for (int change = 0; change < 3 && !damaged.empty(); change++)
            damaged[random() % std::min<size_t>(damaged.size(), attempt % 2 ? 2000 : damaged.size())] = char(random());
        std::istringstream stream(damaged);
        Owned<canvas>(read_riff_document(stream, L"", {}));
        ASSERT_EQ(existing_documents().size(), before);
    }
}

TEST_F(NativeDocuments, CutBetweenTwoLayersAreRefused)
{
    AddLayer(*document, L"Layer", {0, 0, 40, 40});
    SaveAndOpen();
    const auto byte = [&](size_t place) { return size_t(uint8_t(file[place])); };
    const size_t first_layer = byte(56) << 24 | byte(57) << 16 | byte(58) << 8 | byte(59);
    ASSERT_LT(first_layer, file.size());
    std::istringstream stream(file.substr(0, first_layer));
    EXPECT_FALSE(Owned<canvas>(read_riff_document(stream, L"", {})));
}

TEST_F(NativeDocuments, LoseNoLayerAboveADamagedShape)
{
    auto* outline = new shape;
    outline->name = L"夜の海に浮かぶ小さな月の影";
    put_layer(*outline, top_of(*document));
    AddLayer(*document, L"Above", {0, 0, 40, 40});
    EXPECT_EQ(Members(*Owned<canvas>(SaveAndOpen()))[0]->name, outline->name);
    const size_t attributes = file.find(std::string("\0\x6C\0\x02\0\0\0\0\0\x02", 10));
    ASSERT_NE(attributes, std::string::npos);
    file[attributes + 3] = 9;
    std::istringstream stream(file);
    const Owned<canvas> read(read_riff_document(stream, L"", {}));
    ASSERT_TRUE(read);
    ASSERT_EQ(Members(*read).size(), 1u);
    EXPECT_EQ(Members(*read)[0]->name, L"Above");
}

TEST_F(NativeDocuments, KeepLayersOfTheDeepestGroups)
{
    cruiser_group* parent = document.get();
    for (int level = 1; level <= 20; level++) {
        cruiser_group* group = new_cruiser_group();
        put_layer(*group, top_of(*parent));
        parent = group;
    }
    AddLayer(*parent, L"Deep", {0, 0, 40, 40});
    const Owned<canvas> read = SaveAndOpen();
    ASSERT_TRUE(read);
    const std::function<int(cruiser_group&)> count_layers = [&](cruiser_group& group) {
        int count = 0;
        for (cruiser* member : Members(group))
            count += member->name == L"Deep" ? 1 : count_layers(dynamic_cast<cruiser_group&>(*member));
        return count;
    };
    EXPECT_EQ(count_layers(*read), 1);
}

TEST_F(NativeDocuments, KeepRulersAndGuidesInTheirOrder)
{
    document->ruler = {.shown = true, .unit = 3, .origin = {0x18000, -0x20000}, .snap = true};
    document->guides.shown = document->guides.snap = true;
    for (const int position : {30, 10, 20})
        add_guide(document.get(), position * 65536, true);
    add_guide(document.get(), 0x58000, false);
    document->guides.vertical[1] = {20 * 65536, 0x123456, true};
    const Owned<canvas> read = SaveAndOpen();
    ASSERT_TRUE(read);
    EXPECT_EQ(read->ruler, document->ruler);
    EXPECT_EQ(read->guides, document->guides);
    const size_t block = file.find("GUID");
    ASSERT_NE(block, std::string::npos);
    EXPECT_NE(file.find(std::string("\x01\0\0\x1E\0", 5), block), std::string::npos) << "the last one first";
}

TEST_F(NativeDocuments, KeepTheTilesOfAMosaic)
{
    auto tile = std::make_shared<MosaicTile>();
    tile->shape = tile->outline = TilePolygon({{0, 0}, {0x10000, 0}, {0, 0x10000}});
    mosaic_of(*document).Add(std::move(tile));
    const Owned<canvas> read = SaveAndOpen();
    ASSERT_TRUE(read);
    EXPECT_EQ(mosaic_of(*read).TileCount(), 1);
}

using WetDocuments = Painter;

TEST_F(WetDocuments, BringPaintOfOlderOnesBack)
{
    RecordHeader header;
    header.version = version_with_channel_table;
    header.flags = record_flag::document | record_flag::uncompressed | record_flag::water_color;
    header.height = header.width = 8;
    header.kind = int16_t(PixelKind::colour);
    header.levels = 256;
    header.wet = {2, 3, 4, 7};
    const std::vector<uint32_t> paint = {1, 2, 3, 4, 9, 9, 9, 9};
    std::stringstream stream;
    RiffRecordWriter writer(stream, header, 5);
    const auto read_row = [&](int, void* pixels) { std::ranges::copy(paint, static_cast<uint32_t*>(pixels)); };
    writer.WriteChannel(PixelKind::colour, 0, read_row, [](int) {});
    writer.WriteChannel(PixelKind::colour, 1, read_row, [](int) {});
    ASSERT_TRUE(writer.Finish(false));

    const Owned<canvas> read(read_riff_document(stream, L"", {}));
    ASSERT_TRUE(read);
    ASSERT_TRUE(database_ref_is_valid(read->digital_wet_plane));
    EXPECT_EQ(read->digital_wet_plane->GetPixel(3, 6), 4u);
    EXPECT_EQ(read->digital_wet_plane->GetPixel(3, 7), 0u);
}

TEST_F(NativeDocuments, TurnPathsOfOlderOnesIntoShapesWhenAsked)
{
    auto* const path = new frisket;
    path->flags = frisket_flag::control_points | frisket_flag::bezier_closed;
    path->control_points = {{0x10000, {0, 0}, {0, 0}, {0x90000, 0}},
                            {0x10000, {0x90000, 0}, {0x90000, 0}, {0, 0x80000}},
                            {0x10000, {0, 0x80000}, {0, 0x80000}, {0, 0}}};
    ListHead paths;
    list_append(&paths, path);
    const std::vector<uint32_t> block = build_frisket_block(paths, 0);

    RecordHeader header;
    header.version = version_with_channel_table;
    header.flags = record_flag::document | record_flag::uncompressed;
    header.height = header.width = 1;
    header.kind = int16_t(PixelKind::colour);
    header.levels = 256;
    std::stringstream stream;
    RiffRecordWriter writer(stream, header, 5);
    writer.WriteChannel(
        PixelKind::colour, 0, [](int, void* pixels) { *static_cast<uint32_t*>(pixels) = 0; }, [](int) {});
    writer.WriteResource('QWKT', 0, "", {reinterpret_cast<const uint8_t*>(block.data()), block.size() * 4});
    ASSERT_TRUE(writer.Finish(false));

    const auto open = [&](PathsAnswer answer) {
        stored_paths_answer() = answer;
        return Owned<canvas>(read_riff_document(stream, L"", {.convert_paths = true, .use_stored_paths_answer = true}));
    };
    EXPECT_FALSE(open(PathsAnswer::Cancel));
    const Owned<canvas> without = open(PathsAnswer::Drop);
    EXPECT_TRUE(list_is_empty(&without->members));
    EXPECT_TRUE(save_format_of(*without).file_holds_more) << "Save would remove them from the file";
    const Owned<canvas> read = open(PathsAnswer::Convert);
    EXPECT_FALSE(save_format_of(*read).file_holds_more);
    EXPECT_TRUE(list_is_empty(&read->friskets));
    ASSERT_EQ(Members(*read).size(), 1u);
    const auto& outline = dynamic_cast<shape&>(*Members(*read)[0]);
    ASSERT_EQ(outline.points.size(), 3u);
    EXPECT_EQ(outline.points[1].c2, path->control_points[1].c2);
    EXPECT_FALSE(outline.IsFilled());
    frisket_list_dispose(paths);
}

TEST_F(NativeDocuments, PreviewsAreSmallAndKeepThinLines)
{
    constexpr uint32_t lines[5] = {0, 0, 0xFFFFFF, 0xFFFFFF, 0xFFFFFF};
    for (int v = 5; v < 10; ++v)
        document->pixels->pb_put(v, 5, 5, lines);
    EXPECT_EQ(preview_step(0x10000), 1);
    EXPECT_EQ(preview_step(0x8000), 2);
    EXPECT_EQ(preview_step(0x10000 * 120 / 1000), 10);
    const Handle preview = build_document_preview(document.get());
    Rect bounds;
    std::memcpy(&bounds, *preview, sizeof bounds);
    EXPECT_EQ(bounds, (Rect{0, 0, 60, 100}));
    uint32_t pixel;
    std::memcpy(&pixel, *preview + 8 + 4 * (100 + 1), 4);
    EXPECT_EQ(pixel, 0x999999u);

    SaveAndOpen();
    std::istringstream stream(file);
    const Handle stored = read_riff_preview(stream);
    ASSERT_TRUE(stored);
    EXPECT_TRUE(std::equal(*preview, *preview + GetHandleSize(preview), *stored));
    DisposeHandle(stored);
    DisposeHandle(preview);
}

TEST_F(NativeDocuments, ShowHowFarTheyAreWhilePreviewsAreMade)
{
    static int steps;
    const auto steps_of = [this](bool with_preview) {
        steps = 0;
        const ProgressSilence counting([] { ++steps; });
        std::ostringstream stream;
        write_riff_document(stream, *document, {.with_preview = with_preview});
        return steps;
    };
    EXPECT_GE(steps_of(true), steps_of(false) + 100) << "where memory is short, they take longer than the rest";
}

TEST(ShapeRecords, ComeBackWithTheirChildren)
{
    const Owned<shape> outline(new shape);
    outline->name = L"Oval";
    outline->link_url = L"link";
    outline->fill_color = 0x123456;
    outline->flags |= uint32_t(method_count - 1) << shape_flag::fill_method_shift;
    outline->points = {{point_flag::corner, {1, 2}, {3, 4}, {5, 6}, {7, 8, 9}}};
    list_append(&outline->children, new shape);
    std::stringstream stream;
    write_shape_record(*outline, stream);
    EXPECT_EQ(stream.str().size(), 108u + 80 + 2 + 6 + 108 + 40 + 2);
    const Owned<shape> read(new shape);
    ASSERT_TRUE(read_shape_record(stream, *read));
    EXPECT_EQ(read->name, L"Oval");
    EXPECT_EQ(read->link_url, L"link");
    EXPECT_EQ(read->fill_color, 0x123456u);
    EXPECT_EQ(read->FillMethod(), method_count - 1);
    EXPECT_EQ(read->points, outline->points);
    EXPECT_EQ(list_count(&read->children), 1);
    std::istringstream cut(stream.str().substr(0, 200));
    const Owned<shape> partial(new shape);
    EXPECT_FALSE(read_shape_record(cut, *partial));
}
