#include "tavolin/palettes/layer_pictures.h"

#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/pictures/native_picture.h"
#include "tavolin/document/compositing/thumbnails.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/thumbnail_cache.h"
#include "tavolin/layers/layer_attributes.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/painting/stroke.h"
#include "tavolin/selection/deletion.h"
#include "tavolin/transforms/rotation.h"
#include "tavolin/undo/undo_commands.h"
#include "tests/tavolin/views/document_window_fixture.h"

namespace
{

struct LayerPicturesOfDocument : DocumentOnScreen {
    LayerPicturesOfDocument()
    {
        lower = AddLayer();
        upper = AddLayer();
        layers.Rebuild();
    }
    ~LayerPicturesOfDocument() override
    {
        set_current_document(nullptr);
        layers.Rebuild();
    }

    static std::wstring KeyOf(const cruiser& object) { return object.key.GetWide(); }
    static const std::vector<NativePicturePromise>& All()
    {
        return DataBinding::find_source<std::vector<NativePicturePromise>>("layers-thumbnail-source")->GetValue();
    }
    static std::wstring Current()
    {
        return DataBinding::find_source<TNxStringUTF8>("current-layer")->GetValue().GetWide();
    }

    Layers& layers = Layers::Instance();
    layer *lower, *upper;
};

TEST_F(LayerPicturesOfDocument, StandFromTheCanvasUp)
{
    ASSERT_EQ(All().size(), 3u);
    EXPECT_EQ(All()[0].GetKey(), KeyOf(*document));
    EXPECT_EQ(All()[1].GetKey(), KeyOf(*lower));
    EXPECT_EQ(All()[2].GetKey(), KeyOf(*upper));
}

TEST_F(LayerPicturesOfDocument, ChooseTheirLayer)
{
    layers.SelectLayer(KeyOf(*lower));
    EXPECT_EQ(document->current_layer, lower);
    EXPECT_EQ(Current(), KeyOf(*lower));
    layers.SelectLayer(KeyOf(*document));
    EXPECT_EQ(document->current_layer, nullptr);
    EXPECT_EQ(Current(), KeyOf(*document));
    layers.SelectLayer(L"of a layer that is gone");
    EXPECT_EQ(document->current_layer, nullptr);
}

TEST_F(LayerPicturesOfDocument, HaveABadgeForTheEye)
{
    const auto* const eye = layers.GetVisibleSource(KeyOf(*upper));
    ASSERT_TRUE(eye);
    layers.ToggleVisibility(KeyOf(*upper));
    EXPECT_TRUE(upper->IsHidden());
    EXPECT_FALSE(eye->GetValue());
    show_layer(*document, *upper, true); // from elsewhere
    EXPECT_TRUE(eye->GetValue());
}

TEST_F(LayerPicturesOfDocument, FollowTheCurrentLayer)
{
    const auto first_pixel = [](size_t row) {
        NativePicturePromise picture = All()[row];
        return picture.Get()->Row(picture.Get()->Height() / 2)[picture.Get()->Width() / 2];
    };
    layers.SelectLayer(KeyOf(*document));
    const uint32_t before = first_pixel(0);
    BrushVariant brush = PlainBrush();
    brush.radius = 100;
    Use(brush);
    Stroke({At(200, 150), At(400, 150)});
    layers.RefreshPictures();
    EXPECT_NE(first_pixel(0), before);
}

// Lists are drawn between the points of played strokes, and ink gets its pixels later still.
TEST_F(LayerPicturesOfDocument, AreMadeAnewWhenAStrokeEnds)
{
    layers.SelectLayer(KeyOf(*upper));
    stroke_begin_at(At(100, 150));
    stroke_continue_to(At(300, 150));
    ASSERT_TRUE(get_layer_thumbnail(*document, *upper, 32));
    stroke_finish();
    EXPECT_TRUE(thumbnail_is_missing(*document->thumbnails, upper, 32));
}

TEST_F(LayerPicturesOfDocument, ShowAClearedCanvasWhileALayerIsChosen)
{
    layers.SelectLayer(KeyOf(*document));
    Stroke({At(200, 150), At(400, 150)});
    layers.SelectLayer(KeyOf(*upper));
    ASSERT_TRUE(get_layer_thumbnail(*document, *document, 32));
    EXPECT_TRUE(clear_document(*document));
    EXPECT_TRUE(thumbnail_is_missing(*document->thumbnails, document, 32));
}

TEST_F(LayerPicturesOfDocument, TurnBackWithTheCanvas)
{
    const auto lies = [this] {
        const NativeBitmap* const small = get_layer_thumbnail(*document, *document, 32);
        return small && small->Width() > small->Height();
    };
    ASSERT_TRUE(lies());
    rotate_canvas(90);
    EXPECT_FALSE(lies());
    undo_last(false);
    EXPECT_TRUE(lies());
}

} // namespace
