#include "tavolin/effects/surface/quick_warp.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/pixel_sampler.h"
#include "tavolin/effects/small_picture.h"
#include "tavolin/effects/without_selection.h"
#include "tavolin/scripts/settings_commands.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr SettingsCommand record = {"quick_warp", 221};
constexpr int16_t progress_title = 546;
constexpr Fixed one = 0x10000;

std::vector<ScriptSetting> settings_of(QuickWarp& warp)
{
    return {short_setting("type", warp.kind, {0, 4}), fixed_setting("power", warp.power, {0, 20}, "%10.5f"),
            fixed_setting("angle_factor", warp.amount, {-20, 20}, "%10.5f")};
}

// --- The ways, on places from -1 to 1

PlanePoint through_lens(PlanePoint place, double power, double amount)
{
    double distance = power == 2 ? place.Length()
                                 : std::pow(std::pow(std::abs(place.x), power) + std::pow(std::abs(place.y), power),
                                            power == 0 ? 0 : 1 / power);
    if (distance != 0) {
        place.x /= distance;
        place.y /= distance;
    }
    const double bent = std::sin(amount * std::asin(std::min(distance, 1.0)));
    return place * bent;
}

// Within a circle, and more towards its middle.
PlanePoint within_circle(PlanePoint place, QuickWarpKind kind, double amount)
{
    const double squared = dot(place, place);
    if (squared >= 1)
        return place;
    const double weight = amount * (1 - 3 * squared + 2 * squared * std::sqrt(squared));
    if (kind == QuickWarpKind::Twist)
        return place.Turned(-weight);
    const double scale = kind == QuickWarpKind::Bulge ? 1 - weight : 1 + weight;
    return place * scale;
}

PlanePoint rippled(PlanePoint place, double power, double amount)
{
    const double height = (power + 0.1) * std::cos(place.Length() * (50 * amount + 3.1416));
    return {place.x - height / 2, place.y + height};
}

// --- Running it

// The warp takes the whole picture, whatever is selected.
std::optional<EffectTarget> whole_target()
{
    const WithoutSelection whole(current_document());
    const auto found = EffectTarget::Find();
    if (!found || !found->HasColours()) // a mask or channel, all of it
        return found;
    picture& pixels = found->Pixels();
    const bool on_layer = &pixels != &found->Document();
    const Rect area = on_layer ? moved_rect(pixels.bounds, -pixels.origin_h, -pixels.origin_v) : pixels.Whole();
    return EffectTarget(found->Document(), pixels, area);
}

void run_quick_warp(QuickWarp warp)
{
    const auto target = whole_target();
    if (target && run_effect({record.opcode, progress_title}, warp_quickly(warp), *target))
        record_settings(record, settings_of(warp));
}

QuickWarp& last_warp()
{
    static QuickWarp last;
    return last;
}

bool quick_warp_script_proc(const ScriptCall& call)
{
    QuickWarp warp;
    return run_settings_command(call, record, quick_warp_script_proc, settings_of(warp), [&] {
        last_warp() = warp;
        run_quick_warp(warp);
    });
}

const ScriptCommands commands = {quick_warp_script_proc};

// --- The dialog

class QuickWarpDialog
{
public:
    explicit QuickWarpDialog(QuickWarp& warp) : m_warp(warp), m_dialog(dialog_id, nullptr, whole_target())
    {
        if (!m_dialog.IsReady())
            return;
        m_warp.kind = std::clamp<int16_t>(m_warp.kind, 0, int16_t(std::size(ranges)) - 1);
        m_shown_kind = m_warp.kind;
        m_picture = std::make_unique<SmallPicture>(*m_dialog.Target(), m_dialog.PlaceOf(kPreview),
                                                   SmallPicture::Shape::Stretched);
        m_dialog.AddOwnItem(kPreview, {.draw = [this](Graphics& graphics, const Rect&) {
                                m_picture->Draw(graphics, [this](PlanePoint place) { return ShownSource(place); });
                            }});
        m_dialog.AddRadios(kFirstKind, int(std::size(ranges)), m_warp.kind);
        AddSliders();
        m_dialog.changed = [this] {
            if (m_shown_kind != m_warp.kind)
                ShowKind();
            m_dialog.DrawOwnItem(kPreview);
        };
    }

    bool Run() { return m_dialog.Run(); }

private:
    static constexpr int16_t dialog_id = 207, power_title = 120, amount_title = 121;
    enum Item : int16_t { kPreview = 3, kPower = 4, kAmount = 5, kFirstKind = 6 };

    struct KindRanges {
        bool has_power;
        DialogSlider::Range power, amount;
        Fixed start;
    };
    static constexpr Fixed step = one / 100;
    static constexpr KindRanges ranges[] = {{true, {one / 256, 16 * one, step}, {0, 3 * one, step}, 2 * one},
                                            {false, {}, {0, one, step}, 0},
                                            {false, {}, {0, one, step}, 0},
                                            {false, {}, {-10 * one, 10 * one, step}, 0},
                                            {true, {0, one, step}, {0, one, step}, 0}};

    // Beyond the picture its edge goes on.
    PlanePoint ShownSource(PlanePoint place) const
    {
        constexpr double last = 0.9999;
        const PlanePoint source = quick_warp_map(m_warp, place);
        return {std::clamp(source.x, 0.0, last), std::clamp(source.y, 0.0, last)};
    }

    void AddSliders()
    {
        const KindRanges& range = ranges[m_warp.kind];
        m_dialog.RemoveControl(kPower);
        m_dialog.RemoveControl(kAmount);
        m_dialog.ShowItem(kPower, range.has_power);
        DialogSlider* const power =
            range.has_power ? &m_dialog.AddSlider(kPower, range.power, m_warp.power, slider_text_1dp, power_title)
                            : nullptr;
        m_dialog.AddSlider(kAmount, range.amount, m_warp.amount, slider_text_1dp, amount_title);
        if (power) // beginning where the other one does
            power->Draw();
    }

    void ShowKind()
    {
        m_shown_kind = m_warp.kind;
        m_warp.power = m_warp.amount = ranges[m_warp.kind].start;
        AddSliders();
    }

    QuickWarp& m_warp;
    EffectDialog m_dialog;
    std::unique_ptr<SmallPicture> m_picture;
    int16_t m_shown_kind = 0;
};

} // namespace

PlanePoint quick_warp_map(const QuickWarp& warp, PlanePoint place)
{
    const PlanePoint from_middle = {2 * place.x - 1, 2 * place.y - 1};
    const double power = warp.power / 65536.0, amount = warp.amount / 65536.0;
    const auto kind = QuickWarpKind(warp.kind);
    const PlanePoint source = kind == QuickWarpKind::Lens     ? through_lens(from_middle, power, amount)
                              : kind == QuickWarpKind::Ripple ? rippled(from_middle, power, amount)
                                                              : within_circle(from_middle, kind, amount);
    return {(source.x + 1) / 2, (source.y + 1) / 2};
}

EffectWork warp_quickly(const QuickWarp& warp)
{
    return with_relief([&warp](EffectSurface& surface) {
        const Rect& area = surface.Area();
        const int width = rect_width(area), height = rect_height(area);
        const EffectCopy copy(surface, 0);
        const PixelSampler sampler(copy);
        return make_rows(surface, [&](const EffectRow& row) {
            for (int i = 0; i < width; ++i) {
                const PlanePoint from = quick_warp_map(warp, {(i + 0.5) / width, (row.v - area.top + 0.5) / height});
                row.pixels[size_t(i)] = sampler.Between(area.left + from.x * width, area.top + from.y * height);
            }
        });
    });
}

void quick_warp_command()
{
    QuickWarp warp = last_warp();
    if (!QuickWarpDialog(warp).Run())
        return;
    last_warp() = warp;
    run_quick_warp(warp);
}
