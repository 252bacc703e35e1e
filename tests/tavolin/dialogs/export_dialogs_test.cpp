#include "dialog_fixture.h"

#include "tavolin/base/files/gif_options.h"
#include "tavolin/io/formats/gif_dialogs.h"
#include "tavolin/io/formats/image_maps.h"
#include "tavolin/io/formats/jpeg_options.h"
#include "tests/tavolin/document/document_fixture.h"

namespace
{

struct ExportDialogs : DocumentTest, ShippedDialogs {
    ~ExportDialogs() override
    {
        chosen_image_maps() = {};
        set_current_document(nullptr);
    }
};

TEST_F(ExportDialogs, ChooseHowAGifIsWritten)
{
    GifExportOptions options;
    options.transparent = true; // nothing is selected
    Answer({10, 13, 14, 18, 21}, VK_RETURN);
    ASSERT_TRUE(gif_options_dialog(*document, options));
    EXPECT_EQ(options.bits, 8);
    EXPECT_TRUE(options.dither);
    EXPECT_TRUE(options.interlaced);
    EXPECT_FALSE(options.transparent);
    EXPECT_TRUE(chosen_image_maps().client_side);

    Answer({4}, VK_ESCAPE);
    EXPECT_FALSE(gif_options_dialog(*document, options));
    EXPECT_EQ(options.bits, 8);
}

TEST_F(ExportDialogs, WaitForTheTimeOfFrames)
{
    GifExportOptions options;
    options.loop_count = 4;
    screen.TypeKey(VK_BACK);
    screen.TypeKey(VK_RETURN);
    screen.TypeKey(VK_RETURN); // answers the message
    screen.TypeText(L"15");
    screen.TypeKey(VK_RETURN);
    ASSERT_TRUE(gif_animation_options_dialog(*document, options));
    EXPECT_EQ(options.timing.delay, 15);
    EXPECT_EQ(options.loop_count, 0); // without repeating
}

TEST_F(ExportDialogs, ChooseHowAJpegIsWritten)
{
    JpegSettings settings;
    Answer({4, 9}, VK_RETURN);
    ASSERT_TRUE(jpeg_options_dialog(*document, settings));
    EXPECT_NEAR(settings.quality, 0.8f, 0.0001f);
    EXPECT_TRUE(settings.progressive);

    Answer({6}, VK_ESCAPE);
    EXPECT_FALSE(jpeg_options_dialog(*document, settings));
    EXPECT_NEAR(settings.quality, 0.8f, 0.0001f);
}

} // namespace
