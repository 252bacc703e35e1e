#include <benchmark/benchmark.h>

#include <climits>
#include <cmath>
#include <istream>
#include <ostream>
#include <random>
#include <streambuf>
#include <string>
#include <vector>

#include "riplib/rip.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/document_writers.h"

// A document of 4000 by 3000 pixels with ten painted layers, in memory, beside copying as many bytes.

namespace
{

const AlertSilence silence;

constexpr int width = 4000;
constexpr int height = 3000;
constexpr int layers = 10;
constexpr int64_t pixel_bytes = int64_t(width) * height * 4 * (layers + 1);

// Soft strokes with a little grain over clear ground.
void paint(picture& target, int number)
{
    std::mt19937 random{uint32_t(number)};
    std::vector<uint32_t> row(width);
    for (int v = 0; v < height; v++) {
        for (int h = 0; h < width; h++) {
            const double stroke = std::sin(h * 0.004 * (number + 1) + v * 0.002) * std::cos(v * 0.003 + number);
            const auto cover = uint32_t(std::max(0.0, stroke) * 255);
            const uint32_t grain = random() & 3;
            row[size_t(h)] = (255 - cover) << 24 | (cover > 0 ? 0x804020 + grain * 0x010101 + cover : 0);
        }
        target.pixels->pb_put(v + target.content_v, target.content_h, width, row.data());
    }
}

canvas& painted_document()
{
    static canvas* const document = [] {
        RIP_instance().init();
        canvas* made = new_document(height, width, L"", 0x00FFFFFF, false);
        paint(*made, 0);
        for (int i = 1; i <= layers; i++) {
            const Rect whole = {0, 0, height, width};
            layer* object = new_layer_for_rect(made, whole, 0xFF000000);
            object->bounds = whole;
            object->origin_h = int16_t(-object->content_h);
            object->origin_v = int16_t(-object->content_v);
            put_layer(*object, top_of(*made));
            paint(*object, i);
        }
        return made;
    }();
    return *document;
}

// A file in memory that is there already: making room for it would take longer than writing it.
class MemoryFile : public std::streambuf
{
public:
    MemoryFile()
    {
        char* const bytes = room().data();
        setp(bytes, bytes + room().size());
        setg(bytes, bytes, bytes + room().size());
    }

    int64_t size() const { return pptr() - pbase(); }

private:
    static std::vector<char>& room()
    {
        static std::vector<char> bytes(size_t(pixel_bytes) + 0x100'0000, 'x');
        return bytes;
    }

    pos_type seekoff(off_type offset, std::ios::seekdir from, std::ios::openmode which) override
    {
        const bool writing = which == std::ios::out;
        const off_type base = from == std::ios::beg   ? 0
                              : from == std::ios::end ? off_type(room().size())
                              : writing               ? pptr() - pbase()
                                                      : gptr() - eback();
        char* const place = room().data() + base + offset;
        if (writing) {
            setp(room().data(), room().data() + room().size());
            for (off_type left = base + offset; left > 0; left -= std::min<off_type>(left, INT_MAX))
                pbump(int(std::min<off_type>(left, INT_MAX)));
        } else {
            setg(room().data(), place, room().data() + room().size());
        }
        return base + offset;
    }
    pos_type seekpos(pos_type place, std::ios::openmode which) override { return seekoff(place, std::ios::beg, which); }
};

int64_t save(bool uncompressed)
{
    painted_document().uncompressed = uncompressed;
    MemoryFile file;
    std::ostream stream(&file);
    DocumentWriteOptions options;
    options.with_preview = false;
    write_riff_document(stream, painted_document(), options);
    return file.size();
}

void save_document(benchmark::State& state)
{
    int64_t size = save(state.range(0));
    for (auto _ : state)
        size = save(state.range(0));
    state.SetBytesProcessed(state.iterations() * pixel_bytes);
    state.counters["file"] = double(size);
}

void open_document(benchmark::State& state)
{
    save(state.range(0));
    const auto open = [] {
        MemoryFile file;
        std::istream stream(&file);
        release_cruiser(read_riff_document(stream, L"", {}));
    };
    open();
    for (auto _ : state)
        open();
    state.SetBytesProcessed(state.iterations() * pixel_bytes);
}

void write_same_bytes_plainly(benchmark::State& state)
{
    const std::string row(size_t(width) * 4, 'x');
    MemoryFile();
    for (auto _ : state) {
        MemoryFile file;
        std::ostream stream(&file);
        for (int v = 0; v < height * (layers + 1); v++)
            stream.write(row.data(), std::streamsize(row.size()));
        benchmark::DoNotOptimize(file.size());
    }
    state.SetBytesProcessed(state.iterations() * pixel_bytes);
}

} // namespace

BENCHMARK(write_same_bytes_plainly)->Unit(benchmark::kMillisecond);
BENCHMARK(save_document)->ArgName("uncompressed")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(open_document)->ArgName("uncompressed")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
