#include "platform/drawing/bitmap.h"
#include "platform/screen/back_end.h"
#include "platform/screen/memory_screen.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/pictures.h"
#include "platform/toolbox/scrap.h"
#include "tests/platform/toolbox/offscreen_port.h"

namespace
{
constexpr OSType wide_text = 0x75747874, picture_type = 0x50494354;

struct ScratchHandle {
    Handle handle = NewHandle(0);
    ~ScratchHandle() { DisposeHandle(handle); }
};
} // namespace

TEST(Scrap, TextGoesOutAndComesBack)
{
    MemoryScreen screen;
    const char16_t text[] = u"One\rtw\u00F6 \U0001F58C";
    ZeroScrap();
    PutScrap(sizeof text, wide_text, text);
    EXPECT_EQ(screen_back_end().ReadClipboard(true, false).text, L"One\ntw\u00F6 \U0001F58C");

    const int16_t count = InfoScrap()->scrapCount;
    screen_back_end().OfferClipboard({L"From elsewhere\r\nhere", {}});
    EXPECT_NE(InfoScrap()->scrapCount, count);
    ScratchHandle data;
    const std::u16string expected = u"From elsewhere\rhere";
    ASSERT_EQ(GetScrap(data.handle, wide_text, nullptr), int32_t(expected.size() * 2 + 2));
    EXPECT_EQ(std::u16string(reinterpret_cast<char16_t*>(*data.handle)), expected);
    EXPECT_LT(GetScrap(nullptr, picture_type, nullptr), 0);
}

TEST(Scrap, APromisedPictureIsWantedOnceSomebodyAsks)
{
    MemoryScreen screen;
    PromiseScrapPicture();
    EXPECT_TRUE(screen_back_end().ReadClipboard(true, false).text.empty());
    EXPECT_FALSE(ScrapPictureIsWanted());
    screen_back_end().ReadClipboard(false, true);
    EXPECT_TRUE(ScrapPictureIsWanted());
    ZeroScrap();
    EXPECT_FALSE(ScrapPictureIsWanted());
}

TEST(Scrap, PicturesGoOutAndComeBackAsBitmaps)
{
    MemoryScreen screen;
    OffscreenPort port(12, 8);
    const Rect frame = {0, 0, 8, 12}, dot = {2, 3, 4, 6};
    const RGBColor red = {0xFFFF, 0, 0};
    const PicHandle picture = Qmw_OpenScrapPict(&frame);
    RGBForeColor(&red);
    PaintRect(&dot);
    ClosePicture();
    const Handle handle = plain_handle(picture);
    ZeroScrap();
    PutScrap(int32_t(GetHandleSize(handle)), picture_type, *handle);
    KillPicture(picture);

    ClipboardContents outside = screen_back_end().ReadClipboard(false, true);
    const auto bitmap = decode_bitmap(outside.png);
    ASSERT_TRUE(bitmap);
    EXPECT_EQ(bitmap->Row(2)[3], 0xFFFF0000);
    EXPECT_EQ(bitmap->Row(0)[0], 0xFFFFFFFF);

    screen_back_end().OfferClipboard(std::move(outside));
    ScratchHandle data;
    ASSERT_GT(GetScrap(data.handle, picture_type, nullptr), 0);
    DrawPicture(reinterpret_cast<PicHandle>(data.handle), &frame);
    EXPECT_EQ(port.Pixel(3, 2), 0xFF0000u);
}
