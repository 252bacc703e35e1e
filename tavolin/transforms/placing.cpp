#include "tavolin/transforms/placing.h"

#include "bristlon/shared/fixed_math.h"
#include "platform/toolbox/fixed.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/text.h"
#include "platform/toolbox/windows.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/dialog_placing.h"
#include "tavolin/base/dialogs/edit_control_helper.h"
#include "tavolin/base/dialogs/number_items.h"
#include "tavolin/base/files/file_messages.h"
#include "tavolin/base/files/file_types.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/colour/document_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/inverting_pen.h"
#include "tavolin/document/layer_transform.h"
#include "tavolin/document/rects.h"
#include "tavolin/transforms/reference_layers.h"
#include "tavolin/upcalls/dialog_overlay.h"
#include "tavolin/upcalls/document_windows.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <optional>

namespace
{

constexpr int16_t whole_text = 32767;
constexpr double least_scale = 0.1, most_scale = 1000; // percent

// Both fields, one of which follows the other while proportions are kept.
class ScaleFields
{
public:
    ScaleFields(int16_t across, int16_t down) : m_across(across), m_down(down) {}

    int16_t OtherOf(int16_t item) const { return item == m_across ? m_down : m_across; }
    bool Has(int16_t item) const { return item == m_across || item == m_down; }
    int16_t Across() const { return m_across; }
    int16_t Down() const { return m_down; }

private:
    const int16_t m_across, m_down;
};

// What both dialogs do: fields that the arrow keys step through, in frames with titles.
class ScaleDialog : public CDialogHandler
{
protected:
    ScaleDialog(const Setup& setup, int16_t across, int16_t down) : CDialogHandler(setup), m_fields(across, down) {}

    virtual void FollowField(int16_t item) = 0;

    bool FilterKey(uint8_t, const EventRecord& event) override
    {
        const auto item = int16_t(reinterpret_cast<const DialogRecord*>(Dialog())->editField + 1);
        const bool stepped = m_steps.HandleArrowKey(item, event);
        if (stepped)
            FollowField(item);
        return stepped;
    }

    // The title is the item behind its frame.
    void DrawItem(int16_t item) override
    {
        Rect place = {};
        GetDialogItem(Dialog(), item, nullptr, nullptr, &place);
        draw_group_box(Dialog(), place, int16_t(item + 1));
    }

    const ScaleFields m_fields;
    EditControlHelper m_steps{Dialog()};
};

// --- Placing a picture

class PlaceDialog : public ScaleDialog
{
public:
    PlaceDialog(canvas& document, const canvas& placed)
        : ScaleDialog({.dialog = dialog_id, .secondary = document.window, .place = last_place ? &*last_place : nullptr},
                      kAcross, kDown),
          m_document(document),
          m_placed(placed),
          m_across(FittingScale()),
          m_down(m_across)
    {
        if (!IsOpen())
            return;
        InstallUserItem(kFrame);
        HideItem(kFrameTitle);
        SetControlValue(kProportions, 1);
        for (const int16_t item : {m_fields.Across(), m_fields.Down()}) {
            m_steps.AddRealField(item, {least_scale, most_scale, 0.1}, {nullptr, nullptr, 0});
            set_item_text_real(ItemHandle(item), m_across * 100);
        }
        SelectDialogItemText(Dialog(), kAcross, 0, whole_text);
    }
    ~PlaceDialog() override { HideOutline(); }

    Placement Result() const
    {
        const TNxPoint corner =
            !m_place && IsAsLargeAsPage() ? TNxPoint{} : OutlineAt(m_place.value_or(MiddleOfView())).front();
        return {transform_at({0, 0}, corner, to_fixed(m_across), to_fixed(m_down)), m_retain_mask, m_pyramid};
    }

private:
    static constexpr int16_t dialog_id = 65;
    static inline std::optional<Point> last_place; // where the painter left it
    enum Item : int16_t {
        kAcrossLabel = 3,
        kAcross = 4,
        kDownLabel = 6,
        kDown = 7,
        kDownUnit = 8,
        kProportions = 9,
        kRetainMask = 10,
        kPyramid = 11,
        kFrame = 13,
        kFrameTitle = 14,
    };
    static constexpr int16_t kAcrossUnit = 5;

    // Nine tenths of what the window shows, but no larger than it is.
    double FittingScale() const
    {
        const Rect view = m_document.WindowToPictureRect(m_document.view_state.content_rect);
        return std::min({rect_width(view) * 0.9 / m_placed.width, rect_height(view) * 0.9 / m_placed.height, 1.0});
    }

    // It lies exactly on the page then, whatever part of that the window shows.
    bool IsAsLargeAsPage() const
    {
        return std::lround(m_placed.width * m_across) == m_document.width &&
               std::lround(m_placed.height * m_down) == m_document.height;
    }

    Point MiddleOfView() const
    {
        const Rect& content = m_document.view_state.content_rect;
        return {int16_t((content.top + content.bottom) / 2), int16_t((content.left + content.right) / 2)};
    }

    // In the document, closed. It begins on a whole pixel: what keeps its size stays sharp.
    std::array<TNxPoint, 5> OutlineAt(Point centre) const
    {
        const quad_point middle = in_pixels(m_document.WindowToPictureFixed(centre));
        const double width = m_placed.width * m_across, height = m_placed.height * m_down;
        const double left = std::round(middle.x - width / 2), top = std::round(middle.y - height / 2);
        const auto corner = [&](int h, int v) { return fixed_point({left + h * width, top + v * height}); };
        return {corner(0, 0), corner(1, 0), corner(1, 1), corner(0, 1), corner(0, 0)};
    }

    void InvertOutline() const { InvertingPen(m_document).Lines(OutlineAt(*m_place)); }

    void HideOutline()
    {
        if (m_outline_shown)
            InvertOutline();
        m_outline_shown = false;
    }

    void ShowOutlineAt(Point place)
    {
        if (m_outline_shown && *m_place == place)
            return;
        HideOutline();
        m_place = place;
        InvertOutline();
        m_outline_shown = true;
    }

    void SecondaryMouseOver(const EventRecord&, Point place) override
    {
        m_is_over = true;
        if (!m_resting)
            m_resting = place;
        if (m_outline_shown || *m_resting != place)
            ShowOutlineAt(place);
    }

    Request SecondaryMouseDown(const EventRecord&, Point place) override
    {
        HideOutline();
        m_place = place;
        return Request::Accept;
    }

    void Idle(const EventRecord&) override
    {
        if (!m_is_over && m_outline_shown) {
            HideOutline();
            m_place.reset();
        }
        m_is_over = false;
    }

    void FollowField(int16_t item) override
    {
        double percent = 0;
        if (!get_item_real_checked(ItemHandle(item), percent, least_scale, most_scale, false))
            return;
        HideOutline();
        const bool proportions = GetControlValue(kProportions);
        if (item == kAcross || proportions)
            m_across = percent / 100;
        if (item == kDown || proportions)
            m_down = percent / 100;
        if (proportions)
            set_item_text_real(ItemHandle(m_fields.OtherOf(item)), percent);
    }

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (m_fields.Has(item))
            FollowField(item);
        else if (item == kAcrossLabel || item == kAcrossUnit)
            SelectDialogItemText(Dialog(), kAcross, 0, whole_text);
        else if (item == kDownLabel || item == kDownUnit)
            SelectDialogItemText(Dialog(), kDown, 0, whole_text);
        else if (item == kProportions || item == kRetainMask || item == kPyramid)
            SetControlValue(item, !GetControlValue(item));
        return Request::GoOn;
    }

    bool Accept() override
    {
        m_retain_mask = GetControlValue(kRetainMask);
        m_pyramid = GetControlValue(kPyramid);
        last_place = window_global_origin(Dialog());
        return true;
    }

    canvas& m_document;
    const canvas& m_placed;
    double m_across, m_down;
    bool m_retain_mask = false, m_pyramid = false;
    std::optional<Point> m_place;   // of the outline's middle, in the document's window
    std::optional<Point> m_resting; // where the choice of the file left the pointer: no place that the painter chose
    bool m_outline_shown = false, m_is_over = false;
    const DialogOverlay m_overlay{[this](const canvas& drawn) { // what is drawn anew lacks the outline
        if (m_outline_shown && &drawn == &m_document)
            InvertOutline();
    }};
};

// --- Numbers of a layer that shows another picture

class SetTransformDialog : public ScaleDialog
{
public:
    explicit SetTransformDialog(const layer& object)
        : ScaleDialog({.dialog = dialog_id}, kAcross, kDown),
          m_source(source_of_reference(object)->bounds),
          m_settings(settings_of_reference(object)),
          m_parameters(transform_to_parameters(object.transform))
    {
        if (!IsOpen())
            return;
        for (const int16_t frame : {kScaleFrame, kAngleFrame, kPixelFrame}) {
            InstallUserItem(frame);
            HideItem(int16_t(frame + 1));
        }
        AddField(kAcross, 1, 1000, m_parameters.h_scale * 100.0 / 65536);
        AddField(kDown, 1, 1000, m_parameters.v_scale * 100.0 / 65536);
        AddField(kAngle, -360, 360, m_parameters.angle / 65536.0 * degrees_in_radian);
        AddField(kSlant, -360, 360, m_parameters.slant / 65536.0 * degrees_in_radian);
        SetControlValue(kProportions, ScalesLookAlike());
        SetControlValue(kRetainMask, m_settings.retain_mask);
        SetControlValue(kNearest, m_settings.interpolation == 0);
        SetControlValue(kSmooth, m_settings.interpolation != 0);
        SelectDialogItemText(Dialog(), kAcross, 0, whole_text);
    }

    const ReferenceSettings& Result() const { return m_settings; }

private:
    static constexpr int16_t dialog_id = 66;
    static constexpr double degrees_in_radian = 57.29577951308232;
    enum Item : int16_t {
        kAcross = 3,
        kDown = 4,
        kProportions = 5,
        kAngle = 6,
        kSlant = 7,
        kRetainMask = 8,
        kNearest = 9,
        kSmooth = 10,
        kFirstLabel = 11, // two for each field, the second half behind the first
        kScaleFrame = 20,
        kAngleFrame = 22,
        kPixelFrame = 24,
    };

    // Turning changes them by less than the fields show.
    bool ScalesLookAlike() const
    {
        uint8_t across[256], down[256];
        GetItemText(kAcross, across);
        GetItemText(kDown, down);
        return equal_pstrings(across, down);
    }

    void AddField(int16_t item, double least, double most, double value)
    {
        m_steps.AddRealField(item, {least, most, 0.1}, {nullptr, nullptr, 0});
        m_numbers[item].Show(ItemHandle(item), value);
    }

    // The text that a click on a label or a unit selects.
    static int16_t FieldOfLabel(int16_t item)
    {
        constexpr int16_t fields_of_labels[] = {kAcross, kDown, kAngle, kAngle, kSlant, kSlant, kAcross, kDown};
        const int label = item - kFirstLabel;
        return label >= 0 && label < int(std::size(fields_of_labels)) ? fields_of_labels[label] : int16_t(0);
    }

    void FollowField(int16_t item) override
    {
        double percent = 0;
        if (!m_fields.Has(item) || !get_item_real_checked(ItemHandle(item), percent, 1, 1000, false))
            return;
        const int16_t other = m_fields.OtherOf(item);
        if (m_numbers[item].Take(percent) && GetControlValue(kProportions)) // a click alone changes nothing
            m_numbers[other].Show(ItemHandle(other), percent);
    }

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item == kProportions || item == kRetainMask)
            SetControlValue(item, !GetControlValue(item));
        else if (item == kNearest || item == kSmooth) {
            SetControlValue(kNearest, item == kNearest);
            SetControlValue(kSmooth, item == kSmooth);
        } else if (const int16_t field = FieldOfLabel(item))
            SelectDialogItemText(Dialog(), field, 0, whole_text);
        else
            FollowField(item);
        return Request::GoOn;
    }

    bool Read(int16_t item, double least, double most, double unit, Fixed& value)
    {
        double shown = 0;
        if (!get_item_real_checked(ItemHandle(item), shown, least, most, true)) {
            SelectDialogItemText(Dialog(), item, 0, whole_text);
            return false;
        }
        value = nearest_fixed(m_numbers[item].Value(shown) / unit);
        return true;
    }

    // A slant close to a right angle leaves nothing to see. The middle of the picture stays where it is.
    bool Accept() override
    {
        constexpr Fract least_cosine = 0x0B1D1000; // of 80 degrees
        if (!Read(kAcross, 1, 1000, 100, m_parameters.h_scale) || !Read(kDown, 1, 1000, 100, m_parameters.v_scale) ||
            !Read(kAngle, -360, 360, degrees_in_radian, m_parameters.angle) ||
            !Read(kSlant, -360, 360, degrees_in_radian, m_parameters.slant))
            return false;
        if (std::abs(FracCos(m_parameters.slant)) < least_cosine) {
            SysBeep(1);
            SelectDialogItemText(Dialog(), kSlant, 0, whole_text);
            return false;
        }
        const TNxPoint middle = {(m_source.left + m_source.right) * 0x8000, (m_source.top + m_source.bottom) * 0x8000};
        layer_transform& transform = m_settings.transform;
        const TNxPoint before = transform_map_point(transform, middle);
        transform_from_parameters(m_parameters, transform);
        const TNxPoint after = transform_map_point(transform, middle);
        transform.dest_x += before.x - after.x;
        transform.dest_y += before.y - after.y;
        m_settings.retain_mask = GetControlValue(kRetainMask);
        m_settings.interpolation = GetControlValue(kSmooth) != 0;
        return true;
    }

    const Rect m_source;
    ReferenceSettings m_settings;
    transform_parameters m_parameters;
    std::map<int16_t, RealItem> m_numbers; // by their items
};

void set_parameter_texts(const std::wstring& first, const std::wstring& second = {})
{
    uint8_t texts[2][256];
    wide_to_pascal(first, texts[0]);
    wide_to_pascal(second, texts[1]);
    ParamText(texts[0], texts[1], nullptr, nullptr);
}

} // namespace

void place_command()
{
    constexpr int16_t interface_texts = 400, place_title = 67;
    canvas* const document = current_document();
    if (!document || !document->window)
        return;
    DocumentOpening request;
    request.reading.place_in = document;
    request.add_recent = false;
    get_ind_string_utf8(request.title, interface_texts, place_title);
    canvas* const placed = open_document_dialog(request);
    if (!placed)
        return;
    constexpr size_t longest_name = 25;
    set_parameter_texts(shorten_middle(placed->file_name, longest_name));
    std::optional<Placement> where;
    {
        PlaceDialog dialog(*document, *placed);
        if (dialog.IsOpen() && dialog.RunModal())
            where = dialog.Result();
    }
    if (where) {
        colours_of(*placed).AdaptTarget(*document);
        place_image_reference(*document, placed, *where, placed->GetFilePath());
    } else
        release_cruiser(placed);
}

void set_transform_dialog()
{
    canvas* const document = current_document();
    const cruiser* const current = document ? document->current_layer : nullptr;
    if (!current || !reference_frame(*current))
        return;
    const auto& object = static_cast<const layer&>(*current);
    const Rect& source = source_of_reference(object)->bounds;
    set_parameter_texts(std::to_wstring(rect_height(source)), std::to_wstring(rect_width(source)));
    SetTransformDialog dialog(object);
    if (dialog.IsOpen() && dialog.RunModal())
        apply_transform_to_current_layer(*document, dialog.Result());
}
