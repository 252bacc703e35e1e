#include "platform/toolbox/quickdraw.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/dialog_slider.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/colour/colour_set_commands.h"
#include "tavolin/colour/current_colours.h"

namespace
{

// Finds the square that is nearest to the current colour, or one by its name.
class FindDialog : public CDialogHandler
{
public:
    FindDialog() : CDialogHandler({.dialog = 133})
    {
        if (!IsOpen())
            return;
        Choose(by_colour);
        EnableAccept(false);
    }

private:
    enum Item : int16_t { ok_button = 1, by_name = 3, by_colour = 4, name_field = 5, find_button = 6, found_name = 7 };

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item == find_button)
            Find();
        else
            Choose(item == by_colour ? by_colour : by_name); // writing a name chooses it, too
        return Request::GoOn;
    }

    bool Accept() override
    {
        if (m_found < 0)
            return false;
        reveal_square(m_found);
        set_selected_color_rgb(color_set().squares[size_t(m_found)].rgb);
        return true;
    }

    void Choose(int16_t item)
    {
        SetControlValue(by_name, item == by_name);
        SetControlValue(by_colour, item == by_colour);
    }

    void Find()
    {
        uint8_t text[256] = {0};
        GetItemText(name_field, text);
        m_found = GetControlValue(by_colour) ? color_set().Nearest(current_colors().selected->chosen)
                                             : color_set().Named(pstring_to_string(text));
        string_to_pstring(m_found < 0 ? std::string() : color_set().squares[size_t(m_found)].name, text);
        SetItemText(found_name, text);
        EnableAccept(m_found >= 0);
    }

    void EnableAccept(bool enable)
    {
        m_accept_enabled = enable;
        EnableControl(ok_button, enable);
    }

    int m_found = -1;
};

// The squares follow the sliders.
class SquareSizeDialog : public CDialogHandler
{
public:
    SquareSizeDialog() : CDialogHandler({.dialog = 23})
    {
        m_width_slider.changed = m_height_slider.changed = [this] { Show(); };
    }

private:
    static constexpr int16_t width_item = 5, height_item = 6;
    static constexpr DialogSlider::Range range = {4 << 16, 64 << 16, 1 << 16};

    Request ItemHit(int16_t item, const EventRecord& event) override
    {
        Point place = event.where;
        GlobalToLocal(&place);
        if (item == width_item)
            m_width_slider.TrackClick(place);
        else if (item == height_item)
            m_height_slider.TrackClick(place);
        return Request::GoOn;
    }
    void Cancel() override { set_square_size(m_old_width, m_old_height); }
    void Show() { set_square_size(m_width >> 16, m_height >> 16); }

    const int m_old_width = color_set().square_width, m_old_height = color_set().square_height;
    Fixed m_width = m_old_width << 16, m_height = m_old_height << 16;
    DialogSlider m_width_slider{Dialog(), width_item, range, m_width, slider_text_pixels};
    DialogSlider m_height_slider{Dialog(), height_item, range, m_height, slider_text_pixels};
};

} // namespace

void find_color()
{
    FindDialog dialog;
    if (dialog.IsOpen())
        dialog.RunModal();
}

void choose_square_size()
{
    SquareSizeDialog dialog;
    if (dialog.IsOpen())
        dialog.RunModal();
}
