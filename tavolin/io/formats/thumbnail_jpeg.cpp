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
constexpr JpegSettings thumbnail_quality = {.quality = 0.55f, .smoothing = 0.55f};

// Every pixel is the average of a square of the document, which is smaller at the far edges.
class ReducedRows
{
public:
    ReducedRows(canvas& document, int step)
        : m_document(document),
          m_step(step),
          m_row(size_t(document.width)),
          m_sums(size_t((document.width + step - 1) / step))
    {
        reset_impasto_row_cache();
    }

    int width() const { return int(m_sums.size()); }

    int Next(std::vector<uint32_t>& pixels) // answers how many of the document's
    {
        const int end = std::min(m_next + m_step, int(m_document.height));
        const int rows = end - m_next;
        std::ranges::fill(m_sums, std::array<uint32_t, 3>());
        for (; m_next < end; m_next++) {
            composite_row(&m_document, m_next, 0, m_document.width, m_row.data());
            for (size_t h = 0; h < m_row.size(); h++)
                for (size_t i = 0; i < 3; i++)
                    m_sums[h / size_t(m_step)][i] += m_row[h] >> 8 * i & 0xFF;
        }
        for (size_t h = 0; h < m_sums.size(); h++) {
            const int columns = std::min(m_step, int(m_row.size()) - int(h) * m_step);
            const auto count = uint32_t(rows * columns);
            pixels[h] = m_sums[h][2] / count << 16 | m_sums[h][1] / count << 8 | m_sums[h][0] / count;
        }
        return rows;
    }

private:
    canvas& m_document;
    const int m_step;
    int m_next = 0;
    std::vector<uint32_t> m_row;
    std::vector<std::array<uint32_t, 3>> m_sums;
};

} // namespace

std::vector<uint8_t> make_thumbnail_jpeg(canvas& document, const std::function<void(int rows)>& after_some)
{
    const int step = (std::max(document.height, document.width) + largest_side - 1) / largest_side;
    const int height = (document.height + step - 1) / step;
    ReducedRows rows(document, step);
    CMTransform to_screen;
    if (const CMProfile& own = colours_of(document).GetProfile(); own.GetName() != get_working_rgb_profile().GetName())
        to_screen.Build(own, get_working_rgb_profile(), get_cms_intent());

    std::ostringstream file;
    JpegWriter writer(file);
    std::vector<uint32_t> pixels(size_t(rows.width()));
    bool written = writer.Begin(rows.width(), height, thumbnail_quality, document.resolution, {});
    for (int v = 0; v < height && written; v++) {
        const int done = rows.Next(pixels);
        to_screen.Translate(pixels);
        written = writer.WriteRow(pixels.data());
        if (after_some)
            after_some(done);
    }
    if (!written || !writer.Finish())
        return {};
    const std::string bytes = file.str();
    return {bytes.begin(), bytes.end()};
}
