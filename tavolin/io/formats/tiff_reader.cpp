#include "riplib/picture_database.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/document_progress.h"
#include "tavolin/colour/cmyk_converter.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/file_messages.h"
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

class pixel_maker
{
public:
    pixel_maker(const tiff_directory& picture, const CMYKConverter& inks)
        : picture_(picture), colours_(tiff_colour_samples(picture)), inks_(inks)
    {
        if (picture.colours == tiff_colours::palette)
            ReadPalette();
    }

    // 0x00RRGGBB
    void Make(std::span<const uint8_t> samples, std::span<uint32_t> pixels) const
    {
        if (picture_.colours == tiff_colours::palette)
            FromEach(samples, pixels, [this](const uint8_t* sample) { return palette_[sample[0]]; });
        else if (colours_ == 3)
            FromEach(samples, pixels,
                     [](const uint8_t* sample) { return uint32_t(sample[0] << 16 | sample[1] << 8 | sample[2]); });
        else if (colours_ == 1)
            FromEach(samples, pixels, [](const uint8_t* sample) { return sample[0] * 0x010101u; });
        else {
            FromEach(samples, pixels, [](const uint8_t* sample) {
                return uint32_t(sample[0]) << 24 | uint32_t(sample[1] << 16 | sample[2] << 8 | sample[3]);
            });
            inks_.Convert(pixels);
        }
    }

private:
    template <class Make>
    void FromEach(std::span<const uint8_t> samples, std::span<uint32_t> pixels, const Make& make) const
    {
        const size_t step = picture_.samples;
        for (size_t i = 0; i < pixels.size(); i++)
            pixels[i] = make(&samples[i * step]);
    }

    void ReadPalette()
    {
        const size_t count = size_t(1) << picture_.bits;
        const std::vector<uint32_t>& map = picture_.colour_map;
        for (size_t i = 0; i < count; i++)
            palette_[i] =
                (map[i] >> 8 & 0xFF) << 16 | (map[count + i] >> 8 & 0xFF) << 8 | (map[2 * count + i] >> 8 & 0xFF);
    }

    const tiff_directory& picture_;
    const uint32_t colours_;
    std::array<uint32_t, 256> palette_ = {};
    const CMYKConverter& inks_;
};

enum class rows_result { read, damaged, stopped };

rows_result read_rows(tiff_file& file, const tiff_directory& picture, const CMYKConverter& inks, canvas& document,
                      mask_channel* alpha, uint32_t mask)
{
    document_progress progress(title_opening, picture.height);
    tiff_rows rows(file, picture);
    const pixel_maker maker(picture, inks);
    std::vector<uint8_t> samples(size_t(picture.width) * picture.samples);
    std::vector<uint8_t> alphas(picture.width, uint8_t(~(mask >> 24))); // of palettes
    std::vector<uint32_t> pixels(picture.width);
    const uint32_t alpha_sample = tiff_colour_samples(picture);
    for (int v = 0; v < document.height; v++) {
        if (!rows.Next(samples))
            return rows_result::damaged;
        maker.Make(samples, pixels);
        if (alpha) {
            if (picture.colours != tiff_colours::palette)
                for (size_t i = 0; i < alphas.size(); i++)
                    alphas[i] = samples[i * picture.samples + alpha_sample];
            alpha->database->pb_put_mask_packed(v, 0, document.width, alphas.data());
        } else
            std::ranges::for_each(pixels, [mask](uint32_t& pixel) { pixel |= mask; });
        document.pixels->pb_put(v, 0, document.width, pixels.data());
        if (!progress.AdvanceUnlessStopped())
            return rows_result::stopped;
    }
    return rows_result::read;
}

} // namespace

canvas* read_tiff_document(std::istream& stream, const TNxStringUTF8& path, const document_read_options& options)
{
    const auto refuse = [&](int16_t problem) -> canvas* {
        if (options.report)
            show_alert_message(problem);
        return nullptr;
    };
    tiff_file file(stream);
    tiff_problem problem;
    const std::optional<tiff_directory> picture = file.FindPicture(problem);
    if (!picture)
        return refuse(problem == tiff_problem::not_tiff ? message_no_tiff : message_no_picture);
    if (picture->colours == tiff_colours::cmyk && !feature_enabled("ft_TIFF_CMYK")) {
        tell_file_problem(L"TIFF CMYK Not Supported", path);
        return nullptr;
    }
    if (const int16_t obstacle = tiff_obstacle(*picture))
        return refuse(obstacle);
    const uint32_t colours = tiff_colour_samples(*picture);
    if (colours > 1 && picture->samples > colours + 1 && options.report)
        caution_alert_message(message_samples_left_out);

    canvas* document = new_document_for_picture(picture->height, picture->width, path, options.report);
    if (!document)
        return nullptr;
    const auto give_up = [&](int16_t problem) -> canvas* {
        release_cruiser(document);
        return problem ? refuse(problem) : nullptr;
    };
    const bool in_inks = picture->colours == tiff_colours::cmyk;
    CMYKConverter inks;
    if (in_inks && !prepare_for_inks(*document, inks, picture->profile, path, options))
        return give_up(0);
    mask_channel* alpha = tiff_has_alpha(*picture) ? new_mask_channel(document, document, {}) : nullptr;
    if (tiff_has_alpha(*picture) && !alpha)
        return give_up(0);
    const rows_result result = read_rows(file, *picture, inks, *document, alpha, options.alpha_zero ? 0 : 0xFF000000);
    if (result != rows_result::read)
        return give_up(result == rows_result::damaged ? message_damaged : 0);
    if (!in_inks && !take_embedded_profile(*document, picture->profile, path, options))
        return give_up(0);

    const float resolution = picture->resolution * (picture->in_centimetres ? centimetres_per_inch : 1);
    document->resolution = resolution > 0 ? resolution : default_resolution;
    document->resolution_display_unit = picture->in_centimetres ? 2 : 1;
    return document;
}
