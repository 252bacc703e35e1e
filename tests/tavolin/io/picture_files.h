#pragma once

#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/document_writers.h"
#include "tests/tavolin/document/document_fixture.h"

#include <initializer_list>
#include <sstream>
#include <string>

using Reader = decltype(&read_png_document);
using Writer = decltype(&write_png_document);

// A document of many colours, its files, and what comes back from them.
struct PictureFiles : DocumentTest {
    PictureFiles()
    {
        document->resolution = 300;
        for (int row = 0; row < document->height; row++) {
            std::vector<uint32_t> pixels;
            for (int column = 0; column < document->width; column++)
                pixels.push_back(uint32_t(column * 255 / 600 << 16 | row * 255 / 400 << 8 | (row + column) / 4));
            document->pixels->pb_put(row, 0, document->width, pixels.data());
        }
    }

    std::string Save(Writer write, DocumentWriteOptions options = {})
    {
        std::ostringstream stream;
        EXPECT_EQ(write(stream, *document, options), SaveResult::Saved);
        return stream.str();
    }

    static Owned<canvas> Open(Reader read, const std::string& file, const DocumentReadOptions& options = {})
    {
        std::istringstream stream(file);
        return Owned<canvas>(read(stream, L"/pictures/picture", options));
    }

    // Of what the document shows.
    static std::vector<uint32_t> Row(canvas& source, int v)
    {
        std::vector<uint32_t> row(size_t(source.width));
        composite_row(&source, v, 0, source.width, row.data());
        return row;
    }

    static uint32_t ColourAt(const picture& source, int h, int v)
    {
        return source.pixels->GetPixel(v - source.origin_v, h - source.origin_h);
    }

    void ExpectSameColours(canvas& read, int tolerance = 0)
    {
        ASSERT_EQ(read.width, document->width);
        ASSERT_EQ(read.height, document->height);
        for (int v = 0; v < document->height; v += 7) {
            const std::vector<uint32_t> row = Row(read, v), expected = Row(*document, v);
            for (size_t h = 0; h < row.size(); h++)
                for (const int shift : {0, 8, 16})
                    ASSERT_NEAR(int(row[h] >> shift & 0xFF), int(expected[h] >> shift & 0xFF), tolerance)
                        << h << ", " << v;
        }
    }
};

inline std::string from_bytes(std::initializer_list<int> bytes)
{
    return {bytes.begin(), bytes.end()};
}
