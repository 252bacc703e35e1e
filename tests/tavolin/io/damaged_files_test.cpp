#include "tavolin/io/document_readers.h"
#include "tavolin/io/document_writers.h"
#include "tests/tavolin/document/document_fixture.h"

#include <random>
#include <sstream>

// Readers get files with wrong bytes and missing ends. None may crash, and the open document stays as it is.
TEST_F(DocumentTest, SurvivesDamagedFiles)
{
    const Owned<canvas> small(new_document(20, 30, "", 0x00336699, false));
    const struct {
        decltype(&write_png_document) write;
        decltype(&read_png_document) read;
    } formats[] = {
        {write_riff_document, read_riff_document},   {write_png_document, read_png_document},
        {write_jpeg_document, read_jpeg_document},   {write_tiff_document, read_tiff_document},
        {write_bmp_document, read_bmp_document},     {write_pcx_document, read_pcx_document},
        {write_targa_document, read_targa_document}, {write_gif_document, read_gif_document},
        {write_pict_document, read_pict_document},   {write_psd_document, read_psd_document},
    };
    std::mt19937 random(1);
    for (const auto& format : formats) {
        std::ostringstream stream;
        ASSERT_EQ(format.write(stream, *small, {}), SaveResult::Saved);
        for (int attempt = 0; attempt < 200; attempt++) {
            std::string file = stream.str();
            for (int change = 0; change < 4; change++)
                file[random() % std::min<size_t>(file.size(), 600)] = char(random());
            if (attempt % 4 == 0)
                file.resize(random() % file.size());
            std::istringstream damaged(file);
            const Owned<canvas> read(format.read(damaged, L"damaged", {}));
        }
    }
    EXPECT_EQ(current_document(), document.get());
    EXPECT_EQ(document->pixels->GetPixel(0, 0), white);
}
