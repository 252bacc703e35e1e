#include "tavolin/base/dialogs/name_entry.h"

#include "nxcore/strings/wide_string.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/texts/delimited_values.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/pascal_strings.h"

namespace
{

constexpr int16_t messages = 1, labels = 400; // string lists
constexpr int16_t untitled = 6, name_is_too_long = 596;
constexpr int16_t name_dialog = 519;

class NameDialog : public CDialogHandler
{
public:
    NameDialog(const std::string& start, int16_t dialog, size_t most) : CDialogHandler({.dialog = dialog}), m_most(most)
    {
        if (IsOpen())
            Propose(start);
    }

    // The title, and behind it the text beside the name.
    void SetLabels(int16_t first)
    {
        uint8_t text[256];
        get_ind_string(text, labels, first);
        SetWTitle(Dialog(), text);
        get_ind_string(text, labels, int16_t(first + 1));
        SetItemText(label_item, text);
    }

    std::string name;

private:
    static constexpr int16_t accept_button = 1, name_item = 3, label_item = 4;

    void Propose(const std::string& start)
    {
        constexpr int16_t end_of_text = 32767;
        uint8_t text[256];
        if (start.empty())
            get_ind_string(text, messages, untitled);
        else
            string_to_pstring(start, text);
        SetItemText(name_item, text);
        SelectDialogItemText(Dialog(), name_item, 0, end_of_text);
    }

    std::string Entered() const
    {
        uint8_t text[256];
        GetItemText(name_item, text);
        return entered_name(text);
    }

    void Idle(const EventRecord&) override
    {
        const bool usable = !Entered().empty();
        if (usable != m_accept_enabled)
            EnableControl(accept_button, usable);
        m_accept_enabled = usable;
    }

    bool Accept() override
    {
        name = Entered();
        if (name.empty() || check_name_length(utf8_to_w(name), m_most))
            return !name.empty();
        Propose({});
        return false;
    }

    const size_t m_most; // characters
};

} // namespace

std::string entered_name(ConstPascal text)
{
    std::string name = pstring_to_string(text);
    trim_spaces(name);
    return name;
}

bool check_name_length(const std::wstring& name, size_t most)
{
    if (name.size() <= most)
        return true;
    std::wstring message;
    get_ind_string_w(message, messages, name_is_too_long);
    if (const size_t place = message.find(L"%d"); place != std::wstring::npos)
        message.replace(place, 2, std::to_wstring(most));
    show_message_box(message);
    return false;
}

std::optional<std::string> name_entry_dialog(const std::string& name, NameKind kind)
{
    const bool is_short = kind == NameKind::Short;
    NameDialog dialog(name, name_dialog, is_short ? short_name_length : long_name_length);
    if (dialog.IsOpen())
        dialog.SetLabels(is_short ? 89 : 91);
    return dialog.RunModal() ? std::optional(dialog.name) : std::nullopt;
}

std::optional<std::string> ask_item_name(const std::string& proposed,
                                         const std::function<bool(const std::string&)>& is_taken,
                                         const std::string& question)
{
    std::optional<std::string> name = name_entry_dialog(proposed, NameKind::Short);
    while (name && is_taken(*name) && message_box_by_key(question, MessageBoxType::NoYes) != 2)
        name = name_entry_dialog(*name, NameKind::Short);
    return name;
}

std::optional<std::string> name_entry_dialog(const std::string& name, int16_t dialog)
{
    NameDialog entry(name, dialog, short_name_length);
    return entry.RunModal() ? std::optional(entry.name) : std::nullopt;
}
