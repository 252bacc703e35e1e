#include <benchmark/benchmark.h>

#include <cmath>
#include <sstream>
#include <vector>

#include "riplib/rip.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/document_writers.h"

// A picture of 4000 by 3000 pixels, to memory and back.

namespace
{

constexpr int width = 4000;
constexpr int height = 3000;

struct PictureFormat {
    decltype(&write_png_document) write;
    decltype(&read_png_document) read;
};

constexpr PictureFormat png = {write_png_document, read_png_document};
constexpr PictureFormat jpeg = {write_jpeg_document, read_jpeg_document};
constexpr PictureFormat tiff = {write_tiff_document, read_tiff_document};

canvas& painted_picture()
{
    static const AlertSilence silence;
    static canvas* const document = [] {
        RIP_instance().init();
        canvas* made = new_document(height, width, L"", 0x00FFFFFF, false);
        std::vector<uint32_t> row(width);
        for (int v = 0; v < height; v++) {
            for (int h = 0; h < width; h++)
                row[size_t(h)] = uint32_t(127 + 120 * std::sin(h * 0.01) * std::cos(v * 0.007)) * 0x010203 & 0xFFFFFF;
            made->pixels->pb_put(v, 0, width, row.data());
        }
        return made;
    }();
    return *document;
}

// Strings grow too slowly to be written to.
class CountingSink : public std::streambuf
{
public:
    int64_t size = 0;

private:
    int_type overflow(int_type byte) override
    {
        size++;
        return traits_type::not_eof(byte);
    }
    std::streamsize xsputn(const char*, std::streamsize count) override
    {
        size += count;
        return count;
    }
};

void save_picture(benchmark::State& state, const PictureFormat& format)
{
    CountingSink sink;
    std::ostream stream(&sink);
    painted_picture();
    for (auto _ : state) {
        sink.size = 0;
        format.write(stream, painted_picture(), {});
    }
    state.SetBytesProcessed(state.iterations() * width * height * 4);
    state.counters["file"] = double(sink.size);
}

void open_picture(benchmark::State& state, const PictureFormat& format)
{
    std::stringstream stream;
    format.write(stream, painted_picture(), {});
    for (auto _ : state) {
        stream.clear();
        stream.seekg(0);
        release_cruiser(format.read(stream, L"", {}));
    }
    state.SetBytesProcessed(state.iterations() * width * height * 4);
}

} // namespace

BENCHMARK_CAPTURE(save_picture, png, png)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(open_picture, png, png)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(save_picture, jpeg, jpeg)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(open_picture, jpeg, jpeg)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(save_picture, tiff, tiff)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(open_picture, tiff, tiff)->Unit(benchmark::kMillisecond);
