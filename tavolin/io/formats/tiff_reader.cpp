#include "platform/drawing/upright_rows.h"
#include "riplib/picture_database.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/files/file_messages.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/document_progress.h"
#include "tavolin/colour/cmyk_converter.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/save_format.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/formats/embedded_profile.h"
#include "tavolin/io/formats/reading.h"
#include "tavolin/io/formats/tiff_kinds.h"
#include "tavolin/io/formats/tiff_rows.h"

#include <algorithm>
#include <array>

namespace
{

constexpr int16_t message_no_picture = 36;
constexpr int16_t message_no_tiff = 40;
constexpr int16_t message_damaged = 42;
constexpr int16_t message_samples_left_out = 584;
constexpr int16_t title_opening = 27;
constexpr float default_resolution = 72;
constexpr float centimetres_per_inch = 2.54f;

class PixelMaker
{
public:
    PixelMaker(const TiffDirectory& picture, const CMYKConverter& inks)
        : m_picture(picture), m_colours(tiff_colour_samples(picture)), m_inks(inks)
    {
        if (picture.colours == TiffColours::palette)
            ReadPalette();
    }

    // 0x00RRGGBB
    void Make(std::span<const uint8_t> samples, std::span<uint32_t> pixels) const
    {
        if (m_picture.colours == TiffColours::palette)
            FromEach(samples, pixels, [this](const uint8_t* sample) { return m_palette[sample[0]]; });
        else if (m_colours == 3)
            FromEach(samples, pixels,
                     [](const uint8_t* sample) { return uint32_t(sample[0] << 16 | sample[1] << 8 | sample[2]); });
        else if (m_colours == 1)
            FromEach(samples, pixels, [](const uint8_t* sample) { return sample[0] * 0x010101u; });
        else {
            FromEach(samples, pixels, [](const uint8_t* sample) {
                return uint32_t(sample[0]) << 24 | uint32_t(sample[1] << 16 | sample[2] << 8 | sample[3]);
            });
            m_inks.Convert(pixels);
        }
    }

private:
    template <class Make>
    void FromEach(std::span<const uint8_t> samples, std::span<uint32_t> pixels, const Make& make) const
    {
        const size_t step = m_picture.samples;
        for (size_t i = 0; i < pixels.size(); i++)
            pixels[i] = make(&samples[i * step]);
    }

    void ReadPalette()
    {
        const size_t count = size_t(1) << m_picture.bits;
        const std::vector<uint32_t>& map = m_picture.colour_map;
        for (size_t i = 0; i < count; i++)
            m_palette[i] =
                (map[i] >> 8 & 0xFF) << 16 | (map[count + i] >> 8 & 0xFF) << 8 | (map[2 * count + i] >> 8 & 0xFF);
    }

    const TiffDirectory& m_picture;
    const uint32_t m_colours;
    std::array<uint32_t, 256> m_palette = {};
    const CMYKConverter& m_inks;
};

enum class RowsResult { read, damaged, stopped };

// Colours that were weakened by their opacity, as they were before.
uint32_t with_full_colour(uint32_t pixel, uint32_t opacity)
{
    constexpr uint32_t white = 0xFFFFFF;
    if (opacity == 0)
        return white;
    const auto full = [&](int shift) {
        return std::min(((pixel >> shift & 0xFF) * 255 + opacity / 2) / opacity, 255u) << shift;
    };
    return full(16) | full(8) | full(0);
}

// Where the picture stands, and its alpha channel, which comes in the top bytes.
void put_run(canvas& document, mask_channel* alpha, int v, int h, std::span<const uint32_t> pixels)
{
    if (!alpha) {
        document.pixels->pb_put(v, h, int(pixels.size()), pixels.data());
        return;
    }
    std::vector<uint8_t> alphas(pixels.size());
    std::vector<uint32_t> colours(pixels.size());
    std::ranges::transform(pixels, alphas.begin(), [](uint32_t pixel) { return uint8_t(pixel >> 24); });
    std::ranges::transform(pixels, colours.begin(), [](uint32_t pixel) { return pixel & 0xFFFFFF; });
    alpha->database->pb_put_mask_packed(v, h, int(pixels.size()), alphas.data());
    document.pixels->pb_put(v, h, int(pixels.size()), colours.data());
}

RowsResult read_rows(TiffFile& file, const TiffDirectory& picture, const CMYKConverter& inks, UprightRows& upright,
                     bool has_alpha, uint32_t mask)
{
    DocumentProgress progress(title_opening, picture.height);
    TiffRows rows(file, picture);
    const PixelMaker maker(picture, inks);
    std::vector<uint8_t> samples(size_t(picture.width) * picture.samples);
    std::vector<uint32_t> pixels(picture.width);
    const uint32_t alpha_sample = tiff_colour_samples(picture);
    const bool is_multiplied = has_alpha && picture.multiplied_by_alpha && picture.colours == TiffColours::rgb;
    for (uint32_t v = 0; v < picture.height; v++) {
        if (!rows.Next(samples))
            return RowsResult::damaged;
        maker.Make(samples, pixels);
        for (size_t i = 0; i < pixels.size(); i++) {
            const uint32_t alpha = has_alpha ? samples[i * picture.samples + alpha_sample] : mask >> 24;
            pixels[i] = alpha << 24 | (is_multiplied ? with_full_colour(pixels[i], alpha) : pixels[i]);
        }
        upright.Add(pixels);
        if (!progress.AdvanceUnlessStopped())
            return RowsResult::stopped;
    }
    return RowsResult::read;
}

bool has_further_picture(TiffFile& file)
{
    TiffProblem problem;
    const std::optional<TiffDirectory> next = file.FindPicture(problem, false);
    return next && next->width > 0 && next->height > 0;
}

} // namespace

canvas* read_tiff_document(std::istream& stream, const TNxStringUTF8& path, const DocumentReadOptions& options)
{
    const auto refuse = [&](int16_t problem) -> canvas* {
        if (options.report)
            show_alert_message(problem);
        return nullptr;
    };
    TiffFile file(stream);
    TiffProblem problem;
    const std::optional<TiffDirectory> picture = file.FindPicture(problem);
    if (!picture)
        return refuse(problem == TiffProblem::not_tiff ? message_no_tiff : message_no_picture);
    if (picture->colours == TiffColours::cmyk && !feature_enabled("ft_TIFF_CMYK")) {
        tell_file_problem(L"TIFF CMYK Not Supported", path);
        return nullptr;
    }
    if (const int16_t obstacle = tiff_obstacle(*picture))
        return refuse(obstacle);
    const uint32_t colours = tiff_colour_samples(*picture);
    if (colours > 1 && picture->samples > colours + 1 && options.report)
        caution_alert_message(message_samples_left_out);

    canvas* document = nullptr;
    mask_channel* alpha = nullptr;
    UprightRows rows(int(picture->width), int(picture->height), picture->orientation,
                     [&](int v, int h, std::span<const uint32_t> pixels) { put_run(*document, alpha, v, h, pixels); });
    document = new_document_for_picture(rows.height(), rows.width(), path, options.report);
    if (!document)
        return nullptr;
    const auto give_up = [&](int16_t problem) -> canvas* {
        release_cruiser(document);
        return problem ? refuse(problem) : nullptr;
    };
    const bool in_inks = picture->colours == TiffColours::cmyk;
    CMYKConverter inks;
    if (in_inks && !prepare_for_inks(*document, inks, picture->profile, path, options))
        return give_up(0);
    alpha = tiff_has_alpha(*picture) ? new_mask_channel(document, document, {}) : nullptr;
    if (tiff_has_alpha(*picture) && !alpha)
        return give_up(0);
    const RowsResult result = read_rows(file, *picture, inks, rows, alpha, options.alpha_zero ? 0 : 0xFF000000);
    if (result != RowsResult::read)
        return give_up(result == RowsResult::damaged ? message_damaged : 0);
    if (!in_inks && !take_embedded_profile(*document, picture->profile, path, options))
        return give_up(0);

    save_format_of(*document).file_holds_more |=
        picture->samples > colours + tiff_has_alpha(*picture) || picture->has_layers || has_further_picture(file);
    const float resolution = picture->resolution * (picture->in_centimetres ? centimetres_per_inch : 1);
    document->resolution = resolution > 0 ? resolution : default_resolution;
    document->resolution_display_unit = picture->in_centimetres ? 2 : 1;
    return document;
}
