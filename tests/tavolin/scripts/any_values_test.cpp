#include "tavolin/base/content/features.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/rects.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_items.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_values.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/views/current_document.h"
#include "tests/tavolin/painting/painter.h"

#include <random>
#include <set>
#include <unistd.h>

// Scripts come from anywhere: whatever stands in a record, playing it ends without harm.

namespace
{

// These reach beyond the document, ask, wait, or make it too large for the rest.
const std::set<std::string> left_out = {"open",        "daubery5_open", "place",  "save",         "save_as",
                                        "save_as_eps", "close",         "revert", "delay",        "new",
                                        "new_3",       "canvas_size",   "crop",   "resize_image", "resize"};

ScriptBytes random_record(const ScriptRecordHeader& command, size_t payload, std::mt19937& random, bool small)
{
    ScriptBytes record(8 + payload);
    const ScriptRecordHeader header = {command.opcode, command.word2, int32_t(record.size())};
    encode_script_value(&header, sizeof header, ScriptValueType::Header, record);
    for (size_t i = 8; i < record.size(); ++i)
        record[i] = small && i % 2 == 0 ? uint8_t(0) : uint8_t(random());
    return record;
}

class AnyValuesDeathTest : public Painter
{
protected:
    void SetUp() override
    {
        session_init();
        Feature::Instance().Add("Drafton-UI"); // questions that cannot be shown are answered by their first button
        AddLayer();
    }
    void TearDown() override { Feature::Instance().Remove("Drafton-UI"); }

    // A layer that was put far away would reach from there to whatever is painted next.
    static void StayNear()
    {
        const canvas* const document = current_document();
        if (document && document->current_layer &&
            is_empty_rect(common_rect(document->current_layer->bounds, document->bounds)))
            undo_last(false);
    }

    static void PlayAnything()
    {
        for (uint16_t opcode = 0; opcode < script_opcode_count; ++opcode) {
            const ScriptCommandProc proc = script_opcode(opcode).proc;
            if (!proc || left_out.contains(script_keyword_of(proc, false)))
                continue;
            std::mt19937 random(opcode); // so that a new command changes nothing for the others
            const ScriptRecordHeader command = {opcode, uint16_t(random() & 1), 0};
            for (const size_t payload : {0, 4, 12, 40, 600})
                for (const bool small : {true, false}) {
                    play_script_now(read_script_bytes(random_record(command, payload, random, small)),
                                    PlaybackMode::Script);
                    StayNear();
                }
        }
        for (uint16_t control = 0; control < 256; ++control) {
            const ScriptCommandProc proc = script_control(control).proc;
            if (!proc || left_out.contains(script_keyword_of(proc, false)))
                continue;
            std::mt19937 random(control);
            const uint16_t opcode = script_control(control).wide ? control_long_opcode : control_short_opcode;
            for (const bool small : {true, false})
                play_script_now(read_script_bytes(random_record({opcode, control, 0}, 40, random, small)),
                                PlaybackMode::Script);
        }
    }
};

} // namespace

// In a process of its own, since it changes every setting that there is.
TEST_F(AnyValuesDeathTest, AreSafeToPlay)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT((PlayAnything(), _exit(0)), testing::ExitedWithCode(0), "");
}
