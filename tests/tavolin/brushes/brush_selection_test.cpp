#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/variant_files.h"
#include "tavolin/materials/contents_manager.h"
#include "tavolin/painting/engine_state.h"
#include "tests/tavolin/materials/contents.h"
#include "tests/tavolin/painting/painter.h"

namespace
{

// A shipped library with a category of two brushes.
class BrushLibrary : public Painter
{
protected:
    void SetUp() override
    {
        contents.SetUp();
        for (const char* name : {"Hard", "Soft"}) {
            BrushVariant brush = PlainBrush();
            brush.opacity = *name == 'H' ? 1 : 0.25f;
            const BrushName place = {"Daubery Brushes", "Pencils", name};
            fs::create_directories(category_folder(place.library, place.category, BrushRoot::Program));
            write_variant_definition(brush, variant_file(place, VariantFile::Definition, BrushRoot::Program));
        }
        std::ofstream(category_icon_file("Daubery Brushes", "Pencils", BrushRoot::Program)) << "icon";
        contents_start_check(false);
        open_main_contents();
    }
    void TearDown() override
    {
        GetContentsManager().Record(ContentName::MainResourceFile).Close();
        GetContentsManager().Record(ContentName::SupportResourceFile).Close();
        contents.TearDown();
    }

    struct Folders : Contents {
        void TestBody() override {}
        using Contents::SetUp;
        using Contents::TearDown;
    } contents;
};

} // namespace

TEST_F(BrushLibrary, BringsBackWhatThePainterChanged)
{
    ASSERT_TRUE(select_start_brush());
    ASSERT_TRUE(select_brush_variant("Pencils", "Soft"));
    EXPECT_FLOAT_EQ(current_variant().opacity, 0.25f);
    current_variant().opacity = 0.75f;
    save_last_brush();

    ASSERT_TRUE(select_brush_variant("Pencils", "Hard"));
    EXPECT_FLOAT_EQ(current_variant().opacity, 1);
    ASSERT_TRUE(select_brush_variant("Pencils", "Soft"));
    EXPECT_FLOAT_EQ(current_variant().opacity, 0.75f);
    ASSERT_TRUE(restore_default_variant());
    EXPECT_FLOAT_EQ(current_variant().opacity, 0.25f);
}

TEST_F(BrushLibrary, ChoosesTheFirstBrushInPlaceOfAMissingOne)
{
    ASSERT_TRUE(select_start_brush());
    EXPECT_FALSE(select_brush_variant("Pencils", "Gone"));
    EXPECT_EQ(current_brush().variant, "Hard");
    EXPECT_FALSE(select_brush_variant("Nowhere"));
    EXPECT_EQ(current_brush().category, "Pencils");
}

TEST(BrushNames, StayInTheirFolder)
{
    EXPECT_EQ(library_folder_name("Oils.brushes"), "Oils Brushes");
    EXPECT_EQ(library_folder_name("Oils"), "Oils");
    EXPECT_EQ(brush_file_name("a/b\\c"), "a-b-c");
    for (const char* name : {"..", "", ".hidden", "c_Flat", "CategoryData"})
        EXPECT_EQ(brush_file_name(name), "") << name;
}
