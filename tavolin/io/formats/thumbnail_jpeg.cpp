#include "tavolin/io/formats/thumbnail_jpeg.h"

#include "platform/drawing/jpeg_codec.h"
#include "tavolin/colour/document_colours.h"
#include "tavolin/colour/profile_catalogue.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"

#include <algorithm>
#include <array>
#include <sstream>

namespace
{

constexpr int largest_side = 512;
constexpr jpeg_settings thumbnail_quality = {.quality = 0.55f, .smoothing = 0.55f};

// Every pixel is the average of a square of the document, which is smaller at the far edges.
class reduced_rows
{
public:
    reduced_rows(canvas& document, int step)
        : document_(document),
          step_(step),
          row_(size_t(document.width)),
          sums_(size_t((document.width + step - 1) / step))
    {
        reset_impasto_row_cache();
    }

    int width() const { return int(sums_.size()); }

    void Next(std::vector<uint32_t>& pixels)
    {
        const int end = std::min(next_ + step_, int(document_.height));
        const int rows = end - next_;
        std::ranges::fill(sums_, std::array<uint32_t, 3>());
        for (; next_ < end; next_++) {
            composite_row(&document_, next_, 0, document_.width, row_.data());
            for (size_t h = 0; h < row_.size(); h++)
                for (size_t i = 0; i < 3; i++)
                    sums_[h / size_t(step_)][i] += row_[h] >> 8 * i & 0xFF;
        }
        for (size_t h = 0; h < sums_.size(); h++) {
            const int columns = std::min(step_, int(row_.size()) - int(h) * step_);
            const auto count = uint32_t(rows * columns);
            pixels[h] = sums_[h][2] / count << 16 | sums_[h][1] / count << 8 | sums_[h][0] / count;
        }
    }

private:
    canvas& document_;
    const int step_;
    int next_ = 0;
    std::vector<uint32_t> row_;
    std::vector<std::array<uint32_t, 3>> sums_;
};

} // namespace

std::vector<uint8_t> make_thumbnail_jpeg(canvas& document)
{
    const int step = (std::max(document.height, document.width) + largest_side - 1) / largest_side;
    const int height = (document.height + step - 1) / step;
    reduced_rows rows(document, step);
    CMTransform to_screen;
    if (const CMProfile& own = colours_of(document).GetProfile(); own.GetName() != get_working_rgb_profile().GetName())
        to_screen.Build(own, get_working_rgb_profile(), get_cms_intent());

    std::ostringstream file;
    jpeg_writer writer(file);
    std::vector<uint32_t> pixels(size_t(rows.width()));
    bool written = writer.Begin(rows.width(), height, thumbnail_quality, document.resolution, {});
    for (int v = 0; v < height && written; v++) {
        rows.Next(pixels);
        to_screen.Translate(pixels);
        written = writer.WriteRow(pixels.data());
    }
    if (!written || !writer.Finish())
        return {};
    const std::string bytes = file.str();
    return {bytes.begin(), bytes.end()};
}
