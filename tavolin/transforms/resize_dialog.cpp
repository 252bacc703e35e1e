#include "tavolin/transforms/resize_dialog.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/quickdraw.h"
#include "tavolin/base/binding/value_conversion.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/dialog_placing.h"
#include "tavolin/base/dialogs/edit_control_helper.h"
#include "tavolin/base/dialogs/number_items.h"
#include "tavolin/base/dialogs/popup_control.h"
#include "tavolin/base/dialogs/preset_menu.h"
#include "tavolin/base/dialogs/units.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/base/toolbox/port_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/layers/layer_margins.h"
#include "tavolin/transforms/resize_image.h"

#include <algorithm>
#include <cmath>
#include <string>

namespace
{

constexpr int16_t texts = 1, unit_names = 6; // string lists
constexpr int16_t whole_text = 32767;
constexpr double centimetres_per_inch = 2.54, screen_resolution = 72;

std::string list_text(int16_t list, int16_t item)
{
    uint8_t text[256];
    get_ind_string(text, list, item);
    return pstring_to_string(text);
}

double resolution_of(const canvas& document)
{
    return document.resolution > 0 ? double(document.resolution) : screen_resolution;
}

std::string memory_text(double height, double width)
{
    constexpr int16_t kilobytes = 83, megabytes = 84;
    constexpr double kilobyte = 1024, megabyte = 1024 * 1024;
    const double bytes = 4 * height * width;
    const bool large = bytes > megabyte;
    return std::to_string(int64_t(std::ceil(bytes / (large ? megabyte : kilobyte)))) + " " +
           list_text(texts, large ? megabytes : kilobytes);
}

// The sides keep their proportion. While the pixels are kept, other lengths mean another resolution.
class ResampleDialog : public CDialogHandler
{
public:
    explicit ResampleDialog(const canvas& document)
        : CDialogHandler({.dialog = 62}), m_document(document), m_resolution_unit(ValidUnit(document.resolution_unit))
    {
        for (const int16_t frame : {kPresentFrame, kNewFrame}) {
            InstallUserItem(frame);
            HideItem(int16_t(frame + 1));
        }
        m_fields.AddRealField(kWidth, {1, max_picture_side, 1}, {&m_width_unit, &m_resolution, double(m_start_width)});
        m_fields.AddRealField(kHeight, {1, max_picture_side, 1},
                              {&m_height_unit, &m_resolution, double(m_start_height)});
        m_fields.AddRealField(kResolution, {least_value, largest_value, 1}, {nullptr, nullptr, 0});
        SetControlValue(kKeepPixels, keep_pixels);
        ShowPresentSize();
        ShowAll();
        SelectDialogItemText(Dialog(), kWidth, 0, whole_text);
    }

    double Factor() const
    {
        return keep_pixels ? 1 : std::sqrt(m_width * m_height / (double(m_start_width) * m_start_height));
    }
    double Resolution() const { return m_resolution; }

    void StoreUnits(canvas& document) const
    {
        if (m_width_unit != kPercent)
            document.width_unit = m_width_unit;
        if (m_height_unit != kPercent)
            document.height_unit = m_height_unit;
        document.resolution_unit = m_resolution_unit;
    }

private:
    enum Item : int16_t {
        kWidth = 3,
        kWidthUnit = 4,
        kHeight = 5,
        kHeightUnit = 6,
        kResolution = 7,
        kResolutionUnit = 8,
        kKeepPixels = 9,
        kFirstLabel = 10,
        kPresentFrame = 13,
        kNewFrame = 15,
        kPresentWidth = 18, // each with its unit behind it
        kPresentHeight = 21,
        kPresentResolution = 24,
        kPreset = 27,
    };
    enum ResolutionUnit : int16_t { kPerInch = 1, kPerCentimetre = 2 };
    static constexpr int16_t width_menu = 57, height_menu = 58, resolution_menu = 54;
    static constexpr double least_value = 0.2, largest_value = max_picture_side;
    static inline bool keep_pixels = true;

    static int16_t ValidUnit(int16_t unit) { return unit == kPerCentimetre ? unit : int16_t(kPerInch); }

    double ShownResolution() const
    {
        return m_resolution_unit == kPerCentimetre ? m_resolution / centimetres_per_inch : m_resolution;
    }
    void ShowWidth()
    {
        set_item_real(ItemHandle(kWidth), pixels_to_units(m_width, m_width_unit, m_resolution, m_start_width),
                      m_width_unit);
    }
    void ShowHeight()
    {
        set_item_real(ItemHandle(kHeight), pixels_to_units(m_height, m_height_unit, m_resolution, m_start_height),
                      m_height_unit);
    }
    void ShowResolution() { set_item_real(ItemHandle(kResolution), ShownResolution(), kInches); }
    void ShowAll()
    {
        ShowWidth();
        ShowHeight();
        ShowResolution();
        ShowNewSize();
    }

    void ShowText(int16_t item, const std::string& text)
    {
        uint8_t stored[256];
        string_to_pstring(text, stored);
        SetItemText(item, stored);
    }
    void ShowPresentSize()
    {
        constexpr int16_t present_size = 523, first_resolution_name = 6;
        ShowText(kPresentFrame + 1, list_text(texts, present_size) + " " + memory_text(m_start_height, m_start_width));
        const auto show = [&](int16_t item, int pixels, int16_t unit) {
            set_item_real(ItemHandle(item), pixels_to_units(pixels, unit, m_resolution, pixels), unit);
            ShowText(int16_t(item + 1), list_text(unit_names, unit));
        };
        show(kPresentWidth, m_start_width, m_width_unit);
        show(kPresentHeight, m_start_height, m_height_unit);
        set_item_real(ItemHandle(kPresentResolution), ShownResolution(), kInches);
        ShowText(kPresentResolution + 1, list_text(unit_names, int16_t(first_resolution_name + m_resolution_unit)));
    }
    void ShowNewSize()
    {
        constexpr int16_t new_size = 524;
        ShowText(kNewFrame + 1, list_text(texts, new_size) + " " + memory_text(m_height, m_width));
        const CurrentPort port(Dialog());
        Rect title = {};
        GetDialogItem(Dialog(), kNewFrame, nullptr, nullptr, &title);
        title.top = int16_t(title.top - theme::scaled(8));
        title.bottom = int16_t(title.top + theme::scaled(16));
        rgb_fore_color(theme::face & 0xFFFFFF);
        PaintRect(&title);
        rgb_fore_color(0);
        DrawItem(kNewFrame);
    }

    void DrawItem(int16_t item) override
    {
        Rect place = {};
        GetDialogItem(Dialog(), item, nullptr, nullptr, &place);
        draw_group_box(Dialog(), place, int16_t(item + 1));
    }

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item >= kWidth && item <= kKeepPixels)
            m_presets.ValuesChanged();
        switch (item) {
        case kWidth:
            ChangeLength(kWidth, m_width_unit, m_start_width);
            break;
        case kHeight:
            ChangeLength(kHeight, m_height_unit, m_start_height);
            break;
        case kResolution:
            ChangeResolution();
            break;
        case kWidthUnit:
            if (m_width_units.TrackClick())
                ShowWidth();
            break;
        case kHeightUnit:
            if (m_height_units.TrackClick())
                ShowHeight();
            break;
        case kResolutionUnit:
            if (m_resolution_units.TrackClick())
                ShowResolution();
            break;
        case kKeepPixels:
            KeepPixels(!keep_pixels);
            if (keep_pixels)
                StartAgain();
            break;
        case kPreset:
            m_presets.TrackClick();
            break;
        default:
            if (item >= kFirstLabel && item < kPresentFrame)
                SelectDialogItemText(Dialog(), int16_t(kWidth + 2 * (item - kFirstLabel)), 0, whole_text);
            break;
        }
        return Request::GoOn;
    }

    bool FilterKey(uint8_t, const EventRecord& event) override
    {
        const auto item = int16_t(reinterpret_cast<const DialogRecord*>(Dialog())->editField + 1);
        if (!m_fields.HandleArrowKey(item, event))
            return false;
        ItemHit(item, event);
        return true;
    }

    // The width as it is shown; the height keeps its proportion to it.
    PresetMenu::Values PresetValues() const
    {
        using Number = DataBinding::ConversionPolicy<double>;
        return {{"Width", Number::ToText(pixels_to_units(m_width, m_width_unit, m_resolution, m_start_width))},
                {"Unit", std::to_wstring(m_width_unit)},
                {"Resolution", Number::ToText(m_resolution)},
                {"ResolutionUnit", std::to_wstring(m_resolution_unit)},
                {"KeepPixels", keep_pixels ? L"1" : L"0"}};
    }
    void ShowPreset(const PresetMenu::Values& values)
    {
        const auto number = [&](const char* name, double otherwise) { return preset_number(values, name, otherwise); };
        StartAgain();
        m_width_unit = m_height_unit = int16_t(std::clamp<double>(number("Unit", m_width_unit), kPixels, kPercent));
        m_resolution_unit = ValidUnit(int16_t(number("ResolutionUnit", m_resolution_unit)));
        m_resolution = std::clamp(number("Resolution", m_resolution), 1.0, largest_value);
        for (PopupControl* const units : {&m_width_units, &m_height_units, &m_resolution_units})
            units->Refresh();
        KeepPixels(number("KeepPixels", keep_pixels) != 0);
        if (!keep_pixels) {
            const double shown = std::clamp(number("Width", 100), least_value, largest_value);
            m_width = units_to_pixels(shown, m_width_unit, m_resolution, m_start_width);
            m_height = m_start_height * m_width / m_start_width;
        }
        ShowAll();
    }

    void KeepPixels(bool keep)
    {
        keep_pixels = keep;
        SetControlValue(kKeepPixels, keep);
    }

    void StartAgain()
    {
        m_width = m_start_width;
        m_height = m_start_height;
        m_resolution = resolution_of(m_document);
        ShowAll();
        SelectDialogItemText(Dialog(), kWidth, 0, whole_text);
    }

    // The other side follows. What stands in the field itself stays as it is typed.
    void ChangeLength(int16_t item, int16_t unit, int start)
    {
        const double typed = get_item_real(ItemHandle(item));
        const double pixels = typed > 0 ? units_to_pixels(typed, unit, m_resolution, start) : start;
        const bool is_length = unit != kPixels && unit != kPercent;
        if (keep_pixels && !is_length && std::abs(pixels - start) > 0.005 * start / 100)
            KeepPixels(false);
        if (keep_pixels) {
            if (is_length)
                m_resolution *= start / pixels;
            ShowResolution();
        } else {
            m_width = m_start_width * pixels / start;
            m_height = m_start_height * pixels / start;
        }
        item == kWidth ? ShowHeight() : ShowWidth();
        ShowNewSize();
    }

    // Lengths stay when neither side is given in pixels; else the pixels do.
    void ChangeResolution()
    {
        const double typed = get_item_real(ItemHandle(kResolution));
        const double before = m_resolution;
        m_resolution = typed <= 0 ? resolution_of(m_document)
                                  : typed * (m_resolution_unit == kPerCentimetre ? centimetres_per_inch : 1);
        if (!keep_pixels && m_width_unit != kPixels && m_height_unit != kPixels) {
            if (m_width_unit != kPercent) {
                m_width *= m_resolution / before;
                m_height *= m_resolution / before;
            }
        }
        ShowWidth();
        ShowHeight();
        ShowNewSize();
    }

    bool Accept() override
    {
        for (const int16_t field : {kWidth, kHeight, kResolution}) {
            double value = 0;
            if (!get_item_real_checked(ItemHandle(field), value, least_value, largest_value, true)) {
                SelectDialogItemText(Dialog(), field, 0, whole_text);
                return false;
            }
        }
        if (std::max(m_width, m_height) < max_picture_side + 0.5)
            return true;
        show_alert_message(message_picture_too_large);
        return false;
    }

    const canvas& m_document;
    const int m_start_width = m_document.width, m_start_height = m_document.height;
    double m_width = m_start_width, m_height = m_start_height; // new ones, in pixels
    double m_resolution = resolution_of(m_document);           // per inch
    int16_t m_width_unit = default_document_unit(), m_height_unit = default_document_unit();
    int16_t m_resolution_unit;
    PopupControl m_width_units{Dialog(), kWidthUnit, width_menu, m_width_unit};
    PopupControl m_height_units{Dialog(), kHeightUnit, height_menu, m_height_unit};
    PopupControl m_resolution_units{Dialog(), kResolutionUnit, resolution_menu, m_resolution_unit};
    PresetMenu m_presets{Dialog(),
                         kPreset,
                         "Resize",
                         {[this] { return PresetValues(); }, [this](const auto& values) { ShowPreset(values); }}};
    EditControlHelper m_fields{Dialog()};
};

// The new size and the margins follow each other.
class CanvasSizeDialog : public CDialogHandler
{
public:
    explicit CanvasSizeDialog(const canvas& document) : CDialogHandler({.dialog = 163}), m_document(document)
    {
        SetItemNumber(kWidth, document.width);
        SetItemNumber(kHeight, document.height);
        for (const int16_t frame : {kPresentFrame, kMarginFrame, kNewFrame}) {
            InstallUserItem(frame);
            HideItem(int16_t(frame + 1));
        }
        for (int16_t field = kFirstMargin; field < kFirstMargin + 4; ++field) {
            SetItemNumber(field, 0);
            m_fields.AddIntField(field, least, most, 1);
        }
        for (const int16_t field : {kNewWidth, kNewHeight})
            m_fields.AddRealField(field, {1, most, 1}, {&m_unit, &m_resolution, double(PresentSide(field))});
        ShowNewSide(kNewWidth);
        ShowNewSide(kNewHeight);
        SelectDialogItemText(Dialog(), kNewWidth, 0, whole_text);
    }

    CanvasMargins margins;

private:
    enum Item : int16_t {
        kWidth = 3,
        kHeight = 4,
        kFirstMargin = 5, // top, left, bottom, right
        kFirstLabel = 13, // two for each margin
        kPresentFrame = 21,
        kMarginFrame = 23,
        kNewWidth = 25,
        kNewHeight = 26,
        kUnit = 27,
        kNewFrame = 30,
        kPreset = 33,
    };
    static constexpr const char* margin_names[] = {"Top", "Left", "Bottom", "Right"};
    static constexpr int least = -max_picture_side, most = max_picture_side;
    static constexpr int16_t unit_menu = 57;

    int PresentSide(int16_t field) const { return field == kNewWidth ? m_document.width : m_document.height; }
    // The margin before the picture; the one behind it stands two fields further on.
    static int16_t MarginBefore(int16_t field) { return int16_t(field == kNewWidth ? kFirstMargin + 1 : kFirstMargin); }
    int MarginIn(int16_t field) const { return int(std::lround(get_item_real(ItemHandle(field)))); }

    PresetMenu::Values PresetValues() const
    {
        PresetMenu::Values values;
        for (int16_t side = 0; side < 4; ++side)
            values[margin_names[side]] = std::to_wstring(MarginIn(int16_t(kFirstMargin + side)));
        return values;
    }
    void ShowPreset(const PresetMenu::Values& values)
    {
        for (int16_t side = 0; side < 4; ++side) {
            const double margin = std::clamp<double>(preset_number(values, margin_names[side], 0), least, most);
            SetItemNumber(int16_t(kFirstMargin + side), int32_t(margin));
        }
        ShowNewSide(kNewWidth);
        ShowNewSide(kNewHeight);
    }

    void ShowNewSide(int16_t field)
    {
        const int16_t before = MarginBefore(field);
        const int side = PresentSide(field), pixels = side + MarginIn(before) + MarginIn(int16_t(before + 2));
        set_item_real(ItemHandle(field), pixels_to_units(pixels, m_unit, m_resolution, side), m_unit);
    }

    // Half of what is new lies at either side; an odd pixel at the right and at the bottom.
    void ShareMargins(int16_t field)
    {
        const int side = PresentSide(field);
        const double typed = get_item_real(ItemHandle(field));
        if (!(typed > 0))
            return;
        const double pixels = std::min(units_to_pixels(typed, m_unit, m_resolution, side), double(most));
        const int added = std::max(int(std::lround(pixels)), 1) - side;
        const int16_t before = MarginBefore(field);
        SetItemNumber(before, added / 2);
        SetItemNumber(int16_t(before + 2), added - added / 2);
    }

    void DrawItem(int16_t item) override
    {
        Rect place = {};
        GetDialogItem(Dialog(), item, nullptr, nullptr, &place);
        draw_group_box(Dialog(), place, int16_t(item + 1));
    }

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item == kPreset)
            m_presets.TrackClick();
        else if ((item >= kFirstMargin && item < kFirstMargin + 4) || item == kNewWidth || item == kNewHeight)
            m_presets.ValuesChanged();
        if (item >= kFirstLabel && item < kPresentFrame)
            SelectDialogItemText(Dialog(), int16_t(kFirstMargin + (item - kFirstLabel) / 2), 0, whole_text);
        else if (item >= kFirstMargin && item < kFirstMargin + 4)
            ShowNewSide((item - kFirstMargin) % 2 ? kNewWidth : kNewHeight);
        else if (item == kNewWidth || item == kNewHeight)
            ShareMargins(item);
        else if (item == kUnit && m_units.TrackClick()) {
            ShowNewSide(kNewWidth);
            ShowNewSide(kNewHeight);
        }
        return Request::GoOn;
    }

    bool FilterKey(uint8_t, const EventRecord& event) override
    {
        const auto item = int16_t(reinterpret_cast<const DialogRecord*>(Dialog())->editField + 1);
        if (!m_fields.HandleArrowKey(item, event))
            return false;
        ItemHit(item, event);
        return true;
    }

    bool Accept() override
    {
        int16_t field = kFirstMargin;
        for (int* const margin : {&margins.top, &margins.left, &margins.bottom, &margins.right}) {
            double value = 0;
            if (!get_item_real_checked(ItemHandle(field), value, least, most, true)) {
                SelectDialogItemText(Dialog(), field, 0, whole_text);
                return false;
            }
            *margin = int(std::lround(value));
            ++field;
        }
        return IsSide(kNewWidth) && IsSide(kNewHeight);
    }

    // The margins follow the new size only as far as it can be read.
    bool IsSide(int16_t field) const
    {
        const auto shown = [&](double pixels) {
            return pixels_to_units(pixels, m_unit, m_resolution, PresentSide(field));
        };
        double value = 0;
        const bool is_side = get_item_real_checked(ItemHandle(field), value, shown(0.5), shown(most + 0.5), true);
        if (!is_side)
            SelectDialogItemText(Dialog(), field, 0, whole_text);
        return is_side;
    }

    const canvas& m_document;
    const double m_resolution = resolution_of(m_document);
    int16_t m_unit = kPixels;
    PopupControl m_units{Dialog(), kUnit, unit_menu, m_unit};
    PresetMenu m_presets{Dialog(),
                         kPreset,
                         "Canvas Size",
                         {[this] { return PresetValues(); }, [this](const auto& values) { ShowPreset(values); }}};
    EditControlHelper m_fields{Dialog()};
};

} // namespace

void apply_image_size(canvas& document, double factor, float resolution)
{
    constexpr int16_t too_little = 349;
    constexpr double least_change = 0.001;
    const float changed = resolution == document.resolution ? 0 : resolution;
    if (factor == 1) {
        if (changed > 0)
            set_document_resolution(document, changed);
    } else if (std::abs(factor - 1) < least_change)
        show_alert_message(too_little);
    else
        resize_document(document, factor, changed);
}

void resize_image_command()
{
    canvas* const document = current_document();
    if (!document || document->frame_of)
        return;
    double factor = 1, resolution = 0;
    {
        ResampleDialog dialog(*document);
        if (!dialog.IsOpen() || !dialog.RunModal())
            return;
        dialog.StoreUnits(*document);
        factor = dialog.Factor();
        resolution = dialog.Resolution();
    }
    apply_image_size(*document, factor, float(resolution));
}

bool ask_canvas_margins(const canvas& document, CanvasMargins& margins)
{
    CanvasSizeDialog dialog(document);
    if (!dialog.IsOpen() || !dialog.RunModal())
        return false;
    margins = dialog.margins;
    return true;
}
