#include "tavolin/effects/surface/image_warp.h"

#include "platform/drawing/graphics.h"
#include "platform/drawing/theme.h"
#include "tavolin/base/dialogs/mouse_waits.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/small_picture.h"
#include "tavolin/effects/surface/warp_fields.h"
#include "tavolin/scripts/script_text.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace
{

constexpr EffectName name = {113, 274};
constexpr const char *keyword = "image_warp", *field_keyword = "vector_field", *end_keyword = "end_image_warp";

// --- Records: each field has its shape and five numbers of 2.30.

constexpr int32_t field_size = 22;
constexpr size_t most_fields = 32767;

using FieldNumbers = std::array<int32_t, 5>;

int32_t stored(double value)
{
    constexpr double one = 1 << 30, most = 0x7FFFFFFF;
    return int32_t(std::clamp(value * one, -most - 1, most));
}

double restored(int32_t value)
{
    return double(value) / (1 << 30);
}

FieldNumbers numbers_of(const WarpField& field)
{
    return {stored(field.centre.x), stored(field.centre.y), stored(field.shift.x), stored(field.shift.y),
            stored(field.radius)};
}

WarpField field_of(int16_t shape, const FieldNumbers& numbers)
{
    return {WarpShape(shape),
            {restored(numbers[0]), restored(numbers[1])},
            {restored(numbers[2]), restored(numbers[3])},
            restored(numbers[4])};
}

void record_image_warp(const std::vector<WarpField>& fields)
{
    record_with([&fields](ScriptSession& session) {
        const size_t count = std::min(fields.size(), most_fields);
        session_put_header(session, {name.opcode, 0, 10 + field_size * int32_t(count)});
        session_put_short(session, int16_t(count));
        for (size_t i = 0; i < count; ++i) {
            session_put_short(session, int16_t(fields[i].shape));
            for (const int32_t number : numbers_of(fields[i]))
                session_put_long(session, number);
        }
    });
}

bool read_fields(const ScriptCall& call, std::vector<WarpField>& fields)
{
    int16_t count = 0;
    if (!session_get_short(*call.session, count) || count < 0 || call.header.PayloadSize() < 2 + count * field_size)
        return false;
    for (int i = 0; i < count; ++i) {
        int16_t shape = 0;
        FieldNumbers numbers = {};
        if (!session_get_short(*call.session, shape) ||
            !std::ranges::all_of(numbers, [&](int32_t& number) { return session_get_long(*call.session, number); }))
            return false;
        fields.push_back(field_of(shape, numbers));
    }
    return true;
}

bool parse_field(ScriptTextCursor& text, WarpField& field)
{
    constexpr double most = 2; // that records hold
    int16_t shape = 0;
    const bool done =
        text.NextLineExpecting(field_keyword) && text.ReadShort("type", shape, 0, 255) &&
        text.ReadDouble("x", field.centre.x, -most, most) && text.ReadDouble("y", field.centre.y, -most, most) &&
        text.ReadDouble("dx", field.shift.x, -most, most) && text.ReadDouble("dy", field.shift.y, -most, most) &&
        text.ReadDouble("radius", field.radius, 0, most) && text.ExpectEnd();
    field.shape = WarpShape(shape);
    return done;
}

bool parse(const ScriptCall& call)
{
    int16_t count = 0;
    if (!call.text->ReadShort("fields", count, 0, most_fields) || !call.text->ExpectEnd())
        return false;
    std::vector<WarpField> fields;
    for (int i = 0; i < count; ++i)
        if (!parse_field(*call.text, fields.emplace_back()))
            return false;
    if (!call.text->NextLineExpecting(end_keyword))
        return false;
    const RecordInto into(*call.session);
    record_image_warp(fields);
    return true;
}

void print(const std::vector<WarpField>& fields)
{
    script_print_line("image_warp fields " + std::to_string(fields.size()));
    for (const WarpField& field : fields) {
        char line[160];
        std::snprintf(line, sizeof line, "  %s type %d x %7.5f y %7.5f dx %7.5f dy %7.5f radius %7.5f", field_keyword,
                      int(field.shape), field.centre.x, field.centre.y, field.shift.x, field.shift.y, field.radius);
        script_print_line(line);
    }
    script_print_line(end_keyword);
}

void run_image_warp(const std::vector<WarpField>& fields)
{
    if (run_effect(name, warp_with(fields)))
        record_image_warp(fields);
}

bool image_warp_script(const ScriptCall& call)
{
    std::vector<WarpField> fields;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(keyword, image_warp_script);
        register_script_opcode(name.opcode, image_warp_script, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        return parse(call);
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    default:
        break;
    }
    if (!read_fields(call, fields))
        return false;
    if (call.mode == ScriptMode::PrintText)
        print(fields);
    else
        run_image_warp(fields);
    return true;
}

const ScriptCommands commands = {image_warp_script};

// --- The dialog

constexpr Fixed one = 0x10000;

class ImageWarpDialog
{
public:
    ImageWarpDialog()
    {
        if (!m_dialog.IsReady())
            return;
        const Rect& area = m_dialog.Target()->Area();
        m_plane = WarpPlane(rect_width(area), rect_height(area));
        m_picture = std::make_unique<SmallPicture>(*m_dialog.Target(), m_dialog.PlaceOf(kPreview));
        m_dialog.AddOwnItem(kPreview, {.draw = [this](Graphics& graphics, const Rect&) { Draw(graphics); },
                                       .press = [this](Point press) { return Drag(press); }});
        m_dialog.AddSlider(kStrength, {0, one, one / 256}, m_strength, slider_text_2dp, strength_title);
        m_dialog.AddRadios(kFirstShape, 3, m_shape);
    }

    // Nothing: cancelled.
    std::optional<std::vector<WarpField>> Run()
    {
        if (!m_dialog.Run())
            return {};
        last_strength = m_strength;
        last_shape = m_shape;
        return m_fields;
    }

private:
    static constexpr int16_t dialog_id = 148, strength_title = 2;
    enum Item : int16_t { kPreview = 3, kStrength = 4, kFirstShape = 5 };

    void Draw(Graphics& graphics) const
    {
        m_picture->Draw(graphics, [this](PlanePoint place) {
            PlanePoint from = m_plane.FromShare(place);
            return warp_point(m_fields, from) ? m_plane.ToShare(from) : place;
        });
        if (m_circle_radius <= 0)
            return;
        const Rect& place = m_picture->Place();
        graphics.Save();
        graphics.Clip({place.left, place.top, place.right, place.bottom});
        const auto radius = float(m_circle_radius);
        const Path circle = Path().Ellipse(
            {float(m_circle_centre.h) - radius, float(m_circle_centre.v) - radius, 2 * radius, 2 * radius});
        graphics.StrokePath(circle, {0xFFFFFFFF, float(theme::scaled(3)), false, {}});
        graphics.StrokePath(circle, {0xFF000000, float(theme::scaled(1)), false, {}});
        graphics.Restore();
    }

    PlanePoint PlaceOf(Point point) const
    {
        const Rect& place = m_picture->Place();
        return m_plane.FromShare(
            {(point.h - place.left + 0.5) / rect_width(place), (point.v - place.top + 0.5) / rect_height(place)});
    }

    // What lies under the press comes to where the mouse is released.
    bool Drag(Point press)
    {
        if (m_strength <= 0 || !MacPtInRect(press, &m_picture->Place()))
            return false;
        const double strength = m_strength / 65536.0;
        Point place = press;
        while (wait_click_or_drag(place) != MouseWait::Released) {
            m_circle_centre = place;
            m_circle_radius = std::hypot(place.h - press.h, place.v - press.v) / strength;
            m_dialog.DrawOwnItem(kPreview);
        }
        m_circle_radius = 0;
        if (const double distance = std::hypot(place.h - press.h, place.v - press.v); distance > 0) {
            const PlanePoint from = PlaceOf(press), to = PlaceOf(place);
            m_fields.push_back({WarpShape(m_shape), to, (from - to) * strength,
                                distance / strength * m_plane.width / rect_width(m_picture->Place())});
        }
        m_dialog.DrawOwnItem(kPreview);
        return true;
    }

    static inline Fixed last_strength = one / 2;
    static inline int16_t last_shape = int16_t(WarpShape::Smooth);

    EffectDialog m_dialog{dialog_id, nullptr};
    Fixed m_strength = last_strength;
    int16_t m_shape = last_shape;
    WarpPlane m_plane{1, 1};
    std::unique_ptr<SmallPicture> m_picture;
    std::vector<WarpField> m_fields;
    Point m_circle_centre = {}; // while the mouse is dragged
    double m_circle_radius = 0;
};

} // namespace

void image_warp_command()
{
    if (const auto fields = ImageWarpDialog().Run())
        run_image_warp(*fields);
}
