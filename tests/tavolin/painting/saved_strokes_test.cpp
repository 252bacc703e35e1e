#include "tavolin/painting/saved_strokes.h"

#include "platform/toolbox/paths.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/toolbox/resource_records.h"
#include "tests/tavolin/materials/contents.h"

TEST_F(Contents, StrokesOfAnotherProgramAreListedAndKept)
{
    CreateResFileW(to_wide(Shipped("Strokes.rsr")));
    DauberyContents& strokes = GetContentsManager().Record(ContentName::SupportResourceFile);
    ASSERT_EQ(strokes.Open(), 0);
    EXPECT_TRUE(saved_stroke_names().empty());

    const std::wstring own = strokes.GetPath(), theirs = own + L".theirs";
    CreateResFileW(theirs);
    const int16_t other = OpenResFileW(theirs, kChangeResources);
    int16_t id = -1;
    ASSERT_TRUE(write_resource_bytes(other, std::vector<uint8_t>(2), 'STRK', id, "Theirs", false));
    CloseResFile(other);
    fs::rename(to_path(theirs), to_path(own));
    EXPECT_EQ(saved_stroke_names(), std::vector<std::string>{"Theirs"});
}
