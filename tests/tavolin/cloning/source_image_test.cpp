#include "tavolin/cloning/source_image.h"
#include "tavolin/engine/clone_points.h"

#include "riplib/picture_database.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_commands.h"
#include "tests/tavolin/views/document_window_fixture.h"

namespace
{

constexpr uint32_t photo = 0x204060;

struct SourceImage : DocumentOnScreen {
    ~SourceImage() override { clone_points() = {}; }

    static uint32_t Pixel(const canvas& of, int h, int v)
    {
        uint32_t pixel = 0;
        of.pixels->pb_get(v, h, 1, &pixel);
        return pixel & 0xFFFFFF;
    }
    static void Paint(const canvas& on, int from, int to)
    {
        const std::vector<uint32_t> line(size_t(on.width), photo);
        for (int v = from; v < to; ++v)
            on.pixels->pb_put(v, 0, on.width, line.data());
    }
};

TEST_F(SourceImage, LiesHiddenInTheMiddleAsLargeAsFits)
{
    const OwnedCruiser<canvas> source{new_document(document->height, document->width * 2, L"", photo, false)};
    add_source_image_layer(*document, *source);
    ASSERT_EQ(list_count(&document->members), 1);
    const uint32_t flags = static_cast<cruiser*>(document->members.next)->flags;
    EXPECT_TRUE(flags & cruiser_flag::hidden);
    EXPECT_TRUE(flags & cruiser_flag::clone_source);

    document->BuildCloneDocument();
    ASSERT_TRUE(document->clone_document);
    EXPECT_EQ(clone_points().clone_source, document->clone_document);
    const int middle = document->width / 2;
    EXPECT_EQ(Pixel(*document->clone_document, middle, document->height / 2), photo);
    EXPECT_EQ(Pixel(*document->clone_document, 5, document->height / 2), photo);
    EXPECT_EQ(Pixel(*document->clone_document, middle, 5), 0xFFFFFFu);
    EXPECT_EQ(Pixel(*document, middle, document->height / 2), 0xFFFFFFu);
}

TEST_F(SourceImage, IsClearWhereThePictureIs)
{
    const OwnedCruiser<canvas> source{new_document(document->height, document->width, L"", photo, false)};
    layer* const leaf = new_layer_for_rect(source.get(), {0, 0, document->height, 20}, 0x00FF00);
    leaf->opacity = 0xFFFF;
    put_layer(*leaf, top_of(*source));
    source->flags |= cruiser_flag::hidden;
    add_source_image_layer(*document, *source);
    document->BuildCloneDocument();
    EXPECT_EQ(Pixel(*document->clone_document, 10, 10), 0x00FF00u);
    for (int h = 20; h < document->width; ++h)
        ASSERT_EQ(Pixel(*document->clone_document, h, 10), 0xFFFFFFu) << "no checkerboard";
}

TEST_F(SourceImage, IsClonedAsItWasPaintedOn)
{
    const OwnedCruiser<canvas> source{new_document(document->height, document->width, L"", photo, false)};
    add_source_image_layer(*document, *source);
    auto* const look = static_cast<layer*>(document->members.next);
    set_current_layer(document, look);
    document->BuildCloneDocument();
    fill_picture_rect(look, look->Whole(), 0x00FF00, true, false);
    finish_painting(*document);
    ASSERT_TRUE(document->clone_document_stale);
    document->BuildCloneDocument();
    EXPECT_EQ(Pixel(*document->clone_document, 10, 10), 0x00FF00u);
}

TEST_F(SourceImage, LeavesBrushesWhatThePainterChoseInstead)
{
    const OwnedCruiser<canvas> source{new_document(document->height, document->width, L"", photo, false)};
    const OwnedCruiser<canvas> other{new_document(document->height, document->width, L"", 0xFF0000, false)};
    add_source_image_layer(*document, *source);
    document->BuildCloneDocument();
    choose_clone_source(*other);
    const auto paint_after_a_command = [this] {
        DocumentChange(*document).Finish();
        document->BuildCloneDocument(); // as the next stroke does
    };
    paint_after_a_command();
    EXPECT_EQ(clone_points().clone_source, other.get());
    set_current_layer(document, source_image(*document));
    paint_after_a_command();
    EXPECT_EQ(clone_points().clone_source, document->clone_document);
    choose_clone_source(*other);
    set_current_layer(document, nullptr);
    add_source_image_layer(*document, *source);
    document->BuildCloneDocument();
    EXPECT_EQ(clone_points().clone_source, document->clone_document) << "a new one is there to be used";
}

TEST_F(SourceImage, IsReplacedByTheNextAndGoesWithUndo)
{
    const OwnedCruiser<canvas> first{new_document(document->height, document->width, L"", 0xFF0000, false)};
    const OwnedCruiser<canvas> second{new_document(document->height, document->width, L"", photo, false)};
    add_source_image_layer(*document, *first);
    add_source_image_layer(*document, *second);
    EXPECT_EQ(list_count(&document->members), 1);
    document->BuildCloneDocument();
    EXPECT_EQ(Pixel(*document->clone_document, 10, 10), photo);
    undo_last(false);
    EXPECT_TRUE(document->clone_document_stale);
    document->BuildCloneDocument();
    EXPECT_EQ(Pixel(*document->clone_document, 10, 10), 0xFF0000u);
    undo_last(false);
    document->BuildCloneDocument();
    EXPECT_FALSE(document->clone_document);
    EXPECT_FALSE(clone_points().clone_source);
}

TEST_F(SourceImage, APhotographBecomesAnEmptyPaintingOfItself)
{
    document->SetFileName("photo.JPG");
    Paint(*document, 0, 40);
    make_painting_from_photo(*document);
    EXPECT_STREQ(document->file_name.GetUTF8(), "photo - Painting.jpg");
    EXPECT_FALSE(document->from_file);
    EXPECT_EQ(Pixel(*document, 10, 10), 0xFFFFFFu);
    document->BuildCloneDocument();
    ASSERT_TRUE(document->clone_document);
    EXPECT_EQ(Pixel(*document->clone_document, 10, 10), photo);
    EXPECT_EQ(Pixel(*document->clone_document, 10, 50), 0xFFFFFFu);
    undo_last(false);
    EXPECT_EQ(Pixel(*document, 10, 10), photo);
    EXPECT_EQ(document->history.undo.size(), 0u);
}

TEST_F(SourceImage, ItsFileComesAndGoesWithThePhotograph)
{
    document->SetFileName("photo.jpg");
    document->from_file = true;
    make_painting_from_photo(*document);
    undo_last(false);
    EXPECT_STREQ(document->file_name.GetUTF8(), "photo.jpg");
    EXPECT_TRUE(document->from_file);
    redo_last();
    EXPECT_STREQ(document->file_name.GetUTF8(), "photo - Painting.jpg");
    EXPECT_FALSE(document->from_file);
    document->SetFileName("mine.rif"); // by Save As
    undo_last(false);
    EXPECT_STREQ(document->file_name.GetUTF8(), "mine.rif") << "Save would write over the first file";
}

} // namespace
