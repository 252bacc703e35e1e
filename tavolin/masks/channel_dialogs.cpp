#include "tavolin/masks/channel_dialogs.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/menus.h"
#include "platform/toolbox/quickdraw.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/dialog_slider.h"
#include "tavolin/base/dialogs/name_entry.h"
#include "tavolin/base/dialogs/popup_control.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/menu_lines.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/base/toolbox/port_colours.h"
#include "tavolin/colour/colour_choice.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/layer.h"
#include "tavolin/masks/channel_commands.h"

#include <algorithm>
#include <string>
#include <vector>

namespace
{

constexpr int16_t interface_texts = 400, slider_titles = 2;
constexpr int16_t whole_text = 32767;

// What a pop-up menu offers: perhaps something else first, then the channels. The choice counts from 1.
class ChannelMenu
{
public:
    ChannelMenu() : m_menu(NewMenu(menu_id, empty_title)) {}
    ~ChannelMenu() { DisposeMenu(m_menu); }
    ChannelMenu(const ChannelMenu&) = delete;

    void Add(const std::wstring& text, channel_item* item = nullptr)
    {
        append_menu_text(m_menu, text);
        m_items.push_back(item);
    }

    void AddChannels(const canvas& document)
    {
        for (channel_item& item : list_members<channel_item>(document.channel_items))
            if (item.kind >= ChannelKind::DocumentChannel)
                Add(item.name.GetWide(), &item);
    }

    MenuHandle Handle() const { return m_menu; }
    bool IsEmpty() const { return m_items.empty(); }
    channel_item* Item(int16_t choice) const { return m_items[size_t(choice - 1)]; }

private:
    static constexpr int16_t menu_id = 188;
    static constexpr uint8_t empty_title[] = {0};

    const MenuHandle m_menu;
    std::vector<channel_item*> m_items; // null: something else
};

// Asks for a channel, and how what it holds and what comes are joined.
class OperationDialog : public CDialogHandler
{
public:
    OperationDialog(int16_t dialog, const ChannelMenu& channels)
        : CDialogHandler({.dialog = dialog}), m_channels(channels)
    {
        if (IsOpen())
            ShowOperation();
    }

    channel_item* Channel() const { return m_channels.Item(m_choice); }
    SelectionMode Operation() const { return SelectionMode(m_operation - first_operation); }

protected:
    static constexpr int16_t channel_popup = 4, first_operation = 5, last_operation = 8;

    virtual void ChannelChosen() {}

    void ChooseOperation(int16_t item)
    {
        m_operation = item;
        ShowOperation();
    }

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item == channel_popup && m_popup.TrackClick())
            ChannelChosen();
        else if (item >= first_operation && item <= last_operation)
            ChooseOperation(item);
        return Request::GoOn;
    }

private:
    void ShowOperation()
    {
        for (int16_t item = first_operation; item <= last_operation; ++item)
            SetControlValue(item, item == m_operation);
    }

    const ChannelMenu& m_channels;
    int16_t m_operation = first_operation;
    int16_t m_choice = 1;
    PopupControl m_popup{Dialog(), channel_popup, m_channels.Handle(), m_choice};
};

constexpr int16_t load_dialog = 157;

// The first choice is a new channel, which gets a name and holds nothing to join.
class SaveSelectionDialog : public OperationDialog
{
public:
    explicit SaveSelectionDialog(const ChannelMenu& channels) : OperationDialog(dialog_id, channels)
    {
        if (IsOpen())
            ChannelChosen();
    }

    std::string Name() const { return m_name; }

private:
    static constexpr int16_t dialog_id = 525, name_label = 10, name_item = 11;

    void ChannelChosen() override
    {
        const bool is_new = !Channel();
        if (is_new)
            ChooseOperation(first_operation);
        for (int16_t item = first_operation; item <= last_operation; ++item)
            EnableControl(item, !is_new);
        for (const int16_t item : {name_label, name_item})
            is_new ? ShowDialogItem(Dialog(), item) : HideDialogItem(Dialog(), item);
    }

    Request ItemHit(int16_t item, const EventRecord& event) override
    {
        const bool is_operation = item >= first_operation && item <= last_operation;
        return is_operation && !Channel() ? Request::GoOn : OperationDialog::ItemHit(item, event);
    }

    bool Accept() override
    {
        uint8_t text[256];
        GetItemText(name_item, text);
        m_name = pstring_to_string(text);
        return Channel() || check_name_length(utf8_to_w(m_name));
    }

    std::string m_name;
};

class CopyChannelDialog : public CDialogHandler
{
public:
    explicit CopyChannelDialog(const ChannelMenu& channels)
        : CDialogHandler({.dialog = dialog_id}), m_channels(channels)
    {
    }

    channel_item* Destination() const { return m_channels.Item(m_choice); }

private:
    static constexpr int16_t dialog_id = 171, channel_popup = 4;

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item == channel_popup)
            m_popup.TrackClick();
        return Request::GoOn;
    }

    const ChannelMenu& m_channels;
    int16_t m_choice = 1;
    PopupControl m_popup{Dialog(), channel_popup, m_channels.Handle(), m_choice};
};

// --- How the overlay of a channel or mask looks

class OverlayDialog : public CDialogHandler
{
public:
    OverlayDialog(int16_t dialog, int16_t opacity_item, int16_t colour_item, const ChannelAttributes& start)
        : CDialogHandler({.dialog = dialog}),
          m_opacity_item(opacity_item),
          m_colour_item(colour_item),
          m_attributes(start),
          m_opacity(start.opacity == 0xFFFF ? one : start.opacity)
    {
        if (IsOpen())
            InstallUserItem(m_colour_item);
    }

    ChannelAttributes Attributes() const
    {
        ChannelAttributes chosen = m_attributes;
        chosen.opacity = uint16_t(std::min<Fixed>(m_opacity, 0xFFFF));
        return chosen;
    }

protected:
    Request ItemHit(int16_t item, const EventRecord& event) override
    {
        if (item == m_opacity_item) {
            Point place = event.where;
            GlobalToLocal(&place);
            m_slider.TrackClick(place);
        } else if (item == m_colour_item) {
            ChooseColour();
        }
        return Request::GoOn;
    }

private:
    static constexpr Fixed one = 0x10000;
    static constexpr int16_t opacity_title = 59, colour_prompt = 11;

    void ChooseColour()
    {
        uint8_t prompt[256];
        get_ind_string(prompt, interface_texts, colour_prompt);
        uint32_t chosen = 0;
        if (pick_color_dialog(m_attributes.color & 0xFFFFFF, chosen, prompt))
            m_attributes.color = 0xFF000000 | chosen;
        DrawDialog(Dialog());
    }

    void DrawItem(int16_t item) override
    {
        Rect place = {};
        GetDialogItem(Dialog(), item, nullptr, nullptr, &place);
        rgb_fore_color(theme::border & 0xFFFFFF);
        FrameRect(&place);
        MacInsetRect(&place, 1, 1);
        rgb_fore_color(m_attributes.color & 0xFFFFFF);
        PaintRect(&place);
        rgb_fore_color(0);
    }

    const int16_t m_opacity_item, m_colour_item;

protected:
    ChannelAttributes m_attributes;

private:
    Fixed m_opacity;
    DialogSlider m_slider{Dialog(),  m_opacity_item,      {0, one, one / 100},
                          m_opacity, slider_text_percent, w_to_utf8(indexed_text_w(slider_titles, opacity_title))};
};

class ChannelAttributesDialog : public OverlayDialog
{
public:
    explicit ChannelAttributesDialog(const ChannelAttributes& start) : OverlayDialog(dialog_id, 5, 7, start)
    {
        if (!IsOpen())
            return;
        uint8_t text[256];
        wstring_to_pstring(start.name.GetWide(), text);
        SetItemText(name_item, text);
        SelectDialogItemText(Dialog(), name_item, 0, whole_text);
        ShowPolarity();
    }

private:
    static constexpr int16_t dialog_id = 523, name_item = 4, protected_item = 9, selected_item = 10;

    void ShowPolarity()
    {
        SetControlValue(protected_item, !m_attributes.view_masked);
        SetControlValue(selected_item, m_attributes.view_masked);
    }

    Request ItemHit(int16_t item, const EventRecord& event) override
    {
        if (item != protected_item && item != selected_item)
            return OverlayDialog::ItemHit(item, event);
        m_attributes.view_masked = item == selected_item;
        ShowPolarity();
        return Request::GoOn;
    }

    bool Accept() override
    {
        uint8_t text[256];
        GetItemText(name_item, text);
        const std::wstring name = pstring_to_wstring(text);
        if (name.empty() || !check_name_length(name))
            return false;
        m_attributes.name = name;
        return true;
    }
};

constexpr int16_t mask_options_dialog = 524;

std::wstring new_channel_text()
{
    constexpr int16_t new_channel = 236;
    return indexed_text_w(interface_texts, new_channel);
}

std::wstring transparency_name(const cruiser& of)
{
    constexpr int16_t layer_transparency = 196;
    std::wstring text = indexed_text_w(interface_texts, layer_transparency);
    if (const size_t place = text.find(L"%s"); place != std::wstring::npos)
        text.replace(place, 2, of.name.GetWide());
    return text;
}

} // namespace

void load_selection_dialog(canvas& document)
{
    ChannelMenu sources;
    layer* const current = as_painted_layer(document.current_layer);
    if (current)
        sources.Add(transparency_name(*current));
    sources.AddChannels(document);
    if (sources.IsEmpty())
        return;
    OperationDialog dialog(load_dialog, sources);
    if (!dialog.IsOpen() || !dialog.RunModal())
        return;
    if (channel_item* const channel = dialog.Channel())
        load_selection_from_channel(&document, channel, dialog.Operation());
    else
        load_selection_from_layer(&document, current, dialog.Operation());
}

void save_selection_dialog(canvas& document)
{
    ChannelMenu destinations;
    destinations.Add(new_channel_text());
    destinations.AddChannels(document);
    SaveSelectionDialog dialog(destinations);
    if (dialog.IsOpen() && dialog.RunModal())
        save_selection_to_channel(dialog.Channel(), dialog.Name(), &document, dialog.Operation());
}

void copy_mask_dialog(canvas& document)
{
    if (!document.current_channel_item)
        return;
    ChannelMenu destinations;
    destinations.Add(new_channel_text());
    destinations.AddChannels(document);
    CopyChannelDialog dialog(destinations);
    if (dialog.IsOpen() && dialog.RunModal())
        copy_channel(document, dialog.Destination());
}

void edit_channel_item_attributes(canvas& document, channel_item* item)
{
    if (!item || !item->channel || item->kind == ChannelKind::LayerMask)
        return;
    ChannelAttributesDialog dialog(attributes_of(*item));
    if (dialog.IsOpen() && dialog.RunModal())
        set_channel_attributes(document, *item, dialog.Attributes());
}

void edit_current_channel_attributes(canvas& document)
{
    edit_channel_item_attributes(document, document.current_channel_item);
}

void layer_mask_options_command(canvas& document)
{
    channel_item* const mask = find_channel_item(document, ChannelKind::LayerMask, 1);
    if (!mask)
        return;
    OverlayDialog dialog(mask_options_dialog, 3, 5, attributes_of(*mask));
    if (dialog.IsOpen() && dialog.RunModal())
        set_channel_attributes(document, *mask, dialog.Attributes());
}
