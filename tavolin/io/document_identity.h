#pragma once

#include "tavolin/document/canvas.h"
#include "tavolin/document/save_format.h"

// Under what name and in which form a document is saved.
struct document_identity {
    explicit document_identity(canvas& document)
        : format(save_format_of(document).format),
          name(document.file_name),
          folder(document.GetFolder()),
          m_former(save_format_of(document))
    {
    }

    void GiveTo(canvas& document) const
    {
        save_format_of(document).SetType(format);
        document.SetFileName(name);
        document.SetFolder(folder);
    }

    // To the document that it is from, with what the painter chose for that type: Save doesn't ask for it again.
    void GiveBackTo(canvas& document) const
    {
        document.SetFileName(name);
        document.SetFolder(folder);
        save_format_of(document) = m_former;
    }

    file_type_id format;
    TNxStringUTF8 name;
    TNxStringUTF8 folder;

private:
    DocumentSaveFormat m_former;
};
