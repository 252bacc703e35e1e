#include "platform/colour/profiles.h"
#include "platform/drawing/bitmap.h"
#include "platform/drawing/jpeg_codec.h"
#include "platform/windows/dialogs.h"
#include "tavolin/colour/document_colours.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/save_format.h"
#include "tavolin/io/file_previews.h"
#include "tavolin/io/formats/embedded_profile.h"
#include "tavolin/io/formats/file_bytes.h"
#include "tavolin/io/formats/tiff_directory.h"
#include "tavolin/io/formats/tiff_strips.h"
#include "tests/tavolin/app/scratch_folder.h"
#include "tests/tavolin/io/picture_files.h"

#include <png.h>

#include <array>
#include <string_view>

namespace
{

// Of two pixels, in other programs' ways.
std::string small_tiff(TiffColours colours, int samples, bool has_layers)
{
    constexpr uint32_t pixels = 256, colour_map = 512;
    std::vector<std::array<uint32_t, 4>> entries;
    const auto add = [&](uint32_t tag, uint32_t value, uint32_t type = 3, uint32_t count = 1) {
        entries.push_back({tag, type, count, value});
    };
    add(256, 2); // width
    add(257, 1);
    add(258, 8); // bits
    add(262, uint32_t(colours));
    add(273, pixels);
    add(277, uint32_t(samples));
    add(278, 1); // rows of a strip
    add(320, colour_map, 3, 768);
    if (has_layers)
        add(37724, pixels, 7, 8);
    std::string file = from_bytes({'I', 'I', 42, 0, 8, 0, 0, 0});
    append_little_endian(file, uint32_t(entries.size()), 2);
    for (const auto& [tag, type, count, value] : entries) {
        append_little_endian(file, tag, 2);
        append_little_endian(file, type, 2);
        append_little_endian(file, count, 4);
        append_little_endian(file, value, 4);
    }
    file.resize(colour_map + 2 * 768);
    return file;
}

} // namespace

TEST_F(PictureFiles, KeepColoursResolutionAndProfile)
{
    const std::vector<uint8_t> profile = make_srgb_profile();
    colours_of(*document).OpenProfileFromMemory(profile);
    const struct {
        Writer write;
        Reader read;
        int tolerance;
    } cases[] = {
        {write_png_document, read_png_document, 0},
        {write_tiff_document, read_tiff_document, 0},
        {write_jpeg_document, read_jpeg_document, 10},
    };
    for (const auto& format : cases) {
        const Owned<canvas> read = Open(format.read, Save(format.write));
        ASSERT_TRUE(read);
        EXPECT_TRUE(list_is_empty(&read->members)) << "it is as opaque as it was";
        ExpectSameColours(*read, format.tolerance);
        EXPECT_NEAR(read->resolution, 300, 0.01);
        EXPECT_EQ(colours_of(*read).GetProfile().GetBytes(), profile);
    }
}

TEST_F(PictureFiles, KeepTransparencyOfPngAsALayer)
{
    document->flags |= cruiser_flag::hidden;
    layer* half_clear = add_layer({100, 100, 200, 300}, 0x800000FF);
    half_clear->composite_method = 0;
    const Owned<canvas> read = Open(read_png_document, Save(write_png_document, {.keep_alpha = true}));
    ASSERT_TRUE(read);
    ASSERT_EQ(list_count(&read->members), 1);
    const auto& only = static_cast<layer&>(*read->members.next);
    EXPECT_EQ(ColourAt(only, 150, 150), 0x800000FFu);
    EXPECT_EQ(ColourAt(only, 50, 50) >> 24, 0xFFu);
    EXPECT_EQ(ColourAt(*read, 150, 150), white);
    EXPECT_FALSE(only.auto_method) << "the first stroke would change the look of the picture";
}

TEST_F(PictureFiles, ReadEveryKindOfPng)
{
    struct Kind {
        int colours, bits;
        int interlace;
        std::vector<uint8_t> row; // repeated for every row
        int transparent;          // grey; -1: none
        std::vector<uint32_t> expected;
    };
    constexpr uint32_t clear = 0xFF000000;
    const Kind kinds[] = {
        {PNG_COLOR_TYPE_GRAY, 2, PNG_INTERLACE_NONE, {0b00011011}, 1, {0, clear, 0xAAAAAA, 0xFFFFFF}},
        {PNG_COLOR_TYPE_GRAY, 1, PNG_INTERLACE_ADAM7, {0b01100000}, -1, {0, 0xFFFFFF, 0xFFFFFF, 0}},
        {PNG_COLOR_TYPE_GRAY,
         16,
         PNG_INTERLACE_NONE,
         {1, 2, 1, 3, 9, 9, 1, 2},
         0x0102,
         {clear, 0x010101, 0x090909, clear}},
        {PNG_COLOR_TYPE_RGB,
         8,
         PNG_INTERLACE_ADAM7,
         {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12},
         -1,
         {0xFF010203, 0xFF040506, 0xFF070809, 0xFF0A0B0C}},
        {PNG_COLOR_TYPE_PALETTE, 4, PNG_INTERLACE_NONE, {0x01, 0x10}, -1, {0xFFFFFF, 0x102030, 0x102030, 0xFFFFFF}},
    };
    for (const Kind& kind : kinds) {
        std::string file;
        png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
        png_infop info = png_create_info_struct(png);
        png_set_write_fn(
            png, &file,
            [](png_structp to, png_bytep bytes, size_t count) {
                static_cast<std::string*>(png_get_io_ptr(to))->append(reinterpret_cast<char*>(bytes), count);
            },
            nullptr);
        png_set_IHDR(png, info, 4, 9, kind.bits, kind.colours, kind.interlace, 0, 0);
        const png_color colours[2] = {{9, 9, 9}, {0x10, 0x20, 0x30}};
        const png_byte clear_entry = 0;
        if (kind.colours == PNG_COLOR_TYPE_PALETTE) {
            png_set_PLTE(png, info, colours, 2);
            png_set_tRNS(png, info, &clear_entry, 1, nullptr);
        }
        const png_color_16 transparent = {0, 0, 0, 0, png_uint_16(kind.transparent)};
        if (kind.transparent >= 0)
            png_set_tRNS(png, info, nullptr, 0, &transparent);
        png_write_info(png, info);
        std::vector<png_bytep> rows(9, const_cast<png_bytep>(kind.row.data()));
        png_write_image(png, rows.data());
        png_write_end(png, info);
        png_destroy_write_struct(&png, &info);

        const Owned<canvas> read = Open(read_png_document, file);
        ASSERT_TRUE(read);
        const bool has_layer = !list_is_empty(&read->members);
        EXPECT_EQ(has_layer, kind.transparent >= 0);
        const bool has_clear_colours = kind.colours == PNG_COLOR_TYPE_PALETTE;
        EXPECT_EQ(save_format_of(*read).file_holds_more, kind.bits == 16 || has_clear_colours);
        const picture& target = has_layer ? static_cast<picture&>(static_cast<layer&>(*read->members.next)) : *read;
        for (int v = 0; v < 9; v++)
            for (int h = 0; h < 4; h++)
                EXPECT_EQ(ColourAt(target, h, v), kind.expected[size_t(h)]) << kind.bits << " bits: " << h << ", " << v;
    }
}

TEST_F(PictureFiles, HaveAChannelInTiffOnlyWhereOneWas)
{
    struct Kind {
        TiffColours colours;
        int samples;
        bool has_layers;
        int channels;
        bool holds_more;
    };
    const Kind kinds[] = {
        {TiffColours::rgb, 3, false, 0, false},
        {TiffColours::rgb, 4, false, 1, false},
        {TiffColours::rgb, 4, true, 1, true},
        {TiffColours::palette, 1, false, 0, false},
        {TiffColours::black_is_zero, 1, false, 0, false},
        {TiffColours::black_is_zero, 2, false, 0, true},
    };
    for (const Kind& kind : kinds) {
        const Owned<canvas> read =
            Open(read_tiff_document, small_tiff(kind.colours, kind.samples, kind.has_layers), {.report = false});
        ASSERT_TRUE(read);
        EXPECT_EQ(list_count(&read->mask_channels), kind.channels) << int(kind.colours) << ", " << kind.samples;
        EXPECT_EQ(save_format_of(*read).file_holds_more, kind.holds_more) << int(kind.colours) << ", " << kind.samples;
    }
}

TEST_F(PictureFiles, StateThemselvesInTheOrderOfTiff)
{
    const Owned<canvas> small(new_document(100, 100, "", white, false));
    small->color_document = std::make_shared<CMDocument>();
    small->color_document->SetEmbedProfile(false);
    std::ostringstream stream;
    ASSERT_EQ(write_tiff_document(stream, *small, {}), SaveResult::Saved);
    const std::string file = stream.str();
    ASSERT_EQ(file.size(), 210u + 30000);
    const auto value_of = [&](int entry) {
        return uint8_t(file[size_t(18 + 12 * entry)]) | uint8_t(file[size_t(19 + 12 * entry)]) << 8;
    };
    EXPECT_EQ(value_of(3), 198); // where the sizes of the samples stand
    EXPECT_EQ(value_of(6), 210); // the only strip
    EXPECT_EQ(value_of(8), 106); // rows
    EXPECT_EQ(value_of(9), 30000);
}

TEST_F(PictureFiles, KeepTheFirstChannelInTiff)
{
    mask_channel* channel = new_mask_channel(document.get(), document.get(), L"Mask");
    std::vector<uint8_t> values(size_t(document->width), 77);
    channel->database->pb_put_mask_packed(3, 0, document->width, values.data());
    std::string file = Save(write_tiff_document, {.keep_alpha = true});
    EXPECT_NE(file.find(std::string("\x52\1\3\0\1\0\0\0\2", 9)), std::string::npos) << "colors as they are";
    const Owned<canvas> read = Open(read_tiff_document, file);
    ASSERT_TRUE(read);
    ASSERT_EQ(list_count(&read->mask_channels), 1);
    const auto& copy = static_cast<mask_channel&>(*read->mask_channels.next);
    std::vector<uint8_t> copied(values.size());
    copy.database->pb_get_mask_packed(3, 0, document->width, copied.data(), false);
    EXPECT_EQ(copied, values);

    const size_t unit = file.find(std::string("\x28\1\3\0", 4));
    ASSERT_NE(unit, std::string::npos);
    file[unit] = '\x42'; // the width of tiles
    EXPECT_FALSE(Open(read_tiff_document, file));
    ExpectSameColours(*read);
}

TEST_F(PictureFiles, ShowWhatTiffMeansByItsSamples)
{
    mask_channel* const channel = new_mask_channel(document.get(), document.get(), L"Mask");
    const std::vector<uint8_t> halves(size_t(document->width), 128);
    channel->database->pb_put_mask_packed(200, 0, document->width, halves.data());
    std::string file = Save(write_tiff_document, {.keep_alpha = true});
    file[file.find(std::string("\x52\1\3\0\1\0\0\0\2", 9)) + 8] = 1;  // colours that are multiplied by alpha
    file[file.find(std::string("\x28\1\3\0\1\0\0\0\2", 9))] = '\x12'; // mirrored
    const Owned<canvas> read = Open(read_tiff_document, file);
    ASSERT_TRUE(read);
    const uint32_t stored = ColourAt(*document, 200, 200), shown = ColourAt(*read, 399, 200);
    for (const int shift : {0, 8, 16})
        EXPECT_NEAR(int(shown >> shift & 0xFF), std::min(int(stored >> shift & 0xFF) * 2, 255), 1);
    EXPECT_EQ(ColourAt(*read, 399, 100) & 0xFFFFFF, 0xFFFFFFu) << "nothing is known of it";
}

// Half the light of white is lighter than half the number.
TEST_F(PictureFiles, ShowGreysOfTheirOwnProfile)
{
    std::vector<uint8_t> profile = make_srgb_profile();
    std::ranges::copy(std::string_view("GRAY"), profile.begin() + 16);
    const auto tag = std::ranges::search(profile, std::string_view("rTRC")).begin();
    const size_t curve = size_t(tag[6] << 8 | tag[7]);
    *tag = 'k';
    std::ranges::copy(from_bytes({'c', 'u', 'r', 'v', 0, 0, 0, 0, 0, 0, 0, 1, 1, 0}),
                      profile.begin() + ptrdiff_t(curve));
    fill_picture_rect(document.get(), document->Whole(), 0x808080, false, false);
    ASSERT_TRUE(take_embedded_profile(*document, profile, L"grey.png", {.report = false}));
    EXPECT_NEAR(int(ColourAt(*document, 10, 10) & 0xFF), 188, 2);
    EXPECT_FALSE(colours_of(*document).IsUntagged());
}

TEST_F(PictureFiles, StandAsTheCameraNoted)
{
    const std::string file = Save(write_jpeg_document);
    const uint32_t colour = ColourAt(*document, 500, 50);
    const Point places[] = {{50, 500}, {50, 99}, {349, 99}, {349, 500}, {500, 50}, {500, 349}, {99, 349}, {99, 50}};
    for (char number = 1; number <= 8; number++) {
        const bool low_first = number % 2;
        const std::string notes =
            low_first
                ? from_bytes({'I', 'I', 42, 0, 8, 0, 0, 0, 1, 0, 18, 1, 3, 0, 1, 0, 0, 0, uint8_t(number), 0, 0, 0})
                : from_bytes({'M', 'M', 0, 42, 0, 0, 0, 8, 0, 1, 1, 18, 0, 3, 0, 0, 0, 1, 0, uint8_t(number), 0, 0});
        const std::string marker = from_bytes({0xFF, 0xE1, 0, uint8_t(notes.size() + 8), 'E', 'x', 'i', 'f', 0, 0});
        const Owned<canvas> read = Open(read_jpeg_document, file.substr(0, 2) + marker + notes + file.substr(2));
        ASSERT_TRUE(read);
        EXPECT_EQ(read->width, number < 5 ? 600 : 400);
        const Point place = places[number - 1];
        const uint32_t found = ColourAt(*read, place.h, place.v);
        for (const int shift : {0, 8, 16})
            EXPECT_NEAR(int(found >> shift & 0xFF), int(colour >> shift & 0xFF), 10) << int(number);
    }
}

TEST_F(PictureFiles, DamagedOnesAreRefusedOrCutShort)
{
    const std::pair<Writer, Reader> formats[] = {{write_png_document, read_png_document},
                                                 {write_tiff_document, read_tiff_document},
                                                 {write_jpeg_document, read_jpeg_document}};
    for (const auto& [write, read] : formats) {
        const std::string file = Save(write);
        for (const size_t length : {size_t(0), size_t(1), size_t(7), size_t(50), size_t(150), file.size() / 2})
            Open(read, file.substr(0, length));
        EXPECT_FALSE(Open(read, ""));
        EXPECT_FALSE(Open(read, "no picture at all, only a line of text"));
    }
}

TEST_F(PictureFiles, KeepThinLinesInListsOfPictures)
{
    fill(*document, document->bounds, white);
    for (int16_t h = 50; h < 600; h += 100)
        fill(*document, {0, h, 400, int16_t(h + 2)}, 0);
    const ScratchFolder folder;
    show_documents_in_file_dialogs();
    const std::pair<const char*, Writer> files[] = {{"a.png", write_png_document}, {"a.tif", write_tiff_document}};
    for (const auto& [name, write] : files) {
        const FilePreview preview = preview_of_file(folder.Write(name, Save(write)), 120);
        ASSERT_TRUE(preview.picture) << name;
        ASSERT_EQ(preview.picture->Width(), 120);
        for (int h = 0; h < 120; ++h) // squares of 5 pixels, of which 10 are black
            EXPECT_EQ(preview.picture->Row(40)[h], h % 20 == 10 ? 0xFF999999 : 0xFFFFFFFF) << name << ' ' << h;
    }
    set_preview_maker(nullptr);
}

TEST(TiffStrips, UnpackTheirRows)
{
    struct Strip {
        TiffCompression compression;
        std::string data;
        int width;
        std::vector<std::string> rows;
    };
    const Strip strips[] = {
        {TiffCompression::packbits,
         from_bytes({2, 1, 2, 3, 0, 9, 0x80, 0xFE, 5}),
         4,
         {from_bytes({1, 2, 3, 9}), from_bytes({5, 5, 5})}},
        // 9-bit codes: clear, 7, 258 (7 7), 8, end
        {TiffCompression::lzw, from_bytes({0x80, 0x01, 0xE0, 0x40, 0x80, 0x80, 0x80}), 4, {from_bytes({7, 7, 7, 8})}},
        {TiffCompression::thunderscan, from_bytes({0xC7, 0x45}), 4, {from_bytes({0x77, 0x89})}},
        // white 2, black 3, white 3; the next row starts at a whole byte
        {TiffCompression::ccitt, from_bytes({0b01111010, 0b00000000, 0b10011000}), 8, {from_bytes({0b00111000})}},
    };
    for (const Strip& strip : strips) {
        const auto open = open_tiff_strip(strip.compression, {strip.data.begin(), strip.data.end()}, strip.width);
        for (const std::string& expected : strip.rows) {
            std::vector<uint8_t> row(expected.size());
            EXPECT_TRUE(open->Next(row));
            EXPECT_EQ(std::string(row.begin(), row.end()), expected) << int(strip.compression);
        }
    }
}

TEST(JpegFiles, CutProfilesIntoMarkers)
{
    const std::vector<uint8_t> profile(100000, 5);
    std::stringstream stream;
    JpegWriter writer(stream);
    const std::vector<uint32_t> row(16, 0x00FF0000);
    ASSERT_TRUE(writer.Begin(16, 1, {}, 72, profile) && writer.WriteRow(row.data()) && writer.Finish());
    const std::string file = stream.str();
    const size_t first = file.find("ICC_PROFILE");
    EXPECT_EQ(file.substr(first - 4, 4), from_bytes({0xFF, 0xE2, 0xFD, 0x10}));
    EXPECT_EQ(file.find("ICC_PROFILE", first + 1), first + 14 + 64768 + 4);

    JpegReader reader(stream);
    ASSERT_EQ(reader.Open(), JpegReader::State::sound);
    EXPECT_EQ(reader.profile(), profile);
}
