#include "tavolin/sketchbook/page_dialogs.h"

#include "nxcore/strings/wide_string.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/number_items.h"
#include "tavolin/base/files/file_dialogs.h"
#include "tavolin/base/files/file_messages.h"
#include "tavolin/base/files/file_type_table.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/number_labels.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/sketchbook/page_settings.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <map>

namespace Drafton
{

namespace
{

constexpr int16_t new_page_dialog = 1260, new_sketchbook = 1261;
constexpr int16_t whole_text = 32767;

class PageDialog : public CDialogHandler
{
public:
    PageDialog(int16_t dialog, NewPageBookDialogData& data) : CDialogHandler({.dialog = dialog}), m_data(data)
    {
        if (!IsOpen())
            return;
        ShowValues();
        SelectDialogItemText(Dialog(), kWidth, 0, whole_text);
    }

protected:
    enum Item : int16_t {
        kWidth = 3,
        kHeight = 4,
        kResolution = 5,
        kPixels = 6, // the units follow in the order of their numbers
        kCentimetres = 8,
        kPerInch = 9,
        kPerCentimetre = 10,
        kName = 11,
        kChoose = 12,
        kLocation = 13,
    };

    std::string Text(int16_t item) const
    {
        uint8_t text[256];
        GetItemText(item, text);
        return pstring_to_string(text);
    }
    void ShowText(int16_t item, const std::string& text)
    {
        uint8_t stored[256];
        string_to_pstring(text, stored);
        SetItemText(item, stored);
    }

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item >= kPixels && item <= kPerCentimetre && ReadValues()) {
            if (item <= kCentimetres)
                m_data.dimension_unit.SetValue(int16_t(item - kPixels));
            else
                m_data.resolution_unit.SetValue(int16_t(item - kPerInch));
            ShowValues();
        }
        return Request::GoOn;
    }

    bool Accept() override { return ReadValues(); }

private:
    struct Field {
        NewPageBookDialogData::Fixed* value;
        Framework::MaskedEditDataFormatter* format;
    };
    Field FieldOf(int16_t item)
    {
        const auto numbers = [](const NewPageBookDialogData::Format& format) {
            return dynamic_cast<Framework::MaskedEditDataFormatter*>(format.GetValue());
        };
        if (item == kResolution)
            return {&m_data.resolution, numbers(m_data.resolution_format)};
        return {item == kWidth ? &m_data.width : &m_data.height, numbers(m_data.size_format)};
    }

    void ShowValues()
    {
        for (const int16_t item : {kWidth, kHeight, kResolution}) {
            const Field field = FieldOf(item);
            std::string text = w_to_utf8(field.format->Format(*field.value));
            localize_decimal_point(text);
            ShowText(item, m_shown[item] = text);
        }
        for (int16_t item = kPixels; item <= kCentimetres; ++item)
            SetControlValue(item, item - kPixels == m_data.dimension_unit.GetValue());
        for (int16_t item = kPerInch; item <= kPerCentimetre; ++item)
            SetControlValue(item, item - kPerInch == m_data.resolution_unit.GetValue());
    }

    // A field that nobody touched keeps what it rounds. The resolution is first: lengths go by it.
    bool ReadValues()
    {
        for (const int16_t item : {kResolution, kWidth, kHeight}) {
            const std::string text = Text(item);
            if (text == m_shown[item])
                continue;
            const Field field = FieldOf(item);
            double number = 0;
            if (!get_item_real_checked(ItemHandle(item), number, field.format->Minimum(), field.format->Maximum(),
                                       true)) {
                SelectDialogItemText(Dialog(), item, 0, whole_text);
                return false;
            }
            field.format->Parse(std::to_wstring(number), *field.value);
            m_shown[item] = text;
        }
        return true;
    }

    NewPageBookDialogData& m_data;
    std::map<int16_t, std::string> m_shown;
};

class SketchbookDialog : public PageDialog
{
public:
    explicit SketchbookDialog(NewPageBookDialogData& data) : PageDialog(new_sketchbook, data), m_data(data)
    {
        if (!IsOpen())
            return;
        ShowPlace();
        SelectDialogItemText(Dialog(), kName, 0, whole_text);
    }

private:
    void ShowPlace()
    {
        constexpr uint32_t longest = 44;
        ShowText(kName, w_to_utf8(m_data.name.GetValue()));
        ShowText(kLocation, shorten_middle(m_data.save_location.GetValue(), longest));
    }

    void ChoosePlace()
    {
        FileChoice choice;
        choice.types = {sketchbook_type};
        choice.type = sketchbook_type;
        choice.title = StringTable::Instance().Lookup(L"SaveOpen Dialog", L"Save SketchBook Title");
        choice.name = utf8_to_w(Text(kName)) + sketchbook_extension();
        if (!choose_file_to_save(choice, dialog_location("SketchbookSaveAs")))
            return;
        if (choice.name.ends_with(sketchbook_extension()))
            choice.name.resize(choice.name.size() - sketchbook_extension().size());
        m_data.name.SetValue(choice.name);
        m_data.save_location.SetValue(choice.folder);
        ShowPlace();
    }

    Request ItemHit(int16_t item, const EventRecord& event) override
    {
        if (item != kChoose)
            return PageDialog::ItemHit(item, event);
        ChoosePlace();
        return Request::GoOn;
    }

    bool Accept() override
    {
        const TNxStringUTF8 name = Text(kName);
        if (name.Length() == 0 || !name.IsFolderNameCompliant()) {
            SelectDialogItemText(Dialog(), kName, 0, whole_text);
            return false;
        }
        m_data.name.SetValue(name);
        return PageDialog::Accept();
    }

    NewPageBookDialogData& m_data;
};

} // namespace

bool run_new_page_dialog(NewPageBookDialogData& data)
{
    return PageDialog(new_page_dialog, data).RunModal();
}

bool run_new_sketchbook_dialog(NewPageBookDialogData& data)
{
    return SketchbookDialog(data).RunModal();
}

} // namespace Drafton
