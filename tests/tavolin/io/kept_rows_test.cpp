#include "tavolin/base/toolbox/progress.h"
#include "tavolin/document/layers.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/native/kept_rows.h"
#include "tests/platform/temporary_folder.h"
#include "tests/tavolin/document/document_fixture.h"

#include <fstream>
#include <random>

namespace
{

constexpr int width = 1100, height = 2300;

struct BrokenOff {
};
int steps_left = 0;

void count_steps()
{
    if (steps_left-- == 0)
        throw BrokenOff{};
}

std::vector<uint32_t> pixels_of(const picture& source)
{
    std::vector<uint32_t> pixels(size_t(width) * height);
    for (int v = 0; v < height; v++)
        source.pixels->pb_get(v - source.origin_v, -source.origin_h, width, &pixels[size_t(v) * width]);
    return pixels;
}

// A document that is painted on between copies, of which most are broken off somewhere.
class KeptRows : public testing::Test
{
protected:
    KeptRows() : document(new_document(height, width, L"", 0x00FFFFFF, false))
    {
        for (int i = 0; i < 3; i++) {
            const Rect whole = document->bounds;
            layer* const made = new_layer_for_rect(document.get(), whole, 0xFF000000);
            made->bounds = whole;
            made->origin_h = int16_t(-made->content_h);
            made->origin_v = int16_t(-made->content_v);
            put_layer(*made, top_of(*document));
        }
    }

    void Paint()
    {
        std::vector<picture*> pictures = {document.get()};
        for (cruiser& object : list_members<cruiser>(document->members))
            pictures.push_back(dynamic_cast<picture*>(&object));
        const picture& painted = *pictures[random() % pictures.size()];
        const int left = int(random() % (width - 200)), top = int(random() % (height - 30));
        std::vector<uint32_t> pixels(200);
        for (int v = top; v < top + 30; v++) {
            for (uint32_t& pixel : pixels)
                pixel = random() & 0x7F3F3FFF;
            painted.pixels->pb_put(v - painted.origin_v, left - painted.origin_h, int(pixels.size()), pixels.data());
        }
    }

    // False: broken off.
    bool Copy(int steps)
    {
        steps_left = steps;
        const ProgressSilence silence(count_steps);
        std::ofstream stream(file, std::ios::binary | std::ios::out | (goes_on ? std::ios::in : std::ios::trunc));
        rows.BeginFile(goes_on);
        try {
            EXPECT_EQ(write_riff_document(stream, *document, {.with_preview = false, .kept = &rows}),
                      SaveResult::Saved);
        } catch (const BrokenOff&) {
            rows.BreakOff(stream.tellp());
            goes_on = true;
            return false;
        }
        const auto end = uintmax_t(stream.tellp());
        stream.close();
        std::filesystem::resize_file(file, end);
        rows.EndFile();
        goes_on = false;
        return true;
    }

    void ExpectCopyIsWhole()
    {
        std::ifstream stream(file, std::ios::binary);
        const Owned<canvas> read(read_riff_document(stream, L"", {}));
        ASSERT_TRUE(read);
        EXPECT_EQ(pixels_of(*read), pixels_of(*document));
        auto copies = list_members<cruiser>(read->members);
        auto copy = copies.begin();
        for (cruiser& object : list_members<cruiser>(document->members)) {
            EXPECT_EQ(pixels_of(dynamic_cast<picture&>(*copy)), pixels_of(dynamic_cast<picture&>(object)));
            ++copy;
        }
    }

    std::mt19937 random{11};
    TemporaryFolder scratch;
    const std::filesystem::path file = scratch / "copy.rif";
    Owned<canvas> document;
    KeptRowStore rows{scratch.Path()};
    bool goes_on = false;
};

} // namespace

TEST_F(KeptRows, MakeWholeCopiesHoweverOftenTheyAreBrokenOff)
{
    for (int round = 0; round < 8; round++) {
        Paint();
        for (int attempt = 0; attempt < 4; attempt++) {
            Copy(int(random() % 40));
            Paint();
        }
        ASSERT_TRUE(Copy(INT_MAX));
        ExpectCopyIsWhole();
    }
}
