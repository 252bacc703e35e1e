#include "tavolin/brushes/brush_images.h"

#include "platform/toolbox/replace_file.h"
#include "tavolin/brushes/methods.h"
#include "tavolin/painting/sample_painting.h"

#include <csetjmp>
#include <cstdio>

#include <jpeglib.h>

namespace
{

constexpr int jpeg_quality = 92;
constexpr uint32_t paper = 0xFFFFFF;
constexpr uint32_t ink = 0x1E1E1E;
constexpr float least_own_colour = 0.05f; // below, a brush only spreads what is there

// The library reports errors by a jump.
struct JpegErrors {
    jpeg_error_mgr manager;
    std::jmp_buf back;
};

bool compress(const BrushImage& image, std::vector<JSAMPLE>& row, unsigned char** bytes, unsigned long* size)
{
    jpeg_compress_struct encoder = {};
    JpegErrors errors;
    encoder.err = jpeg_std_error(&errors.manager);
    errors.manager.error_exit = [](j_common_ptr info) {
        std::longjmp(reinterpret_cast<JpegErrors*>(info->err)->back, 1);
    };
    if (setjmp(errors.back)) {
        jpeg_destroy_compress(&encoder);
        return false;
    }
    jpeg_create_compress(&encoder);
    jpeg_mem_dest(&encoder, bytes, size);
    encoder.image_width = JDIMENSION(image.width);
    encoder.image_height = JDIMENSION(image.height);
    encoder.input_components = 3;
    encoder.in_color_space = JCS_RGB;
    jpeg_set_defaults(&encoder);
    jpeg_set_quality(&encoder, jpeg_quality, TRUE);
    jpeg_start_compress(&encoder, TRUE);
    while (encoder.next_scanline < encoder.image_height) {
        const uint32_t* const pixels = &image.pixels[encoder.next_scanline * size_t(image.width)];
        for (int i = 0; i < image.width; ++i) {
            row[size_t(i) * 3] = JSAMPLE(pixels[i] >> 16);
            row[size_t(i) * 3 + 1] = JSAMPLE(pixels[i] >> 8);
            row[size_t(i) * 3 + 2] = JSAMPLE(pixels[i]);
        }
        JSAMPROW rows[1] = {row.data()};
        jpeg_write_scanlines(&encoder, rows, 1);
    }
    jpeg_finish_compress(&encoder);
    jpeg_destroy_compress(&encoder);
    return true;
}

BrushImage render(const BrushVariant& variant, float greatest_radius, int width, int height,
                  const std::vector<BrushSavePnt>& points)
{
    BrushVariant small = variant;
    small.radius = std::min(variant.radius, greatest_radius);
    small.pen_control_flags &= ~PenControlFlags::SaveColors;
    const bool erases = find_method(variant.pen_type).category == MethodCategory::Eraser;
    SamplePainting painting(small, width, height, erases ? ink : paper, paper, ink);
    if (!painting.IsReady())
        return {};
    if (variant.resat < least_own_colour)
        painting.FillStripes(ink, height / 3);
    painting.Stroke(points);
    return {width, height, painting.Pixels()};
}

} // namespace

bool write_jpeg_file(const std::filesystem::path& path, const BrushImage& image)
{
    std::vector<JSAMPLE> row(size_t(image.width) * 3);
    unsigned char* bytes = nullptr;
    unsigned long size = 0;
    bool written = false;
    if (image.width > 0 && image.height > 0 && compress(image, row, &bytes, &size)) {
        FileReplacement file(path.string());
        file.Write({bytes, size});
        written = file.Finish();
    }
    std::free(bytes);
    return written;
}

BrushImage render_dab_preview(const BrushVariant& variant)
{
    constexpr int side = 30;
    std::vector<BrushSavePnt> touch = sample_stroke(side / 2, side / 2, 1, 0, 3);
    for (BrushSavePnt& point : touch)
        point.pressure = 0x10000;
    return render(variant, 10, side, side, touch);
}

BrushImage render_stroke_preview(const BrushVariant& variant)
{
    constexpr int width = 151;
    constexpr int height = 24;
    return render(variant, 3.5f, width, height, sample_stroke(6, 6, width - 12, height - 12));
}
