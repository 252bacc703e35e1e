#include "tavolin/cloning/photo_painting.h"

#include "riplib/picture_database.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/pictures/native_picture.h"
#include "tavolin/cloning/auto_painting.h"
#include "tavolin/cloning/painting_presets.h"
#include "tavolin/cloning/photograph_panel.h"
#include "tavolin/cloning/source_image.h"
#include "tavolin/cloning/underpainting.h"
#include "tavolin/cloning/underpainting_palette.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/current_tool.h"
#include "tests/tavolin/views/document_window_fixture.h"

#include <algorithm>

namespace
{

constexpr uint32_t sky = 0x80A0E0, ground = 0x206020;

struct PhotoPainting : DocumentOnScreen {
    PhotoPainting()
    {
        Feature::Instance().Add("AutoPaintingPresets");
        const std::vector<uint32_t> above(size_t(document->width), sky), below(size_t(document->width), ground);
        for (int v = 0; v < document->height; ++v)
            document->pixels->pb_put(v, 0, document->width, (v < document->height / 2 ? above : below).data());
        document->SetFileName("photo.jpg");
        document->from_file = true;
        document->paper_color = 0xFFEECC;
        Use(PlainBrush());
        AutoPaintingSettings settings;
        settings.mode = AutoStrokeMode::SourceCopy;
        set_auto_painting_settings(settings);
    }
    ~PhotoPainting() override
    {
        get_underpainting().Revert();
        new_tool(ToolKind::Brush);
        clone_points() = {};
        Feature::Instance().Remove("AutoPaintingPresets");
    }

    uint32_t Below() const { return Pixel(100, document->height - 20) & 0xFFFFFF; }
};

TEST_F(PhotoPainting, TurnsThePhotographIntoItsPaintingAsOneStep)
{
    const std::vector<uint32_t> photo = Pixels(*document);
    paint_automatically();
    EXPECT_EQ(Below(), ground);
    EXPECT_TRUE(has_source_image(*document));
    EXPECT_FALSE(document->from_file);
    EXPECT_EQ(document->paper_color, 0xFFEECCu);
    EXPECT_EQ(current_tool_kind(), ToolKind::Cloner);
    EXPECT_EQ(document->history.undo.size(), 1u);
    undo_last(false);
    EXPECT_EQ(Pixels(*document), photo);
    EXPECT_FALSE(has_source_image(*document));
    EXPECT_EQ(current_tool_kind(), ToolKind::Brush); // nothing is left to clone from
}

// As files with transparent parts are opened.
TEST_F(PhotoPainting, IsSeenWhereThePhotographLiesOnAHiddenCanvas)
{
    layer* const photo = new_layer_for_rect(document, document->Whole(), ground);
    photo->opacity = 0xFFFF;
    put_layer(*photo, top_of(*document));
    document->flags |= cruiser_flag::hidden;
    set_current_layer(document, photo);
    for (int times = 0; times < 2; ++times) {
        paint_automatically();
        EXPECT_FALSE(document->IsHidden());
        EXPECT_EQ(Pixel(100, 10) & 0xFFFFFF, ground);
        document->flags |= cruiser_flag::hidden; // by the painter
    }
    undo_last(false);
    undo_last(false);
    EXPECT_TRUE(document->IsHidden());
    EXPECT_EQ(document->current_layer, photo);
}

TEST_F(PhotoPainting, MindsNoLocksInTouchModeWhereNobodyCanOpenThem)
{
    layer* const kept = new_layer_for_rect(document, document->Whole(), ground);
    kept->opacity = 0xFFFF;
    kept->flags |= cruiser_flag::locked;
    put_layer(*kept, top_of(*document));
    paint_automatically();
    EXPECT_FALSE(has_source_image(*document));
    Feature::Instance().Add("Chromeless-Mode");
    paint_automatically();
    Feature::Instance().Remove("Chromeless-Mode");
    EXPECT_TRUE(has_source_image(*document));
    undo_last(false);
    EXPECT_EQ(kept->holder, document);
    EXPECT_TRUE(kept->flags & cruiser_flag::locked);
}

TEST_F(PhotoPainting, ClonesFromThePhotographWhateverWasClonedFromMeanwhile)
{
    make_painting_from_photo(*document);
    document->BuildCloneDocument();
    clone_points().clone_source = document;
    new_tool(ToolKind::Cloner);
    EXPECT_EQ(clone_points().clone_source, document->clone_document);
}

TEST_F(PhotoPainting, PaintsAnewFromTheSamePhotograph)
{
    paint_automatically();
    fill_picture_rect(document, {0, 0, 300, 600}, 0xFF0000, true, false); // by the painter
    paint_automatically();
    EXPECT_EQ(Below(), ground);
}

TEST_F(PhotoPainting, PreparesThePhotographNotThePainting)
{
    make_painting_from_photo(*document);
    document->BuildCloneDocument();
    const std::vector<uint32_t> painting = Pixels(*document), photo = Pixels(*document->clone_document);
    Underpainting& underpainting = get_underpainting();
    underpainting.values.brightness = 80;
    underpainting.Refresh();
    EXPECT_NE(Pixels(*document->clone_document), photo);
    EXPECT_EQ(Pixels(*document), painting);
    underpainting.values.brightness = 50;
    underpainting.edge = FadedEdge::Oval;
    underpainting.Refresh();
    EXPECT_EQ(Pixels(*document->clone_document)[0] & 0xFFFFFF, document->paper_color & 0xFFFFFF);
    underpainting.Revert();
    EXPECT_EQ(Pixels(*document->clone_document), photo);
}

TEST_F(PhotoPainting, IsPreparedByLayoutsWhichShowHowItWillLook)
{
    create_photograph_panel();
    const UnderpaintingPalette hidden; // whose objects layouts use
    const auto shown = [] {
        const NativePicture* const picture = DataBinding::find_source<NativePicture*>("photograph-picture")->GetValue();
        return std::vector<uint32_t>(picture->Row(0), picture->Row(0) + picture->Width());
    };
    DataBinding::set_source_value("photograph-visible", true);
    const std::vector<uint32_t> before = shown();
    DataBinding::set_source_value("proxy <Fixed> update-category='UP Set Brightness' function='UP Set Brightness';",
                                  Fixed(0x8000));
    EXPECT_EQ(get_underpainting().values.brightness, 75);
    EXPECT_GT(shown()[0] & 0xFF, before[0] & 0xFF);
    EXPECT_EQ(Pixel(100, 10) & 0xFFFFFF, sky); // nothing is painted yet
    DataBinding::set_source_value("proxy <Fixed> update-category='Smart Blur Slider' function='Smart Blur Slider';",
                                  Fixed(0x8000));
    EXPECT_EQ(auto_painting_settings().preparation.smart_blur, 0x8000); // also at the next start
    get_underpainting().Revert();
    prepare_photographs();
    EXPECT_EQ(get_underpainting().values.smart_blur, 0.5);
    DataBinding::set_source_value("photograph-visible", false);
}

// Their buttons stand among the styles.
TEST_F(PhotoPainting, PanelsCloseWithTheStyles)
{
    create_painting_presets();
    create_photograph_panel();
    for (const char* panel : {"photograph-visible", "painting-strokes-visible"}) {
        DataBinding::set_source_value("painting-styles-visible", true);
        DataBinding::set_source_value(panel, true);
        DataBinding::set_source_value("painting-styles-visible", false);
        EXPECT_FALSE(DataBinding::find_source<bool>(panel)->GetValue());
    }
}

} // namespace
