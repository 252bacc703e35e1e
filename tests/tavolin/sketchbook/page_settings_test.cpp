#include "tavolin/sketchbook/page_settings.h"

#include "tests/tavolin/app/scratch_folder.h"

using namespace Drafton;

namespace
{

constexpr int32_t one = 65536;

struct PageSettings : testing::Test {
    PageSettings() { book.Params() = {600, 400, 1, 100, 0}; }

    static std::wstring Shown(NewPageBookDialogData& data, NewPageBookDialogData::Fixed& value)
    {
        return data.size_format.GetValue()->Format(value);
    }

    ScratchFolder folder;
    SketchbookSQLiteIO book;
};

} // namespace

TEST_F(PageSettings, KeepLengthsWhenTheResolutionChanges)
{
    NewPageBookDialogData data(&book);
    EXPECT_EQ(Shown(data, data.width), L"6.00");
    data.resolution.SetValue(200 * one);
    EXPECT_EQ(data.width.GetValue(), 1200 * one);
    EXPECT_EQ(Shown(data, data.width), L"6.00");
    data.dimension_unit.SetValue(0);
    data.resolution.SetValue(100 * one);
    EXPECT_EQ(Shown(data, data.height), L"800");
    data.dimension_unit.SetValue(2);
    EXPECT_EQ(Shown(data, data.height), L"20.32");
    EXPECT_EQ(data.height.GetValue(), 800 * one);
}

TEST_F(PageSettings, StayWithinTheirLimits)
{
    book.Params() = {5100, 400, 1, 50, 0};
    NewPageBookDialogData data(&book);
    data.resolution.SetValue(600 * one);
    EXPECT_EQ(data.Params().width, 5100);
    data.resolution.SetValue(0);
    EXPECT_EQ(data.Params().width, 5100);
    data.resolution_unit.SetValue(1);
    data.resolution_format.GetValue()->Parse(L"1000", data.resolution);
    EXPECT_NEAR(data.resolution.GetValue() / double(one), 600, 0.01);
}

TEST_F(PageSettings, ProposeANameThatIsFree)
{
    std::wstring taken;
    {
        NewPageBookDialogData data(nullptr);
        data.save_location.SetValue(to_wide(folder.path) + L"/");
        taken = data.Path();
    }
    EXPECT_TRUE(taken.ends_with(sketchbook_extension()));
    EXPECT_TRUE(taken.starts_with(to_wide(folder.path)));
}
