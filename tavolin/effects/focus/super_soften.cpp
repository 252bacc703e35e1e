#include "tavolin/effects/focus/super_soften.h"

#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "nxcore/memory/thread_errors.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/number_items.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/surroundings.h"
#include "tavolin/scripts/settings_commands.h"

#include <algorithm>
#include <array>
#include <type_traits>
#include <vector>

namespace
{

constexpr SettingsCommand record = {"super_soften", 127};
constexpr int16_t progress_title = 169;
constexpr double most_radius = 10000;

// --- The work

// Two sweeps look rounder than one; small radii need one only.
struct Sweeps {
    int half, count; // of the box; how often

    Sweeps(const Rect& area, Fixed radius)
    {
        const int reach = std::min({std::max(radius, 0) >> 16, rect_height(area) / 3, rect_width(area) / 3});
        half = reach < 3 ? reach : 71 * reach / 100;
        count = reach < 3 ? 1 : 2;
    }
};

// Sums of the pixels in a box that moves along a line. Clear ones give no colour, but where all are clear.
template <bool has_transparency>
class BoxSums
{
public:
    explicit BoxSums(int width) : m_half(uint32_t(width / 2)), m_width(uint32_t(width)) {}

    void Add(uint32_t pixel) { Change<+1>(pixel); }
    void Remove(uint32_t pixel) { Change<-1>(pixel); }

    uint32_t Mean(uint32_t pixel) const
    {
        if constexpr (has_transparency) {
            if (m_opacity == 0)
                return pixel;
            const uint32_t top = 255 - (m_opacity + m_half) / m_width;
            return top << 24 | Colour(m_opacity);
        }
        return Colour(m_width);
    }

private:
    template <int sign>
    void Change(uint32_t pixel)
    {
        const uint32_t opacity = has_transparency ? 255 - (pixel >> 24) : 1;
        m_opacity += sign * opacity;
        m_red += sign * opacity * uint32_t(red_of(pixel));
        m_green += sign * opacity * uint32_t(green_of(pixel));
        m_blue += sign * opacity * uint32_t(blue_of(pixel));
    }

    // These numbers hold the sums and quotients exactly, and divide faster than whole ones.
    using Number = std::conditional_t<has_transparency, double, float>;
    uint32_t Colour(uint32_t weight) const
    {
        const auto mean = [weight](uint32_t sum) {
            return uint32_t(int32_t(Number(sum + weight / 2) / Number(weight)));
        };
        return mean(m_red) << 16 | mean(m_green) << 8 | mean(m_blue);
    }

    const uint32_t m_half, m_width;
    uint32_t m_opacity = 0, m_red = 0, m_green = 0, m_blue = 0;
};

// `line` has half a box more than `made` at either end.
template <bool has_transparency>
void box_average_pixels(std::span<const uint32_t> line, std::span<uint32_t> made, int half)
{
    BoxSums<has_transparency> sums(2 * half + 1);
    for (int i = 0; i < 2 * half; ++i)
        sums.Add(line[size_t(i)]);
    for (size_t i = 0; i < made.size(); ++i) {
        sums.Add(line[i + size_t(2 * half)]);
        made[i] = sums.Mean(line[i + size_t(half)]);
        sums.Remove(line[i]);
    }
}

class BoxSoftener
{
public:
    BoxSoftener(EffectCopy& image, int half, bool has_transparency)
        : m_image(image),
          m_half(half),
          m_average(has_transparency ? box_average_pixels<true> : box_average_pixels<false>)
    {
    }

    void SoftenRows()
    {
        const size_t width = size_t(m_image.Width());
        ThreadErrors errors;
#pragma omp parallel for schedule(dynamic, 16)
        for (int v = m_image.Bounds().top; v < m_image.Bounds().bottom; ++v)
            errors.Try([&] {
                thread_local std::vector<uint32_t> line;
                line.resize(width + size_t(2 * m_half));
                std::copy_n(m_image.Row(v), width, line.begin() + m_half);
                RepeatEnds(line);
                m_average(line, {m_image.Row(v), width}, m_half);
            });
        errors.Rethrow();
    }

    // Some columns at a time, which lie side by side in memory.
    void SoftenColumns()
    {
        constexpr int at_once = 16;
        const size_t height = size_t(rect_height(m_image.Bounds()));
        const int width = m_image.Width(), top = m_image.Bounds().top;
        ThreadErrors errors;
#pragma omp parallel for schedule(dynamic)
        for (int left = 0; left < width; left += at_once)
            errors.Try([&] {
                const int count = std::min(at_once, width - left);
                std::array<std::vector<uint32_t>, at_once> lines;
                for (int i = 0; i < count; ++i)
                    lines[size_t(i)].resize(height + size_t(2 * m_half));
                for (size_t v = 0; v < height; ++v)
                    for (int i = 0; i < count; ++i)
                        lines[size_t(i)][v + size_t(m_half)] = m_image.Row(top + int(v))[left + i];
                std::vector<uint32_t> made(height * at_once);
                for (int i = 0; i < count; ++i) {
                    RepeatEnds(lines[size_t(i)]);
                    m_average(lines[size_t(i)], {&made[size_t(i) * height], height}, m_half);
                }
                for (size_t v = 0; v < height; ++v)
                    for (int i = 0; i < count; ++i)
                        m_image.Row(top + int(v))[left + i] = made[size_t(i) * height + v];
            });
        errors.Rethrow();
    }

private:
    void RepeatEnds(std::vector<uint32_t>& line) const
    {
        std::fill_n(line.begin(), m_half, line[size_t(m_half)]);
        std::fill_n(line.end() - m_half, m_half, line[line.size() - size_t(m_half) - 1]);
    }

    EffectCopy& m_image;
    const int m_half;
    void (*const m_average)(std::span<const uint32_t> line, std::span<uint32_t> made, int half);
};

bool soften(EffectSurface& surface, const Sweeps& sweeps)
{
    EffectCopy image(surface, sweeps.half * sweeps.count);
    BoxSoftener softener(image, sweeps.half, surface.HasTransparency());
    for (int sweep = 0; sweep < sweeps.count; ++sweep) {
        if (!surface.Progress(float(sweep) / float(sweeps.count + 1)))
            return false;
        softener.SoftenRows();
        softener.SoftenColumns();
    }
    return change_rows(surface, [&](const EffectRow& row) {
        const uint32_t* const made = image.Row(row.v) + (row.h - image.Bounds().left);
        std::transform(row.pixels.begin(), row.pixels.end(), made, row.pixels.begin(),
                       [](uint32_t pixel, uint32_t mean) { return (pixel & 0xFF000000) | (mean & 0xFFFFFF); });
    });
}

// --- The command

void run_super_soften(SuperSoftening softening)
{
    softening.wraps = softening.wraps != 0;
    if (run_effect({record.opcode, progress_title}, super_soften_with(softening)))
        record_settings(record, {short_setting("wraps", softening.wraps), fixed_setting("radius", softening.radius)});
}

bool super_soften_script(const ScriptCall& call)
{
    SuperSoftening softening;
    const std::vector<ScriptSetting> settings = {
        short_setting("wraps", softening.wraps, {0, 255}),
        fixed_setting("radius", softening.radius, {0, most_radius}, "%8.3f").FirstInText()};
    return run_settings_command(call, record, super_soften_script, settings, [&] { run_super_soften(softening); });
}

const ScriptCommands commands = {super_soften_script};

class SuperSoftenDialog : public CDialogHandler
{
public:
    explicit SuperSoftenDialog(SuperSoftening& softening) : CDialogHandler({.dialog = 192}), m_softening(softening)
    {
        if (!IsOpen())
            return;
        set_item_text_fixed(ItemHandle(kRadius), softening.radius / 65536.0, 2);
        SetControlValue(kWraps, softening.wraps);
        SelectDialogItemText(Dialog(), kRadius, 0, 32000);
    }
    using CDialogHandler::IsOpen;

private:
    enum Item : int16_t { kRadius = 3, kWraps = 4 };

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item == kWraps)
            SetControlValue(kWraps, !GetControlValue(kWraps));
        return Request::GoOn;
    }

    bool Accept() override
    {
        double radius = 0;
        if (!get_item_real_checked(ItemHandle(kRadius), radius, 0, most_radius, true))
            return false;
        m_softening = {to_fixed(radius), GetControlValue(kWraps)};
        return true;
    }

    SuperSoftening& m_softening;
};

} // namespace

EffectWork super_soften_with(const SuperSoftening& softening)
{
    return [&softening](EffectSurface& surface) {
        const Sweeps sweeps(surface.Area(), softening.radius);
        return with_surroundings([&sweeps](EffectSurface& seen) { return soften(seen, sweeps); },
                                 softening.wraps ? Edges::Repeated : Edges::OfDocument)(surface);
    };
}

void super_soften_command()
{
    static SuperSoftening last;
    SuperSoftening softening = last;
    SuperSoftenDialog dialog(softening);
    if (!dialog.IsOpen() || !dialog.RunModal())
        return;
    last = softening;
    run_super_soften(softening);
}
