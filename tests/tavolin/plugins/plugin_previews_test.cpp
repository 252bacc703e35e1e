#include "tavolin/plugins/plugin_api.h"
#include "tavolin/plugins/written_previews.h"
#include "tavolin/upcalls/plugin_suites.h"

#include "tests/tavolin/dialogs/dialog_fixture.h"
#include "tests/tavolin/document/document_fixture.h"

namespace
{

struct PluginPreviews : DialogsOnScreen {
    Owned<canvas> document{new_document(40, 60, "", 0x00C83232, false)};
    DialogPtr dialog = GetNewDialog(150, nullptr, nullptr);
};

} // namespace

TEST_F(PluginPreviews, ShowDocumentsAsFilesInTheDialogsOfPlugins)
{
    constexpr int16_t item = 3;
    ASSERT_TRUE(dialog);
    const auto& previews = *static_cast<const AIPreviewSuite*>(plugin_suites().find("AI Preview Suite", 1));
    const std::unique_ptr<IGIFPreviewCtrl> gif(previews.new_gif(dialog, item, document.get()));
    const std::unique_ptr<IJPEGPreviewCtrl> jpeg(previews.new_jpeg(dialog, item, document.get()));
    ASSERT_TRUE(gif && jpeg);
    gif->SetOptions({});
    jpeg->SetOptions({});
    jpeg->ReleasePicture();
    jpeg->Draw();
    EXPECT_EQ(previews.new_gif(dialog, item, nullptr), nullptr);
    DisposeDialog(dialog);
}
