#include "toolbox_session.h"

#include "../temporary_folder.h"
#include "platform/screen/answers.h"
#include "platform/toolbox/files.h"
#include "platform/toolbox/text.h"

class StandardFile : public testing::Test, protected ToolboxSession
{
protected:
    void SetUp() override
    {
        static const FileTypeRow rows[] = {
            {'TIFF', L"TIF", L"", L"TIFF Image"}, {'QWPP', L"PAP", L"papers", L"Papers"}, {0, L"", L"", L""}};
        Qmw_Set_MacWin(rows);
    }

    TemporaryFolder m_folder;
};

TEST_F(StandardFile, AnswersWithTheFolderAsVolume)
{
    queue_answer(Question::File, {0, utf8_to_wide(m_folder / "coarse.pap")});
    SFReply reply;
    ASSERT_TRUE(SFPutFile({0, 0}, reinterpret_cast<ConstPascal>("\4Save"), reinterpret_cast<ConstPascal>("\1x"),
                          nullptr, &reply));
    EXPECT_EQ(reply.fType, OSType('QWPP'));
    int16_t volume = 0;
    int32_t folder = 0;
    ASSERT_EQ(GetWDInfo(reply.vRefNum, &volume, &folder, nullptr), 0);
    EXPECT_EQ(numbered_path(volume, folder, reply.fName), utf8_to_wide(m_folder / "coarse.pap"));

    queue_answer(Question::File, {});
    EXPECT_FALSE(SFPutFile({0, 0}, reinterpret_cast<ConstPascal>("\4Save"), reinterpret_cast<ConstPascal>("\1x"),
                           nullptr, &reply));
    EXPECT_FALSE(reply.good);
}

TEST_F(StandardFile, TellsTheHookOfTheNewButton)
{
    static int16_t s_hit = 0;
    const SFHook hook = [](int16_t item, WindowRecord*) { return s_hit = item; };
    for (int past = 0; past < 4; ++past) // name, Open, Cancel
        screen.TypeKey(VK_TAB);
    screen.TypeKey(VK_SPACE, L" ");
    SFReply reply;
    EXPECT_FALSE(SFPGetFile({0, 0}, reinterpret_cast<ConstPascal>("\4Open"), 0, nullptr, hook, &reply, 0));
    EXPECT_EQ(s_hit, kNewFileButton);
}
