#include "platform/colour/press.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/files/eps_options.h"
#include "tavolin/base/toolbox/resource_byte_order.h"
#include "tavolin/colour/document_colours.h"
#include "tavolin/colour/separation_tables.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/shape.h"
#include "tavolin/effects/tonal/printable_colours.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/print/eps_preview.h"
#include "tavolin/io/print/page_place.h"
#include "tavolin/io/print/postscript.h"
#include "tavolin/io/print/postscript_shapes.h"
#include "tavolin/io/print/print_options.h"
#include "tavolin/io/print/printing.h"
#include "tavolin/shapes/shape_creation.h"
#include "tests/platform/temporary_folder.h"
#include "tests/tavolin/colour/exchanged_profile.h"
#include "tests/tavolin/document/document_fixture.h"

#include <array>
#include <cmath>
#include <cstdlib>
#include <fstream>
#include <sstream>

namespace
{

std::string read_file(const std::filesystem::path& path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

uint32_t little_endian(const std::string& file, size_t place)
{
    uint32_t value = 0;
    for (size_t i = 4; i-- > 0;)
        value = value << 8 | uint8_t(file[place + i]);
    return value;
}

// An upright page of 300 units per inch.
PrintRecord page_of(int height, int width)
{
    PrintRecord page = {};
    page.horizontalResolution = page.verticalResolution = 300;
    page.page = {0, 0, int16_t(height), int16_t(width)};
    return page;
}

// The tables of the shipped press are read as in the program.
struct PrintTest : DocumentTest {
    PrintTest() { set_resource_conversion({resource_type_table, resource_swap_callback}); }
    ~PrintTest() override { set_resource_conversion({}); }
};

struct Printing : PrintTest {
    Printing()
    {
        const std::string program = folder / "lp";
        std::ofstream(program) << "#!/bin/sh\nfor file; do :; done\ncp \"$file\" \"" << folder / "printed"
                               << "\"\n";
        std::filesystem::permissions(program, std::filesystem::perms::owner_all);
        setenv("PATH", (folder.Path() + ":/usr/bin:/bin").c_str(), 1);
        document->resolution = 100;
    }
    ~Printing() override { setenv("PATH", path.c_str(), 1); }

    std::string Print(PrintMode mode, int last_plate = 3)
    {
        PrintOptions options;
        options.mode = mode;
        options.last_plate = last_plate;
        EXPECT_TRUE(print_document(*document, options));
        return read_file(folder / "printed");
    }

    const std::string path = std::getenv("PATH");
    TemporaryFolder folder;
};

struct EpsPictures : PrintTest {
    ~EpsPictures() override { eps_options() = {}; }

    // The main file; the plates stand in the folder.
    std::string Save()
    {
        document->SetFilePath(folder / "picture.eps");
        std::stringstream stream;
        EXPECT_EQ(write_eps_document(stream, *document, {.own_name = L"picture.eps"}), SaveResult::Saved);
        return stream.str();
    }

    TemporaryFolder folder;
};

} // namespace

TEST(PagePlace, KeepsPicturesOnThePage)
{
    const PrintRecord page = page_of(3000, 2400);
    const PagePlace own_size = place_on_page({600, 600, 150}, page);
    EXPECT_EQ(own_size.across, 2);
    EXPECT_EQ(own_size.left, 600);
    EXPECT_EQ(own_size.top, 900);

    const PagePicture wide = {1000, 4800, 300, true};
    const PagePlace fitted = place_on_page(wide, page);
    EXPECT_EQ(fitted.width, 2388);
    EXPECT_EQ(fit_on_page(wide, fitted, page), PageFit::Fits);

    EXPECT_NEAR(printed_resolution({3200, 2400, 72, true}, page), 322, 1) << "as it is printed, not as it is kept";

    const PagePicture small = {100, 100, 300, true, false};
    EXPECT_LE(place_on_page(small, page).width, 100);

    const PagePicture large = {4000, 100, 300};
    EXPECT_EQ(fit_on_page(large, place_on_page(large, page), page), PageFit::TooLarge);

    const PagePicture plate = {2600, 2000, 300, false, true, true};
    EXPECT_EQ(fit_on_page(plate, place_on_page(plate, page), page), PageFit::WithoutMarks);
}

TEST(PagePlace, PaperWithoutMarginsHoldsAPictureOfItsSize)
{
    for (const int resolution : {72, 100, 200, 300}) {
        const PagePicture picture = {int(std::lround(29.7 / 2.54 * resolution)),
                                     int(std::lround(21 / 2.54 * resolution)), double(resolution)};
        PrintRecord paper = page_of(3508, 2480);
        EXPECT_EQ(fit_on_page(picture, place_on_page(picture, paper), paper), PageFit::TooLarge);
        paper.noMargins = 1;
        const PagePlace place = place_on_page(picture, paper);
        EXPECT_EQ(place.left, 0);
        EXPECT_EQ(place.top, 0);
        EXPECT_EQ(fit_on_page(picture, place, paper), PageFit::Fits) << resolution;
    }
}

TEST(ShapesAsPostScript, DrawClosedAndOpenOutlines)
{
    const Owned<shape> made(new shape);
    shape& triangle = *made;
    triangle.name = L"A\nB";
    triangle.flags = shape_flag::filled;
    triangle.fill_color = 0xFF0000;
    for (const TNxPoint point : {TNxPoint{0, 0}, {0x10000, 0}, {0, 0x10000}})
        triangle.points.push_back({0, point, point, point});
    EXPECT_EQ(shapes_as_postscript(triangle, {2, 4}), "% A B\rbs\r"
                                                      "  0.0000 0.0000 m\r"
                                                      "  0.0000 0.0000 0.0000 0.0000 2.0000 0.0000 c\r"
                                                      "  2.0000 0.0000 2.0000 0.0000 0.0000 4.0000 c\r"
                                                      "  0.0000 4.0000 0.0000 4.0000 0.0000 0.0000 c\r"
                                                      "  cp\r"
                                                      "  1.000000 0.000000 0.000000 rgb fill\r"
                                                      "es\r");
    triangle.flags |= shape_flag::open_path;
    EXPECT_EQ(shapes_as_postscript(triangle, {2, 4}).find("cp"), std::string::npos);
}

TEST(ShapesAsPostScript, CutPointedCornersAsShapesDo)
{
    const Owned<shape> line(new shape);
    line->flags = shape_flag::stroked;
    line->miter_limit = 7 * 0x10000;
    EXPECT_EQ(shapes_as_postscript(*line, {1, 1}), "bs\res\r") << "a line without width is not seen";
    line->stroke_width = 0x10000;
    EXPECT_NE(shapes_as_postscript(*line, {1, 1}).find("  7.000000 setmiterlimit 0.0"), std::string::npos);
}

TEST_F(Printing, SendsPixelsOrPostScript)
{
    EXPECT_EQ(Print(PrintMode::Picture).substr(0, 5), "%PDF-");
    const std::string colour = Print(PrintMode::PostScriptColour);
    EXPECT_EQ(colour.substr(0, 4), "%!PS");
    EXPECT_NE(colour.find("/DeviceRGB"), std::string::npos);
    const std::string plates = Print(PrintMode::Separations);
    EXPECT_NE(plates.find("%%Pages: 4"), std::string::npos);
    EXPECT_NE(plates.find("(Magenta)"), std::string::npos);
    EXPECT_NE(Print(PrintMode::Separations, 1).find("%%Pages: 2"), std::string::npos);
}

TEST_F(Printing, ShowsThePictureInItsOwnColoursAndNothingAroundIt)
{
    fill_picture_rect(document.get(), document->Whole(), 0x80C040, false, false);
    shape& drawn = new_shape_from_rect(*document, {-50, -50, 100, 100}, ShapeKind::Rectangle);
    drawn.flags = shape_flag::filled;
    drawn.fill_color = 0x80C040;
    const auto colours_in = [](const std::string& page) {
        const size_t end = page.find(" rgb fill"), start = page.rfind('\r', end) + 1;
        return page.substr(start, end - start);
    };
    const std::string plain = Print(PrintMode::PostScriptColour);
    EXPECT_NE(plain.find("rectclip"), std::string::npos);
    EXPECT_NE(plain.find("80C04080C040"), std::string::npos);
    colours_of(*document).OpenProfileFromMemory(exchanged_profile());
    const std::string managed = Print(PrintMode::PostScriptColour);
    EXPECT_EQ(managed.find("80C04080C040"), std::string::npos);
    EXPECT_NE(colours_in(managed), colours_in(plain));
}

TEST_F(Printing, RefusesWhatIsLargerThanThePage)
{
    document->resolution = 10;
    EXPECT_FALSE(print_document(*document, {}));
    EXPECT_FALSE(std::filesystem::exists(folder / "printed"));
}

TEST_F(EpsPictures, HavePlatesAndAPreview)
{
    const std::string file = Save();
    ASSERT_GT(file.size(), 32u);
    EXPECT_EQ(file.substr(0, 4), "\xC5\xD0\xD3\xC6");
    const uint32_t preview = little_endian(file, 20);
    EXPECT_EQ(little_endian(file, 4) + little_endian(file, 8), preview);
    EXPECT_EQ(preview + little_endian(file, 24), file.size());
    EXPECT_EQ(file.substr(32, 4), "%!PS");

    std::istringstream tiff(file.substr(preview));
    const Owned<canvas> shown(read_tiff_document(tiff, L"preview", {}));
    ASSERT_TRUE(shown);
    EXPECT_EQ(shown->width, eps_preview_size(400, 600).width);
    EXPECT_EQ(shown->pixels->GetPixel(10, 10) & 0xFFFFFF, 0xFFFFFFu);
    for (const char* plate : {"K", "Y", "M", "C"})
        EXPECT_GT(std::filesystem::file_size(folder / (std::string("picture.eps.") + plate)), 400u * 600u);
}

TEST_F(EpsPictures, CanBePlainText)
{
    eps_options().TakeFlags(1);
    const std::string file = Save();
    EXPECT_EQ(file.find("image\n"), std::string::npos) << "only the plates have a picture";
    const std::string plate = read_file(folder / "picture.eps.C");
    EXPECT_TRUE(std::ranges::all_of(plate, [](char letter) { return uint8_t(letter) < 128; }));
    EXPECT_NE(plate.find(std::string(1, '\n').append(64, '0').append("\r\n")), std::string::npos);
}

TEST(EpsOptions, AreToldAsBits)
{
    EpsExportOptions options;
    EXPECT_EQ(options.Flags(), 0x30);
    options.TakeFlags(0x41);
    EXPECT_TRUE(options.hexadecimal);
    EXPECT_FALSE(options.composite);
    EXPECT_EQ(options.Flags(), 0x41);
}

TEST(EpsPreview, IsReduced)
{
    const PreviewSize size = eps_preview_size(360, 720);
    EXPECT_EQ(size.width, 508);
    EXPECT_EQ(size.height, 254);
}

TEST_F(PrintTest, PrintableColoursStayAndOthersBecomeSo)
{
    const std::array<uint32_t, 5> colours = {0xFFFFFF, 0x000000, 0x808080, 0xC0A080, 0x00FF00};
    document->pixels->pb_put(10, 10, 5, std::vector<uint32_t>(colours.begin(), colours.end()).data());
    set_current_layer(document.get(), add_layer({50, 60, 150, 160}, 0x40C0A080));
    enforce_printables();
    const auto& above = static_cast<const layer&>(*document->current_layer);
    const uint32_t pixel = above.pixels->GetPixel(100 - above.origin_v, 100 - above.origin_h);
    EXPECT_EQ(pixel >> 24, 0x40u);
    EXPECT_NEAR(pixel >> 8 & 0xFF, 0xA0, 2);
    set_current_layer(document.get(), nullptr);
    document->op_rect = document->Whole(); // as its view would tell
    enforce_printables();
    for (int i = 0; i < 4; i++)
        for (const int shift : {0, 8, 16})
            EXPECT_NEAR(int(document->pixels->GetPixel(10, 10 + i) >> shift & 0xFF),
                        int(colours[size_t(i)] >> shift & 0xFF), 2);
    EXPECT_LT(document->pixels->GetPixel(10, 14) >> 8 & 0xFF, 0xC0u) << "no ink is as green as a screen";
}

// Dots grow in print: whoever forgets it gets dark pages.
TEST_F(PrintTest, PressPrintsAsLightAsTheScreenShows)
{
    const SeparationTablesInUse tables;
    ASSERT_TRUE(tables);
    for (const uint32_t level : {0x40u, 0x80u, 0xC0u}) {
        const uint32_t grey = level * 0x10101;
        uint32_t inks = 0;
        rgb_to_cmyk_run({&grey, 1}, &inks);
        std::array<double, 4> amounts;
        for (size_t i = 0; i < 4; i++)
            amounts[i] = (inks >> (24 - 8 * i) & 0xFF) / 255.0;
        EXPECT_NEAR(std::pow(press_luminance(amounts), 1 / 2.2) * 255, level, 12);
    }
}

TEST_F(PrintTest, APressGetsNoMoreInkThanPaperHolds)
{
    const SeparationTablesInUse tables;
    for (const uint32_t colour : {0x000000u, 0x400000u, 0x004000u, 0x101010u, 0xFF8040u}) {
        uint32_t inks = 0, all = 0;
        rgb_to_printed_inks({&colour, 1}, &inks);
        for (int plate = 0; plate < 4; plate++) {
            uint8_t ink = 0;
            rgb_to_printed_plate({&colour, 1}, &ink, plate);
            EXPECT_EQ(ink, inks >> (24 - 8 * plate) & 0xFF);
            all += ink;
        }
        EXPECT_LE(all, 765u) << std::hex << colour;
    }
    const uint32_t black = 0;
    uint32_t inks = 0;
    rgb_to_printed_inks({&black, 1}, &inks);
    EXPECT_EQ(inks, 0xAAAAAAFFu);
}

TEST_F(PrintTest, BlackTakesBlackInk)
{
    const SeparationTablesInUse tables;
    ASSERT_TRUE(tables);
    const uint32_t black = 0, white = 0xFFFFFF;
    uint32_t inks = 0;
    rgb_to_cmyk_run({&black, 1}, &inks);
    EXPECT_EQ(inks & 0xFF, 0xFFu);
    rgb_to_cmyk_run({&white, 1}, &inks);
    EXPECT_EQ(inks, 0u);
}
