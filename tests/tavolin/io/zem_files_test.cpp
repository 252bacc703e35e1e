#include "tavolin/io/document_readers.h"
#include "tests/tavolin/app/scratch_folder.h"
#include "tests/tavolin/document/document_fixture.h"

#include <fstream>
#include <sstream>

namespace
{

struct ZemFiles : DocumentTest {
    Owned<canvas> Open(const std::string& file) const
    {
        const std::wstring path = folder.Write("picture.zemimage", file);
        std::ifstream stream(w_to_utf8(path), std::ios::binary);
        return Owned<canvas>(read_zem_document(stream, path, {}));
    }

    const ScratchFolder folder;
};

} // namespace

TEST_F(ZemFiles, AreReadByTheirDecoder)
{
    EXPECT_EQ(Open("300 20 0 -1"), nullptr) << "without one";
    std::filesystem::create_directories(folder.path / "Plug-ins");
    std::filesystem::copy_file(ZEM_DECODER, folder.path / "Plug-ins/ZEMFormatSDK.so");

    for (const char* const file : {"300 20 0 -1", "300 20 1 -1"}) {
        const Owned<canvas> read = Open(file);
        ASSERT_TRUE(read);
        EXPECT_EQ(read->width, 300);
        EXPECT_EQ(read->height, 20);
        EXPECT_EQ(read->resolution, 150.5f);
        EXPECT_EQ(read->resolution_display_unit, 2);
        EXPECT_EQ(read->pixels->GetPixel(19, 250), 0xFF1213FAu);
        EXPECT_EQ(get_zem_image_size(to_wide(folder.path / "picture.zemimage")), (Point{20, 300}));
    }

    std::istringstream brought("30 20 0 -1"); // by a script
    EXPECT_TRUE(Owned<canvas>(read_zem_document(brought, L"/nowhere/picture.zemimage", {.alpha_zero = true})));

    const Owned<canvas> cut = Open("300 20 0 7");
    ASSERT_TRUE(cut);
    EXPECT_EQ(cut->pixels->GetPixel(6, 1), 0xFF120601u);
    EXPECT_EQ(cut->pixels->GetPixel(7, 1) & 0xFFFFFF, white);

    for (const char* const file : {"16383 1 0 -1", "1 16383 0 -1", ""}) {
        EXPECT_EQ(Open(file), nullptr) << file;
        EXPECT_EQ(get_zem_image_size(to_wide(folder.path / "picture.zemimage")), (Point{0, 0}));
    }
}
