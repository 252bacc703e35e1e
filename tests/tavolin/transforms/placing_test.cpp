#include "tavolin/transforms/placing.h"

#include "platform/screen/answers.h"
#include "tavolin/base/content/features.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_transform.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/shapes/shape_duplicates.h"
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

TEST_F(PlacedPictures, KeepTheScaleThatNobodyTypesAnew)
{
    canvas* const scan = new_document(200, 100, L"", 0, false);
    ASSERT_TRUE(place_image_reference(*document, scan, {transform_at({0, 0}, {0, 0}, 0x1000, 0x1000)}, ""));
    const auto scales = [this] {
        const transform_parameters now =
            transform_to_parameters(static_cast<const layer&>(*document->current_layer).transform);
        return std::pair(now.h_scale, now.v_scale);
    };
    screen.TypeKey(VK_RETURN);
    set_transform_dialog();
    EXPECT_EQ(scales(), std::pair(0x1000, 0x1000)); // 6.25%
    screen.TypeText(L"8.25");
    screen.TypeKey(VK_RETURN);
    set_transform_dialog();
    EXPECT_EQ(scales(), std::pair(5407, 5407)) << "proportions are kept";
}

TEST_F(PlacedPictures, AreDuplicatedInTheProportionsThatAreShown)
{
    for (const double angle : {0, 30}) {
        set_duplicate_transform({.angle = angle});
        for (const wchar_t* const width : {L"97.25", L""}) { // then nothing is typed
            screen.TypeKey(VK_TAB);
            screen.TypeKey(VK_TAB);
            screen.TypeText(width);
            screen.TypeKey(VK_RETURN);
            duplicate_transform_command();
            const transform_parameters now = transform_to_parameters(duplicate_transform());
            EXPECT_NEAR(now.h_scale, 0.9725 * 65536, 2) << angle << width;
            EXPECT_NEAR(now.v_scale, 0.9725 * 65536, 2) << angle << width;
        }
        screen.TypeKey(VK_TAB);
        screen.TypeKey(VK_TAB);
        screen.TypeText(L"50");
        screen.TypeKey(VK_RETURN);
        duplicate_transform_command();
        EXPECT_NEAR(transform_to_parameters(duplicate_transform()).v_scale, 0x8000, 2) << "proportions are still kept";
    }
    set_duplicate_transform({});
}
