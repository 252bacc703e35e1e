#include "tavolin/io/print/email.h"

#include "platform/windows/services.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/popup_control.h"
#include "tavolin/base/files/file_paths.h"
#include "tavolin/base/files/file_type_table.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/document/canvas.h"
#include "tavolin/io/document_identity.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/formats/jpeg_options.h"
#include "tavolin/io/save_by_type.h"

#include <algorithm>

namespace
{

// The name that a user typed, as that of a file in the folder where it is put.
std::wstring plain_file_name(std::wstring name)
{
    std::ranges::replace_if(
        name, [](wchar_t letter) { return letter < L' ' || letter == L'/'; }, L'-');
    const bool says_nothing = name.find_first_not_of(L". ") == std::wstring::npos;
    return says_nothing ? L"Picture" : name;
}

class EmailDialog : public CDialogHandler
{
public:
    explicit EmailDialog(EmailAttachment& attachment) : CDialogHandler({.dialog = dialog_id}), m_attachment(attachment)
    {
        if (!IsOpen())
            return;
        uint8_t name[256];
        TNxStringUTF8(attachment.name).ToPPtr(name);
        SetItemText(kName, name);
        ShowType();
    }

private:
    static constexpr int16_t dialog_id = 1631, quality_menu = 1631;
    enum Item : int16_t { kName = 3, kFirstType = 4, kLastType = 6, kQuality = 7 };
    static constexpr file_type_id types[] = {file_type_id::png, file_type_id::jpeg, file_type_id::tiff};

    void ShowType()
    {
        for (int16_t item = kFirstType; item <= kLastType; item++)
            SetControlValue(item, types[item - kFirstType] == m_attachment.type);
        m_quality.Enable(m_attachment.type == file_type_id::jpeg);
    }

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item >= kFirstType && item <= kLastType)
            m_attachment.type = types[item - kFirstType];
        if (item == kQuality)
            m_quality.TrackClick();
        ShowType();
        return Request::GoOn;
    }

    bool Accept() override
    {
        uint8_t name[256];
        GetItemText(kName, name);
        m_attachment.name = TNxStringUTF8(name);
        return true;
    }

    EmailAttachment& m_attachment;
    PopupControl m_quality{Dialog(), kQuality, quality_menu, m_attachment.quality};
};

} // namespace

// The mail program may read the copy when it likes, so that stays until this one ends.
bool save_copy_and_mail(canvas& document, const EmailAttachment& attachment, const std::function<void()>& failed)
{
    const TNxStringUTF8 folder = make_temp_folder_path();
    if (folder.Length() == 0)
        return false;
    const TNxStringUTF8 name = plain_file_name(attachment.name) + TNxStringUTF8(file_format_extension(attachment.type));
    {
        const FormerIdentity own(document);
        document.SetFolder(folder);
        document.SetFileName(name);
        DocumentSaveFormat& format = save_format_of(document);
        format.SetType(attachment.type);
        format.jpeg = jpeg_options();
        format.jpeg->quality = jpeg_qualities()[size_t(attachment.quality - 1)].value;
        if (save_document_by_type(&document, {.keep_alpha = format.keep_alpha, .ask = false}) != SaveResult::Saved)
            return false;
    }
    return compose_mail(name, {}, {folder + name}, failed);
}

void send_current_picture_by_email()
{
    static EmailAttachment last;
    canvas* const document = current_document();
    if (!document)
        return;
    EmailAttachment attachment = last;
    TNxStringUTF8 own_name = document->file_name.Length() > 0 ? document->file_name : document->name;
    own_name.RemoveExtension();
    attachment.name = own_name;
    {
        EmailDialog dialog(attachment);
        if (!dialog.IsOpen() || !dialog.RunModal())
            return;
    }
    last = attachment;
    const auto tell = [] { message_box_by_key("Email Not Sent"); };
    if (!save_copy_and_mail(*document, attachment, tell))
        tell();
}
