#include "tavolin/document/channels.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/shape.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/native/record_header.h"
#include "tavolin/layers/wet/liquid_ink_layer.h"
#include "tavolin/layers/wet/water_color_layer.h"
#include "tavolin/text/text_block.h"
#include "tests/tavolin/document/every_layer.h"

#include "riplib/picture_database.h"

#include <random>
#include <sstream>

namespace
{

std::string saved_form(canvas& saved)
{
    std::ostringstream stream;
    EXPECT_EQ(write_riff_document(stream, saved, {}), SaveResult::Saved);
    return stream.str();
}

// What a plane holds below the bounds of its owner; empty without one.
std::vector<uint32_t> plane_of(const picture& owner, const picture_database& plane)
{
    std::vector<uint32_t> pixels;
    if (!database_ref_is_valid(plane))
        return pixels;
    const Rect area = owner.is_canvas ? owner.Whole() : owner.bounds;
    for (int v = area.top; v < area.bottom; ++v) {
        std::vector<uint32_t> row(size_t(area.right - area.left));
        plane->pb_get(v - owner.origin_v, area.left - owner.origin_h, int(row.size()), row.data());
        pixels.insert(pixels.end(), row.begin(), row.end());
    }
    return pixels;
}

std::vector<uint8_t> channel_of(const picture& owner, const mask_channel& channel)
{
    const Rect area = owner.is_canvas ? owner.Whole() : owner.bounds;
    std::vector<uint8_t> values;
    for (int v = area.top; v < area.bottom; ++v) {
        std::vector<uint8_t> row(size_t(area.right - area.left));
        channel.database->pb_get_mask_packed(v - owner.origin_v, area.left - owner.origin_h, int(row.size()),
                                             row.data(), false);
        values.insert(values.end(), row.begin(), row.end());
    }
    return values;
}

std::vector<uint8_t> mask_of(const cruiser& owner)
{
    std::vector<uint8_t> values;
    if (!owner.layer_mask)
        return values;
    const Rect area = mask_channel_get_bounds(*owner.layer_mask);
    values.resize(size_t(area.bottom - area.top) * size_t(area.right - area.left));
    for (int v = 0; v < area.bottom - area.top; ++v)
        owner.layer_mask->database->pb_get_mask_packed(v, 0, area.right - area.left,
                                                       &values[size_t(v) * size_t(area.right - area.left)], false);
    return values;
}

void expect_same_picture(const picture& a, const picture& b)
{
    for (const auto plane : {&picture::pixels, &picture::wet_plane, &picture::depth_plane, &picture::digital_wet_plane})
        EXPECT_TRUE(plane_of(a, a.*plane) == plane_of(b, b.*plane)) << "another plane";
    ASSERT_EQ(list_count(&a.mask_channels), list_count(&b.mask_channels));
    auto other = list_members<mask_channel>(b.mask_channels).begin();
    for (const mask_channel& channel : list_members<mask_channel>(a.mask_channels)) {
        const mask_channel& same = *other;
        EXPECT_EQ(channel.name, same.name);
        EXPECT_EQ(channel.color, same.color);
        EXPECT_EQ(channel.view_masked, same.view_masked);
        EXPECT_TRUE(channel_of(a, channel) == channel_of(b, same));
        ++other;
    }
}

void expect_same_members(const cruiser_group& a, const cruiser_group& b)
{
    ASSERT_EQ(list_count(&a.members), list_count(&b.members)) << a.name.GetUTF8();
    auto other = list_members<cruiser>(b.members).begin();
    for (const cruiser& object : list_members<cruiser>(a.members)) {
        const cruiser& same = *other;
        SCOPED_TRACE(object.name.GetUTF8());
        EXPECT_EQ(object.type, same.type);
        EXPECT_EQ(object.name, same.name);
        EXPECT_EQ(object.flags, same.flags);
        EXPECT_EQ(object.link_url, same.link_url);
        EXPECT_TRUE(mask_of(object) == mask_of(same));
        if (const auto* const image = dynamic_cast<const layer*>(&object)) {
            const auto& read = dynamic_cast<const layer&>(same);
            EXPECT_EQ(image->bounds, read.bounds);
            EXPECT_EQ(image->opacity, read.opacity);
            EXPECT_EQ(image->composite_method, read.composite_method);
            EXPECT_EQ(image->depth_method, read.depth_method);
            EXPECT_EQ(image->reference_kind, read.reference_kind);
            EXPECT_EQ(image->interpolation, read.interpolation);
            expect_same_picture(*image, read);
            if (image->reference_source) {
                EXPECT_EQ(image->transform, read.transform);
                ASSERT_TRUE(read.reference_source);
                expect_same_picture(*image->reference_source, *read.reference_source);
            }
        }
        if (const auto* const text = dynamic_cast<const text_cruiser*>(&object)) {
            EXPECT_EQ(text->bounds, same.bounds);
            EXPECT_EQ(text_get_string(*text->text), text_get_string(*dynamic_cast<const text_cruiser&>(same).text));
        }
        if (const auto* const outline = dynamic_cast<const shape*>(&object)) {
            const auto& read = dynamic_cast<const shape&>(same);
            EXPECT_EQ(outline->points, read.points);
            EXPECT_EQ(outline->fill_color, read.fill_color);
            EXPECT_EQ(outline->stroke_width, read.stroke_width);
        }
        if (const auto* const group = dynamic_cast<const cruiser_group*>(&object))
            expect_same_members(*group, dynamic_cast<const cruiser_group&>(same));
        ++other;
    }
}

std::vector<size_t> places_of_records(const std::string& file)
{
    std::vector<size_t> places = {0};
    while (true) {
        std::array<uint8_t, RecordHeader::size> bytes;
        std::copy_n(file.begin() + ptrdiff_t(places.back()), bytes.size(), bytes.begin());
        const uint32_t next = load_header(bytes).next;
        if (next == 0)
            return places;
        places.push_back(places.back() + next);
    }
}

} // namespace

TEST_F(EveryLayer, ComesBackBitByBit)
{
    for_each_layer_in(*document, [](cruiser& object) { // bounds as files have them
        if (auto* const image = dynamic_cast<layer*>(&object))
            layer_content_bounds(image, true);
    });
    for (const bool uncompressed : {false, true}) {
        document->uncompressed = uncompressed;
        const std::string file = saved_form(*document);
        std::istringstream stream(file);
        const Owned<canvas> read(read_riff_document(stream, L"", {}));
        ASSERT_TRUE(read);
        expect_same_picture(*document, *read);
        expect_same_members(*document, *read);
        EXPECT_TRUE(read->current_layer == static_cast<cruiser*>(read->members.next));
        EXPECT_TRUE(saved_form(*read) == file) << "saved again, the file is another one";
    }
}

// Layer by layer, on white: with paint below, other programs mix dye in their own way.
TEST_F(EveryLayer, LooksTheSameInPsdDocuments)
{
    Feature::Instance().Add("ft_PhotoShop_Group");
    fill_picture_rect(document, document->bounds, 0x00FFFFFF, true, false);
    for (cruiser& shown : list_members<cruiser>(document->members)) {
        SCOPED_TRACE(shown.name.GetUTF8());
        for (cruiser& object : list_members<cruiser>(document->members))
            object.flags |= cruiser_flag::hidden;
        shown.flags &= ~cruiser_flag::hidden;
        std::stringstream stream;
        ASSERT_EQ(write_psd_document(stream, *document, {}), SaveResult::Saved);
        const Owned<canvas> read(read_psd_document(stream, L"picture.psd", {}));
        ASSERT_TRUE(read);
        std::vector<uint32_t> row(600), same(600);
        for (int v = 0; v < 300; ++v) {
            composite_row(document, v, 0, 600, row.data());
            composite_row(read.get(), v, 0, 600, same.data());
            for (size_t h = 0; h < row.size(); ++h)
                for (const int shift : {0, 8, 16})
                    ASSERT_NEAR(int(row[h] >> shift & 0xFF), int(same[h] >> shift & 0xFF), 2) << h << ", " << v;
        }
    }
}

TEST_F(EveryLayer, LeavesNothingBehindWhenItsFileIsDamaged)
{
    const std::string file = saved_form(*document);
    const size_t before = existing_documents().size();
    std::mt19937 random(uint32_t(testing::UnitTest::GetInstance()->random_seed()));
    const std::vector<size_t> records = places_of_records(file);
    for (int attempt = 0; attempt < 60; ++attempt) {
        std::string damaged = file;
        for (int change = 0; change < 3; ++change) {
            const size_t before_header = 800, after_header = 400; // blocks and parameters, and the first pixels
            const size_t record = records[random() % records.size()];
            const size_t place = record - std::min(record, before_header) + random() % (before_header + after_header);
            damaged[std::min(place, damaged.size() - 1)] = char(random());
        }
        std::istringstream stream(damaged);
        Owned<canvas>(read_riff_document(stream, L"", {}));
        ASSERT_EQ(existing_documents().size(), before);
    }
}

TEST_F(EveryLayer, LeavesNothingBehindWhenItsPsdDocumentIsDamaged)
{
    Feature::Instance().Add("ft_PhotoShop_Group");
    std::stringstream saved;
    ASSERT_EQ(write_psd_document(saved, *document, {.keep_alpha = true}), SaveResult::Saved);
    const std::string file = saved.str();
    const size_t before = existing_documents().size();
    std::mt19937 random(uint32_t(testing::UnitTest::GetInstance()->random_seed()));
    for (int attempt = 0; attempt < 60; ++attempt) {
        std::string damaged = file;
        const size_t part = attempt % 3 ? 3500 : file.size(); // most of it is pixels
        for (int change = 0; change < 3; ++change)
            damaged[random() % part] = char(random());
        if (attempt % 10 == 0)
            damaged.resize(random() % file.size());
        std::istringstream stream(damaged);
        Owned<canvas>(read_psd_document(stream, L"", {}));
        ASSERT_EQ(existing_documents().size(), before);
    }
}
