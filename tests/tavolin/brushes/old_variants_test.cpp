#include <gtest/gtest.h>

#include "platform/toolbox/paths.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/base/toolbox/resource_records.h"
#include "tavolin/brushes/old_libraries.h"
#include "tavolin/brushes/old_variants.h"
#include "tavolin/brushes/variant_files.h"
#include "tests/tavolin/app/short_files.h"
#include "tests/tavolin/materials/contents.h"

namespace
{

struct OldVariant : Contents {
    OldVariant() : record(484)
    {
        constexpr char name[] = "Scratchboard";
        record[452] = sizeof name - 1;
        std::copy_n(name, sizeof name - 1, record.begin() + 453);
        SetVersion(5);
        put_native<int32_t>(record, 6, 8 * 65536); // radius
        put_native<int16_t>(record, 116, 2);       // method
    }
    void SetVersion(int16_t version) { put_native(record, 114, version); }

    std::vector<uint8_t> record;
};

} // namespace

TEST_F(OldVariant, BecomesABrushOfToday)
{
    put_native<int32_t>(record, 2, 2 * 65536); // smallest radius
    put_native<int16_t>(record, 224, 1);
    record[151] = 5;
    const auto brush = convert_old_variant(record);
    ASSERT_TRUE(brush);
    EXPECT_EQ(brush->variant_name, "Scratchboard");
    EXPECT_EQ(brush->radius, 8);
    EXPECT_EQ(brush->min_radius_fraction, 0.25f);
    EXPECT_EQ(brush->stroke_type, StrokeType::Multi);
    EXPECT_EQ(brush->radius_animator, ExpressionSource::Tilt);
    EXPECT_EQ(brush->version_number, BrushVariant::written_version);
}

TEST_F(OldVariant, KnowsTheMethodsOfTheFirstVersion)
{
    SetVersion(0);
    put_native<int16_t>(record, 116, 7);
    EXPECT_EQ(convert_old_variant(record)->pen_type, PaintMethod::GrainBandpassSubtractive);
}

TEST_F(OldVariant, HoldsFloatsFromVersionSix)
{
    SetVersion(6);
    put_native(record, 6, 12.5f);
    put_native(record, 162, 5.0f); // smoothing, too strong
    const auto brush = convert_old_variant(record);
    ASSERT_TRUE(brush);
    EXPECT_EQ(brush->radius, 12.5f);
    EXPECT_EQ(brush->smoothing, 1);
}

TEST_F(OldVariant, IsRefusedWhenItIsNoBrush)
{
    EXPECT_FALSE(convert_old_variant(std::span(record).first(452)));
    put_native<int32_t>(record, 6, 0);
    EXPECT_FALSE(convert_old_variant(record));
}

TEST_F(OldVariant, ComesWithItsLibrary)
{
    const std::wstring path = to_wide(Shipped("Oils.brushes"));
    CreateResFileW(path);
    const int16_t file = OpenResFileW(path, kChangeResources);
    int16_t id = 128;
    ASSERT_TRUE(write_resource_bytes(file, record, 'QWVG', id, "Thick/Thin", false));
    std::vector<uint8_t> icon(8 + 30 * 30 * 4);
    put_native<int16_t>(icon, 4, 30);
    put_native<int16_t>(icon, 6, 30);
    ASSERT_TRUE(write_resource_bytes(file, icon, 'QWBI', id, "Thick/Thin", false));
    EXPECT_EQ(import_legacy_brush_library(path), "Oils Brushes");
    EXPECT_EQ(ResourceFileAlreadyOpenW(path), file) << "it may be in use as another library";
    CloseResFile(file);
    {
        const ShortFiles disk(100);
        EXPECT_FALSE(import_legacy_brush_library(path)) << "a part of the brushes is not enough";
    }
    EXPECT_EQ(import_legacy_brush_library(path), "Oils Brushes 1");
    BrushVariant brush;
    EXPECT_TRUE(read_variant_definition({"Oils Brushes", "Thick-Thin", "Scratchboard"}, brush));
    EXPECT_NEAR(brush.radius, 8, 0.001);
    EXPECT_EQ(list_brush_categories("Oils Brushes"), std::vector<std::string>{"Thick-Thin"});
}

TEST_F(OldVariant, StaysWithinReachWhenItsLibraryHasALongNameTwice)
{
    const std::wstring path = to_wide(Shipped("Очень длинное название старых кистей.brushes"));
    CreateResFileW(path);
    const int16_t file = OpenResFileW(path, kChangeResources);
    int16_t id = 128;
    ASSERT_TRUE(write_resource_bytes(file, record, 'QWVG', id, "Pens", false));
    for (int time = 0; time < 2; ++time) {
        const std::optional<std::string> library = import_legacy_brush_library(path);
        ASSERT_TRUE(library);
        EXPECT_EQ(find_library_folder(*library), *library);
    }
    CloseResFile(file);
}
