#include "tests/tavolin/document/document_fixture.h"

#include "tavolin/document/row_compositing.h"

namespace
{

using DuplicateDocument = DocumentTest;

TEST_F(DuplicateDocument, LooksTheSameAndHasNoName)
{
    document->SetFilePath("/pictures/first.riff");
    add_layer({10, 20, 110, 220}, 0x8000FF00);
    const Owned<canvas> copy(document->Duplicate());
    ASSERT_TRUE(copy);
    EXPECT_TRUE(std::string(copy->file_name).empty());
    EXPECT_EQ(list_count(&copy->members), 1);

    std::vector<uint32_t> row(600), copied(600);
    composite_row(document.get(), 50, 0, 600, row.data());
    composite_row(copy.get(), 50, 0, 600, copied.data());
    EXPECT_EQ(copied, row);
}

} // namespace
