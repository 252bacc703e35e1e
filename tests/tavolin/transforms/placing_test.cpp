#include "tavolin/transforms/placing.h"

#include "platform/screen/answers.h"
#include "tavolin/base/content/features.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/transforms/reference_layers.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/views/document_window.h"
#include "tavolin/views/view_rotation.h"
#include "tavolin/views/view_zoom.h"
#include "tests/platform/temporary_folder.h"
#include "tests/tavolin/dialogs/dialog_fixture.h"
#include "tests/tavolin/painting/painter.h"

#include <filesystem>
#include <fstream>
#include <numbers>

namespace
{

struct PlacedPictures : Painter, ShippedDialogs {
    PlacedPictures()
    {
        set_current_document(nullptr); // as before any window is open
        EXPECT_TRUE(open_document_window(document));
    }
    ~PlacedPictures() override
    {
        close_all_documents(false);
        document = nullptr;
    }

    std::wstring Photograph(int height, int width) const
    {
        Feature::Instance().Add("ft_RIFF");
        canvas* const photograph = new_document(height, width, "", 0, false);
        const std::filesystem::path path = folder / "photo.rif";
        std::ofstream file(path, std::ios::binary);
        EXPECT_EQ(write_riff_document(file, *photograph, {}), SaveResult::Saved);
        release_cruiser(photograph);
        return path.wstring();
    }

    const TemporaryFolder folder;
};

} // namespace

// Whole pixels stay sharp.
TEST_F(PlacedPictures, LieInTheMiddleOfEachViewOnWholePixels)
{
    const std::wstring photograph = Photograph(41, 100);
    DbryEditArea& view = *get_current_edit_area();
    for (const double quarters : {0, 1, 2, 3})
        for (const Fixed zoom : {0x10000, 0x5555}) {
            set_view_rotation(view, quarters * std::numbers::pi / 2);
            set_view_scale(zoom, view);
            queue_answer(Question::File, {0, photograph});
            screen.TypeKey(VK_RETURN);
            place_command();
            ASSERT_TRUE(document->current_layer && reference_frame(*document->current_layer));
            const Rect& bounds = document->current_layer->bounds;
            EXPECT_NEAR(bounds.left, 250, 4) << quarters << " " << zoom;
            EXPECT_NEAR(bounds.top, 130, 4) << quarters << " " << zoom;
            EXPECT_EQ(bounds.right - bounds.left, 100);
            EXPECT_EQ(bounds.bottom - bounds.top, 41);
        }
}

TEST_F(PlacedPictures, CoverThePageThatIsAsLarge)
{
    const std::wstring photograph = Photograph(document->height, document->width);
    set_view_scale(0x5555, *get_current_edit_area());
    get_current_edit_area()->ScrollBy(7, 4, false);
    queue_answer(Question::File, {0, photograph});
    screen.TypeKey(VK_RETURN);
    place_command();
    ASSERT_TRUE(document->current_layer && reference_frame(*document->current_layer));
    EXPECT_EQ(document->current_layer->bounds, document->Whole());
}
