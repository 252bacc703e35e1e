#include "tests/platform/temporary_folder.h"
#include "toolbox_session.h"

#include "platform/screen/answers.h"
#include "platform/toolbox/dialogs.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/resources.h"
#include "platform/toolbox/text.h"

#include <cstring>

namespace
{
constexpr OSType alert_type = 0x414C5254, item_list_type = 0x4449544C;

// Builds records field by field, as they stand in the resource file.
struct Record {
    std::vector<uint8_t> bytes;

    template <class Value>
    Record& Put(const Value& value)
    {
        const auto* start = reinterpret_cast<const uint8_t*>(&value);
        bytes.insert(bytes.end(), start, start + sizeof value);
        return *this;
    }
    Record& Item(const Rect& rect, uint8_t kind, const std::string& text)
    {
        Put(rect).Put(kind).Put(uint8_t(0)).Put(int16_t(text.size()));
        bytes.insert(bytes.end(), text.begin(), text.end());
        return text.size() % 2 != 0 ? Put(uint8_t(0)) : *this;
    }
    void Add(OSType type, int16_t id) const
    {
        const Handle handle = NewHandle(0);
        PtrAndHand(bytes.data(), handle, int64_t(bytes.size()));
        AddResource(handle, type, id, reinterpret_cast<ConstPascal>(""));
    }
};
} // namespace

class Alerts : public testing::Test, protected ToolboxSession
{
protected:
    Alerts()
    {
        const std::wstring path = utf8_to_wide(folder / "alerts.rsr");
        CreateResFileW(path);
        file = OpenResFileW(path, kChangeResources);
        Record().Put(Rect{300, 300, 450, 740}).Put(int16_t(6)).Add(alert_type, 6);
        Record()
            .Put(int16_t(3))
            .Item({110, 344, 134, 424}, ctrlItem, "OK")
            .Item({110, 256, 134, 336}, ctrlItem, "Cancel")
            .Item({20, 76, 98, 424}, statText + itemDisable, "^0")
            .Add(item_list_type, 6);
    }
    ~Alerts() override { CloseResFile(file); }

    TemporaryFolder folder;
    int16_t file;
};

TEST_F(Alerts, AnswerWithTheButtonThatWasPressed)
{
    ParamText(reinterpret_cast<ConstPascal>("\4Text"), nullptr, nullptr, nullptr);
    screen.TypeKey(VK_RETURN, L"\r");
    EXPECT_EQ(StopAlert(6, nullptr), 1);
    screen.TypeKey(VK_ESCAPE, L"\x1B");
    EXPECT_EQ(CautionAlert(6, nullptr), 2);
    screen.Click(600, 400);
    EXPECT_EQ(NoteAlert(6, nullptr), 2);
    queue_answer(Question::Alert, {1, {}});
    EXPECT_EQ(NoteAlert(6, nullptr), 1);
    EXPECT_EQ(NoteAlert(7, nullptr), -1);
}

TEST_F(Alerts, GrowWithTheirText)
{
    std::string text(250, 'w');
    for (size_t i = 10; i < text.size(); i += 11)
        text[i] = ' ';
    text.insert(text.begin(), char(text.size()));
    ParamText(reinterpret_cast<ConstPascal>(text.data()), nullptr, nullptr, nullptr);
    static int16_t height;
    const auto look = [](DialogPtr dialog, EventRecord* event, int16_t* item) {
        height = dialog->portRect.bottom;
        *item = 1;
        return event->what == nullEvent;
    };
    EXPECT_EQ(StopAlert(6, look), 1);
    EXPECT_GT(height, 150);
}
