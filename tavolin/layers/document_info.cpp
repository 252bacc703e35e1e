#include "tavolin/layers/document_info.h"

#include "platform/toolbox/dialogs.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/document/canvas.h"
#include "tavolin/undo/document_change.h"

namespace
{

constexpr int16_t whole_text = 32767;

class DocumentInfoDialog : public CDialogHandler
{
public:
    explicit DocumentInfoDialog(canvas& document)
        : CDialogHandler({.dialog = 1002}), m_document(document), m_links(document.flags & default_link)
    {
        if (!IsOpen())
            return;
        SetItemText(kLink, document.link_url.GetWide());
        SetItemText(kPath, (document.from_file ? document.GetFilePath() : document.file_name).GetWide());
        SetControlValue(kIsDefault, m_links);
        SelectDialogItemText(Dialog(), kLink, 0, whole_text);
    }

private:
    enum : int16_t { kLink = 3, kPath, kIsDefault };
    static constexpr uint32_t default_link = cruiser_flag::link_rectangle;

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item == kIsDefault)
            SetControlValue(kIsDefault, m_links = !m_links);
        return Request::GoOn;
    }

    bool Accept() override
    {
        m_document.link_url = GetItemText(kLink);
        m_document.flags = m_links ? m_document.flags | default_link : m_document.flags & ~default_link;
        tell_document_changed(m_document);
        return true;
    }

    canvas& m_document;
    bool m_links;
};

} // namespace

void document_info_dialog()
{
    canvas* const document = current_document();
    if (!document)
        return;
    DocumentInfoDialog dialog(*document);
    if (dialog.IsOpen())
        dialog.RunModal();
}
