#include "tavolin/materials/nozzle.h"

#include "bristlon/shared/fixed_math.h"
#include "riplib/picture_database.h"
#include "tavolin/brushes/brush_controls.h"
#include "tavolin/brushes/control_table.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/nozzle_cells.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/materials/library_items.h"
#include "tavolin/undo/undo_commands.h"
#include "tests/tavolin/views/document_window_fixture.h"

#include <filesystem>

using Nozzle = DocumentOnScreen;

TEST_F(Nozzle, HasACellForEachLayerAsItLooks)
{
    constexpr uint32_t red = 0xFF0000, blue = 0x0000FF;
    const auto add_square = [this](int16_t side, uint32_t colour) {
        layer* const square = AddLayer();
        const std::vector<uint32_t> row(size_t(side), colour);
        for (int v = 0; v < side; ++v)
            square->pixels->pb_put(100 - square->origin_v + v, 100 - square->origin_h, side, row.data());
        square->opacity = 0xFFFF;
        square->masking_on = true;
    };
    add_square(20, red);
    add_square(10, blue);
    ASSERT_TRUE(make_nozzle_from_layers());

    const StructuredCloneParams& nozzle = current_nozzle();
    EXPECT_EQ(nozzle.width, 20);
    EXPECT_EQ(nozzle.height, 20);
    EXPECT_EQ(nozzle.rank_counts[0], 2);
    const auto pixel = [&](int h, int v) { return nozzle.nozzle->pixels->GetPixel(v, h); };
    EXPECT_EQ(pixel(0, 0), red);
    EXPECT_EQ(pixel(30, 10), blue); // in the middle of its cell
    EXPECT_EQ(pixel(22, 10) >> 24, 0xFFu);
    EXPECT_EQ(current_document(), document);
    EXPECT_EQ(open_documents().size(), 2u); // the nozzle waits to be saved
}

TEST_F(Nozzle, IsSprayedAtAnotherSize)
{
    const auto size = [] { return std::pair(int(current_nozzle().width), int(current_nozzle().height)); };
    const StructuredCloneParams cells = {.width = 50, .height = 40, .rank_counts = {4, 3, 1}, .rank_dimensions = 2};
    ASSERT_TRUE(use_nozzle(new_layer(120, 200, 0x123456), cells));
    set_nozzle_scale(0x8000);
    EXPECT_EQ(size(), std::pair(25, 20));
    EXPECT_EQ(current_nozzle().nozzle->width, 100);
    EXPECT_EQ(current_nozzle().columns, 4);
    set_nozzle_scale(0x10000 / 100);
    EXPECT_EQ(size(), std::pair(1, 1));
    set_nozzle_scale(100 * 0x10000);
    EXPECT_EQ(size(), std::pair(8191 / 4, 8191 / 3)) << "no larger than pictures may be";
    set_nozzle_scale(0x10000);
    EXPECT_EQ(size(), std::pair(50, 40));
}

TEST_F(Nozzle, KeepsItsImagesApartWhenTheyGrow)
{
    static constexpr uint32_t red = 0xFF0000, blue = 0x0000FF;
    layer* const picture = new_layer(20, 40, red);
    const std::vector<uint32_t> right(20, blue);
    for (int v = 0; v < 20; ++v)
        picture->pixels->pb_put(v, 20, 20, right.data());
    ASSERT_TRUE(use_nozzle(picture, {.width = 20, .height = 20, .rank_counts = {2, 1, 1}, .rank_dimensions = 1}));
    const auto expect_pure = [](const PictureRecord& cells) {
        for (int h = 0; h < 120; ++h)
            EXPECT_EQ(cells.pixels->GetPixel(30 - cells.origin_v, h - cells.origin_h), h < 60 ? red : blue) << h;
    };
    set_nozzle_scale(3 * 0x10000);
    expect_pure(*current_nozzle().nozzle);
    ASSERT_TRUE(check_out_nozzle(3 * 0x10000));
    expect_pure(static_cast<const layer&>(*current_document()->current_layer));
}

// With the whole range of angles, images lie along the stroke.
TEST_F(Nozzle, IsTurnedWithTheStroke)
{
    constexpr uint16_t angle_range = 29;
    ASSERT_TRUE(use_nozzle(new_layer(10, 40, 0x123456),
                           {.width = 40, .height = 10, .rank_counts = {1, 1, 1}, .rank_dimensions = 1}));
    BrushVariant hose = PlainBrush();
    hose.stroke_type = StrokeType::DuridAzar;
    hose.radius = 20;
    hose.advance = 3;
    hose.angle_animator = ExpressionSource::Angle;
    Use(hose);
    set_brush_control(angle_range, nearest_fixed(brush_control(angle_range)->range.greatest));
    for (const bool upright : {false, true}) {
        const std::vector<uint32_t> blank = Pixels(*document);
        upright ? Stroke({At(300, 40), At(300, 140), At(300, 260)})
                : Stroke({At(240, 150), At(340, 150), At(460, 150)});
        const Point first = {int16_t(upright ? 40 : 150), int16_t(upright ? 300 : 240)};
        for (const int way : {-16, 16}) {
            EXPECT_EQ(Pixel(first.h + (upright ? 0 : way), first.v + (upright ? way : 0)), 0x123456u) << upright;
            EXPECT_EQ(Pixel(first.h + (upright ? way : 0), first.v + (upright ? 0 : way)), 0xFFFFFFu) << upright;
        }
        undo_last(false);
        EXPECT_EQ(Pixels(*document), blank);
    }
}

// Its images lie apart by their own size, whatever dabs the brush before had.
TEST_F(Nozzle, IsSprayedTheSameAfterAnyBrush)
{
    const StructuredCloneParams cells = {.width = 10, .height = 10, .rank_counts = {2, 1, 1}, .rank_dimensions = 1};
    BrushVariant hose = PlainBrush();
    hose.stroke_type = StrokeType::DuridAzar;
    hose.radius = 20;
    hose.min_radius_fraction = 0.2f;
    hose.radius_animator = ExpressionSource::Pressure;
    std::vector<uint32_t> first;
    for (const float least : {1.0f, 0.1f}) {
        BrushVariant before = PlainBrush();
        before.radius_animator = ExpressionSource::Pressure;
        before.min_radius_fraction = least;
        Use(before);
        Stroke({At(20, 20), At(60, 20)});
        undo_last(false);
        ASSERT_TRUE(use_nozzle(new_layer(10, 20, 0x123456), cells));
        Use(hose);
        Stroke({At(50, 150, 0.1), At(550, 150, 1)});
        if (first.empty())
            first = Pixels(*document);
        EXPECT_EQ(Pixels(*document), first);
        undo_last(false);
    }
}

TEST_F(Nozzle, KeepsItsColoursOnAWashWhateverColourIsChosen)
{
    BrushVariant wash = PlainBrush();
    wash.pen_type = PaintMethod::GrainDigitalWetSubtractive;
    Use(wash);
    Stroke({At(200, 40), At(200, 160)});
    ASSERT_TRUE(has_wet_paint(*document));
    ASSERT_TRUE(use_nozzle(new_layer(20, 20, 0xFFCC66),
                           {.width = 20, .height = 20, .rank_counts = {1, 1, 1}, .rank_dimensions = 1}));
    BrushVariant hose = PlainBrush();
    hose.stroke_type = StrokeType::DuridAzar;
    Use(hose);
    set_main_and_additional_colors(0, 0);
    Stroke({At(60, 100), At(200, 100), At(340, 100)});
    EXPECT_FALSE(has_wet_paint(*document));
}

TEST_F(Nozzle, GoesThroughADocumentIntoTheLibrary)
{
    layer* const picture = new_layer(20, 40, 0xFF000000);
    const std::vector<uint32_t> leaf(10, 0x00336699);
    picture->pixels->pb_put(5, 5, 10, leaf.data());
    const StructuredCloneParams cells = {.width = 20, .height = 20, .rank_counts = {2, 1, 1}, .rank_dimensions = 1};
    ASSERT_TRUE(use_nozzle(picture, cells));
    ASSERT_TRUE(check_out_nozzle());
    canvas& shown = *current_document();
    ASSERT_NE(&shown, document);
    put_nozzle_row(shown, 5, 25, 10, leaf.data()); // the painter adds to the second cell

    const std::wstring path = std::filesystem::temp_directory_path().wstring() + L"/nozzle_test.nozzles";
    ASSERT_TRUE(AttrLibrary::Create(path, AttrLibrary::nozzle_type));
    const std::shared_ptr<AttrLibrary> library = AttrLibrary::Open(path);
    const StructuredCloneParams kept = nozzle_cells_of(shown).value();
    ASSERT_TRUE(save_document_as_item(*library, shown, "Leaves", &kept));
    StructuredCloneParams read;
    const OwnedCruiser<cruiser> loaded(load_library_item(*library, "Leaves", {}, &read));
    const auto& item = dynamic_cast<const layer&>(*loaded);
    EXPECT_EQ(read.columns, 2);
    EXPECT_EQ(item.pixels->GetPixel(5, 27), 0x00336699u);
    EXPECT_EQ(item.pixels->GetPixel(15, 27) >> 24, 0xFFu) << "clear between them";
    std::filesystem::remove(path);
}

TEST(NozzleDocument, TellsItsCellsByItsName)
{
    const StructuredCloneParams cells = {.width = 30, .height = 40, .rank_counts = {6, 4, 1}, .rank_dimensions = 2};
    EXPECT_EQ(nozzle_document_name(cells), L"image hose 6 by 4 items (height 40, width 30)");
    const StructuredCloneParams read = cells_of_document(nozzle_document_name(cells), 160, 180);
    EXPECT_EQ(read.width, 30);
    EXPECT_EQ(read.rank_counts[1], 4);
    EXPECT_EQ(read.columns, 6);
    EXPECT_EQ(cells_of_document(nozzle_document_name(cells), 100, 180).height, 100) << "too small for them";
    EXPECT_EQ(cells_of_document(L"Trees 7", 100, 180).width, 180);
}
