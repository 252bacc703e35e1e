#include "tavolin/commands/new_document_dialog.h"

#include "platform/toolbox/controls.h"
#include "platform/toolbox/dialogs.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/windows.h"
#include "tavolin/base/binding/value_conversion.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/dialogs/dialog_placing.h"
#include "tavolin/base/dialogs/number_items.h"
#include "tavolin/base/dialogs/popup_control.h"
#include "tavolin/base/dialogs/preset_menu.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/menu_lines.h"
#include "tavolin/base/toolbox/number_labels.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/base/toolbox/port_colours.h"
#include "tavolin/colour/colour_choice.h"
#include "tavolin/commands/new_documents.h"
#include "tavolin/document/documents.h"
#include "tavolin/upcalls/interface_state.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace
{

constexpr int16_t dialog_id = 9;
enum Item : int16_t {
    kCreate = 1,
    kCancel = 2,
    kName = 3,
    kWidth = 4,
    kHeight = 5,
    kResolution = 6,
    kPixels = 7, // the units follow in the order of their numbers
    kCentimetres = 9,
    kPaper = 13,
    kMovie = 17,
    kFrames = 18,
    kFramesLabel = 19,
    kLandscape = 20,
    kPortrait = 21,
    kNamedResolution = 22,
    kPreset = 24,
};
constexpr int16_t number_out_of_range = 13, not_a_number = 87; // messages
constexpr double least_resolution = 1;
constexpr double largest_resolution = 10000;
constexpr int most_frames = 32767;

// Resolutions that have a name; the menu ends with one for all others.
struct NamedResolution {
    const wchar_t* key;
    double pixels_per_inch;
};
constexpr NamedResolution named_resolutions[] = {{L"Screen", 96}, {L"Print", 150}, {L"HighQuality", 300}};
constexpr auto other_resolution = int16_t(std::size(named_resolutions) + 1);

class ResolutionMenu
{
public:
    ResolutionMenu() : m_menu(NewMenuUnicode(any_id, {}))
    {
        for (const NamedResolution& resolution : named_resolutions)
            append_menu_text(m_menu, StringTable::Instance().Lookup(L"FileNewPreset", resolution.key));
        append_menu_text(m_menu, StringTable::Instance().Lookup(L"FileNewPreset", L"Other"));
    }
    ~ResolutionMenu() { DisposeMenu(m_menu); }
    ResolutionMenu(const ResolutionMenu&) = delete;
    ResolutionMenu& operator=(const ResolutionMenu&) = delete;

    MenuHandle get() const { return m_menu; }

private:
    static constexpr int16_t any_id = 9;

    const MenuHandle m_menu;
};

uint32_t& shown_paper()
{
    static uint32_t colour = 0;
    return colour;
}

void draw_paper(DialogPtr dialog, int16_t item)
{
    Rect place;
    GetDialogItem(dialog, item, nullptr, nullptr, &place);
    rgb_fore_color(shown_paper());
    PaintRect(&place);
    rgb_fore_color(0x808080);
    FrameRect(&place);
    rgb_fore_color(0);
}

class NewDocumentDialog
{
public:
    explicit NewDocumentDialog(DialogPtr dialog) : m_dialog(dialog) {}
    ~NewDocumentDialog() { DisposeDialog(m_dialog); }
    NewDocumentDialog(const NewDocumentDialog&) = delete;

    void Fill(const NewDocumentSettings& settings, const NewDocumentChoice& choice)
    {
        m_width = settings.width;
        m_height = settings.height;
        m_resolution = settings.resolution;
        shown_paper() = choice.paper;
        SetText(kName, std::string(choice.name));
        ShowUnit(settings.width_unit);
        SetText(kFrames, std::to_string(std::max<int>(settings.frame_count, 1)));
        if (!feature_enabled("ft_Movies"))
            HideDialogItem(m_dialog, kMovie);
        ShowMovie(settings.movie && feature_enabled("ft_Movies"));
        SetDialogItem(m_dialog, kPaper, userItem, draw_paper, &PlaceOf(kPaper));
        FollowFields();
        SetDialogDefaultItem(m_dialog, kCreate);
        SetDialogCancelItem(m_dialog, kCancel);
        SelectDialogItemText(m_dialog, kWidth, 0, 32767);
        MacShowWindow(m_dialog);
    }

    bool Run()
    {
        for (;;) {
            int16_t item = 0;
            ModalDialog(nullptr, &item);
            if (item == kCancel)
                return false;
            if (item == kCreate) {
                const int16_t wrong = ReadFields();
                if (!wrong)
                    return true;
                show_alert_message(std::isnan(Number(wrong)) ? not_a_number : number_out_of_range);
                SelectDialogItemText(m_dialog, wrong, 0, 32767);
            }
            if (item == kPreset)
                m_presets.TrackClick();
            else if (item >= kWidth && item <= kCentimetres)
                m_presets.ValuesChanged();
            if (item == kMovie)
                ShowMovie(!m_movie);
            if (item == kPaper && pick_color_dialog(shown_paper(), shown_paper()))
                DrawDialog(m_dialog);
            if (item >= kPixels && item <= kCentimetres)
                ChooseUnit(int16_t(item - kPixels + 1));
            if (item == kLandscape || item == kPortrait)
                Turn(item == kLandscape);
            if (item == kNamedResolution && m_resolutions.TrackClick() && m_resolution_name != other_resolution)
                ShowNumber(kResolution, named_resolutions[m_resolution_name - 1].pixels_per_inch);
            if (item >= kWidth && item <= kResolution)
                FollowFields();
        }
    }

    void Take(NewDocumentSettings& settings, NewDocumentChoice& choice) const
    {
        settings.width = int16_t(m_width);
        settings.height = int16_t(m_height);
        settings.resolution = m_resolution;
        settings.width_unit = settings.height_unit = m_unit;
        settings.resolution_unit = 1;
        settings.movie = m_movie;
        settings.frame_count = int16_t(m_frame_count);
        choice.name = utf8_to_w(Text(kName));
        choice.paper = shown_paper();
    }

private:
    Handle ItemHandle(int16_t item) const
    {
        Handle handle = nullptr;
        GetDialogItem(m_dialog, item, nullptr, &handle, nullptr);
        return handle;
    }
    const Rect& PlaceOf(int16_t item)
    {
        GetDialogItem(m_dialog, item, nullptr, nullptr, &m_place);
        return m_place;
    }
    std::string Text(int16_t item) const
    {
        uint8_t text[256];
        GetDialogItemText(ItemHandle(item), text);
        return pstring_to_string(text);
    }
    void SetText(int16_t item, const std::string& text)
    {
        uint8_t stored[256];
        string_to_pstring(text, stored);
        SetDialogItemText(ItemHandle(item), stored);
    }

    double PixelsPerUnit() const
    {
        constexpr double centimetres_per_inch = 2.54;
        return m_unit == 1 ? 1 : m_unit == 2 ? m_resolution : m_resolution / centimetres_per_inch;
    }
    double Number(int16_t item) const
    {
        double value = 0;
        const bool is_number = get_item_real_checked(ItemHandle(item), value, 1, 0, false); // 1 to 0: any
        return is_number ? value : std::numeric_limits<double>::quiet_NaN();
    }
    void ShowNumber(int16_t item, double value)
    {
        char text[32];
        std::snprintf(text, sizeof text, "%.*f", m_unit == 1 || item == kResolution ? 0 : 2, value);
        std::string shown = text;
        localize_decimal_point(shown);
        SetText(item, shown);
    }

    // With no more decimals than it takes to tell the pixels: 20 centimetres come back as 20, not as 19.99.
    void ShowLength(int16_t item, int pixels)
    {
        const double unit = PixelsPerUnit();
        double length = pixels / unit;
        for (const double parts : {1, 2, 4, 10})
            if (const double rounded = std::round(length * parts) / parts; std::lround(rounded * unit) == pixels) {
                length = rounded;
                break;
            }
        ShowNumber(item, length);
    }

    void ShowUnit(int16_t unit)
    {
        m_unit = unit >= 1 && unit <= 3 ? unit : int16_t(1);
        for (int16_t item = kPixels; item <= kCentimetres; ++item)
            SetControlValue(reinterpret_cast<ControlHandle>(ItemHandle(item)), item - kPixels + 1 == m_unit);
        ShowLength(kWidth, m_width);
        ShowLength(kHeight, m_height);
        ShowNumber(kResolution, m_resolution);
    }

    // What cannot be converted stays as it was typed, and counts in the new unit.
    void ChooseUnit(int16_t unit)
    {
        ReadResolution();
        const bool width_fits = ReadLength(kWidth, m_width), height_fits = ReadLength(kHeight, m_height);
        const std::string width = Text(kWidth), height = Text(kHeight), resolution = Text(kResolution);
        ShowUnit(unit);
        SetText(kResolution, resolution);
        if (!width_fits)
            SetText(kWidth, width);
        if (!height_fits)
            SetText(kHeight, height);
    }

    void Turn(bool landscape)
    {
        const double width = Number(kWidth), height = Number(kHeight);
        if (landscape ? width < height : width > height) {
            const std::string other = Text(kWidth);
            SetText(kWidth, Text(kHeight));
            SetText(kHeight, other);
        }
        ShowOrientation(landscape);
    }

    void ShowOrientation(bool landscape)
    {
        SetControlValue(reinterpret_cast<ControlHandle>(ItemHandle(kLandscape)), landscape);
        SetControlValue(reinterpret_cast<ControlHandle>(ItemHandle(kPortrait)), !landscape);
    }

    // While somebody types in them.
    void FollowFields()
    {
        ShowOrientation(Number(kWidth) >= Number(kHeight));
        const auto* const named =
            std::ranges::find(named_resolutions, Number(kResolution), &NamedResolution::pixels_per_inch);
        const auto name = int16_t(named - named_resolutions + 1);
        if (std::exchange(m_resolution_name, name) != name)
            m_resolutions.Refresh();
    }

    PresetMenu::Values PresetValues()
    {
        ReadFields();
        return {{"Width", std::to_wstring(m_width)},
                {"Height", std::to_wstring(m_height)},
                {"Resolution", DataBinding::ConversionPolicy<double>::ToText(m_resolution)},
                {"Unit", std::to_wstring(m_unit)}};
    }
    void ShowPreset(const PresetMenu::Values& values)
    {
        const auto number = [&](const char* name, double otherwise, double least, double most) {
            return std::clamp(preset_number(values, name, otherwise), least, most);
        };
        m_width = int(number("Width", m_width, 1, max_picture_side));
        m_height = int(number("Height", m_height, 1, max_picture_side));
        m_resolution = number("Resolution", m_resolution, least_resolution, largest_resolution);
        ShowUnit(int16_t(number("Unit", m_unit, 1, 3)));
        FollowFields();
    }

    void ShowMovie(bool movie)
    {
        m_movie = movie;
        SetControlValue(reinterpret_cast<ControlHandle>(ItemHandle(kMovie)), movie);
        for (const int16_t item : {kFrames, kFramesLabel})
            movie ? ShowDialogItem(m_dialog, item) : HideDialogItem(m_dialog, item);
    }

    bool ReadFrameCount()
    {
        const double count = m_movie ? std::round(Number(kFrames)) : 1;
        if (!(count >= 1 && count <= most_frames))
            return false;
        m_frame_count = int(count);
        return true;
    }

    // Each is false, and nothing has changed, when no document can have such a value.
    bool ReadResolution()
    {
        const double resolution = Number(kResolution);
        const bool fits = resolution >= least_resolution && resolution <= largest_resolution;
        if (fits)
            m_resolution = resolution;
        return fits;
    }
    bool ReadLength(int16_t item, int& pixels) const
    {
        const double length = std::round(Number(item) * PixelsPerUnit());
        const bool fits = length >= 1 && length <= max_picture_side;
        if (fits)
            pixels = int(length);
        return fits;
    }

    // The first one that is out of range; 0: none.
    int16_t ReadFields()
    {
        return !ReadResolution()                ? kResolution
               : !ReadLength(kWidth, m_width)   ? kWidth
               : !ReadLength(kHeight, m_height) ? kHeight
               : !ReadFrameCount()              ? kFrames
                                                : 0;
    }

    const DialogPtr m_dialog;
    Rect m_place = {};
    int m_width = 0; // pixels
    int m_height = 0;
    double m_resolution = 0;
    int16_t m_unit = 1;
    bool m_movie = false;
    int m_frame_count = 1;
    int16_t m_resolution_name = other_resolution;
    const ResolutionMenu m_resolution_menu;
    PopupControl m_resolutions{m_dialog, kNamedResolution, m_resolution_menu.get(), m_resolution_name};
    PresetMenu m_presets{m_dialog,
                         kPreset,
                         "New Document",
                         {[this] { return PresetValues(); }, [this](const auto& values) { ShowPreset(values); }}};
};

} // namespace

bool ask_for_new_document(NewDocumentSettings& settings, NewDocumentChoice& choice)
{
    const DialogPtr window = get_new_dialog_centered(dialog_id);
    if (!window)
        return false;
    const ModalMenuBar modal;
    NewDocumentDialog dialog(window);
    dialog.Fill(settings, choice);
    if (!dialog.Run())
        return false;
    dialog.Take(settings, choice);
    return true;
}
