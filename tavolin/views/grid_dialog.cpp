#include "tavolin/upcalls/grid_dialog.h"

#include "platform/toolbox/quickdraw.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/dialog_placing.h"
#include "tavolin/base/dialogs/edit_control_helper.h"
#include "tavolin/base/dialogs/number_items.h"
#include "tavolin/base/dialogs/popup_control.h"
#include "tavolin/base/dialogs/units.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/port_colours.h"
#include "tavolin/colour/colour_choice.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/canvas_grid.h"
#include "tavolin/document/documents.h"
#include "tavolin/upcalls/document_windows.h"

#include <array>

namespace
{

constexpr int16_t dialog_id = 102, kind_menu = 92, unit_menu = 59;
constexpr int16_t prompts = 1, line_prompt = 396, background_prompt = 397;
constexpr double screen_resolution = 72;
constexpr int16_t whole_text = 32767;

enum Item : int16_t {
    kKind = 3,
    kFirstLength = 4, // across, down, thickness
    kFirstUnit = 7,
    kLineColor = 10,
    kBackgroundColor = 11,
    kFirstLabel = 12,
    kSizeFrame = 15,
    kColorFrame = 17,
};

class GridDialog : public CDialogHandler
{
public:
    explicit GridDialog(const GridSpec& start) : CDialogHandler({.dialog = dialog_id}), grid(start)
    {
        for (const int16_t item : {kLineColor, kBackgroundColor, kSizeFrame, kColorFrame})
            InstallUserItem(item);
        for (const int16_t frame : {kSizeFrame, kColorFrame})
            HideItem(TitleOf(frame));
        for (size_t i = 0; i < lengths.size(); ++i) {
            m_fields.AddRealField(FieldOf(i), {1, lengths[i].most, 1}, {&m_units[i], &m_resolution, Reference(i)});
            ShowLength(i, grid.*lengths[i].value);
        }
        SelectDialogItemText(Dialog(), kFirstLength, 0, whole_text);
    }

    GridSpec grid;

private:
    struct Length {
        float GridSpec::*value; // pixels
        int16_t GridSpec::*unit;
        double most;
    };
    static constexpr std::array<Length, 3> lengths = {{{&GridSpec::spacing_x, &GridSpec::units_x, 16382},
                                                       {&GridSpec::spacing_y, &GridSpec::units_y, 16382},
                                                       {&GridSpec::thickness, &GridSpec::thickness_units, 1638.2}}};

    static int16_t TitleOf(int16_t frame) { return int16_t(frame + 1); }
    static int16_t FieldOf(size_t length) { return int16_t(kFirstLength + length); }

    // For percent: the side along which the length lies.
    double Reference(size_t length) const
    {
        return !m_document ? 100 : length == 1 ? m_document->height : m_document->width;
    }
    // What nobody typed over keeps what the field has no decimals for.
    double Pixels(size_t length, double typed) const
    {
        const ShownLength& last = m_shown[length];
        return typed == last.in_field ? last.pixels
                                      : units_to_pixels(typed, m_units[length], m_resolution, Reference(length));
    }
    void ShowLength(size_t length, double pixels)
    {
        const int16_t unit = m_units[length];
        const Handle field = ItemHandle(FieldOf(length));
        set_item_real(field, pixels_to_units(pixels, unit, m_resolution, Reference(length)), unit);
        m_shown[length] = {get_item_real(field), pixels};
    }

    void ChangeUnit(size_t length)
    {
        const double pixels = Pixels(length, get_item_real(ItemHandle(FieldOf(length))));
        if (!m_unit_lists[length].TrackClick())
            return;
        ShowLength(length, pixels);
        SelectDialogItemText(Dialog(), FieldOf(length), 0, whole_text);
    }

    void ChooseColor(uint32_t& colour, int16_t prompt)
    {
        uint8_t text[256];
        get_ind_string(text, prompts, prompt);
        if (pick_color_dialog(colour, colour, text))
            DrawDialog(Dialog());
    }

    void DrawItem(int16_t item) override
    {
        Rect place = {};
        GetDialogItem(Dialog(), item, nullptr, nullptr, &place);
        if (item == kSizeFrame || item == kColorFrame) {
            draw_group_box(Dialog(), place, TitleOf(item));
            return;
        }
        rgb_fore_color(0);
        FrameRect(&place);
        rgb_fore_color(item == kLineColor ? grid.color : grid.background_color);
        MacInsetRect(&place, 1, 1);
        PaintRect(&place);
        rgb_fore_color(0);
    }

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item == kKind)
            m_kinds.TrackClick();
        else if (item >= kFirstUnit && item < kLineColor)
            ChangeUnit(size_t(item - kFirstUnit));
        else if (item == kLineColor)
            ChooseColor(grid.color, line_prompt);
        else if (item == kBackgroundColor)
            ChooseColor(grid.background_color, background_prompt);
        else if (item >= kFirstLabel && item < kSizeFrame)
            SelectDialogItemText(Dialog(), int16_t(item - kFirstLabel + kFirstLength), 0, whole_text);
        return Request::GoOn;
    }

    bool FilterKey(uint8_t, const EventRecord& event) override
    {
        const auto* const record = reinterpret_cast<const DialogRecord*>(Dialog());
        return m_fields.HandleArrowKey(int16_t(record->editField + 1), event);
    }

    bool Accept() override
    {
        constexpr double least = 0.9; // pixels: a rounded 1 counts as well
        GridSpec changed = grid;
        for (size_t i = 0; i < lengths.size(); ++i) {
            const double pixel = pixels_to_units(1, m_units[i], m_resolution, Reference(i));
            double shown = 0;
            if (!get_item_real_checked(ItemHandle(FieldOf(i)), shown, least * pixel, lengths[i].most * pixel, true)) {
                SelectDialogItemText(Dialog(), FieldOf(i), 0, whole_text);
                return false;
            }
            changed.*lengths[i].value = float(Pixels(i, shown));
            changed.*lengths[i].unit = m_units[i];
        }
        changed.kind = GridKind(m_kind);
        changed.transparent = false;
        grid = changed;
        return true;
    }

    const canvas* const m_document = current_document();
    const double m_resolution = m_document && m_document->resolution > 0 ? double(m_document->resolution)
                                                                         : screen_resolution;
    struct ShownLength {
        double in_field = 0, pixels = 0;
    };
    std::array<ShownLength, 3> m_shown;
    int16_t m_kind = int16_t(grid.kind);
    std::array<int16_t, 3> m_units = {default_document_unit(), default_document_unit(), default_document_unit()};
    PopupControl m_kinds{Dialog(), kKind, kind_menu, m_kind};
    std::array<PopupControl, 3> m_unit_lists = {{{Dialog(), kFirstUnit, unit_menu, m_units[0]},
                                                 {Dialog(), kFirstUnit + 1, unit_menu, m_units[1]},
                                                 {Dialog(), kFirstUnit + 2, unit_menu, m_units[2]}}};
    EditControlHelper m_fields{Dialog()};
};

} // namespace

bool grid_dialog(GridSpec& grid)
{
    GridDialog dialog(grid);
    if (!dialog.IsOpen() || !dialog.RunModal())
        return false;
    grid = dialog.grid;
    return true;
}

void edit_canvas_grid()
{
    if (current_document() && grid_dialog(current_grid().lines) && grid_is_shown())
        redraw_all_documents();
}
