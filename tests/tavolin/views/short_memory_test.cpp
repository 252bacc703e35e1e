#include "tavolin/document/documents.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/painting/sample_painting.h"
#include "tavolin/undo/memory_shortage.h"
#include "tavolin/undo/undo_commands.h"
#include "tests/tavolin/failing_memory.h"
#include "tests/tavolin/views/document_window_fixture.h"

#include <utility>

namespace
{

// Whatever could not be made, the painter goes on with the own picture, brush and window.
struct ShortOfMemory : DocumentOnScreen {
    ~ShortOfMemory() override { memory_ran_out() = false; }

    void ExpectToPaintOn()
    {
        ASSERT_EQ(current_document(), document);
        EXPECT_EQ(open_documents(), std::vector{document});
        EXPECT_EQ(current_variant().variant_name, brush);
        Drag({150, 100}, {150, 300}, 3);
        EXPECT_EQ(Pixel(200, 150), 0u);
        undo_last(false);
        EXPECT_EQ(Pixel(200, 150), 0xFFFFFFu);
    }

    const std::string brush = current_variant().variant_name;
};

} // namespace

TEST_F(ShortOfMemory, SamplesOfBrushesGiveThePictureBack)
{
    BrushVariant other = current_variant();
    other.variant_name.assign(1000, 'n'); // takes memory itself
    try_without_memory(
        [&] {
            run_event_within_memory([&] {
                SamplePainting sample(other, 60, 40, 0xFFFFFF, 0xFFFFFF, 0);
                if (sample.IsReady())
                    sample.Stroke(sample_stroke(5, 5, 50, 30, 10));
            });
        },
        [&] { ExpectToPaintOn(); });
}

TEST_F(ShortOfMemory, WindowsThatCannotBeMadeLeaveTheirDocumentClosed)
{
    bool opened = false;
    try_without_memory(
        [&] {
            run_event_within_memory(
                [&] { opened = open_document_window(new_document(300, 600, L"", 0xFFFFFF, false)); });
        },
        [&] {
            if (std::exchange(opened, false))
                close_document(current_document(), false);
            ExpectToPaintOn();
        });
}
