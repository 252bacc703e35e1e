#pragma once

#include "tavolin/document/canvas.h"
#include "tavolin/document/save_format.h"
#include "tavolin/undo/memory_shortage.h"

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

// What a document that is saved as another one goes back to at the end, also where memory runs out, unless it stays
// what it became.
struct FormerIdentity {
    explicit FormerIdentity(canvas& changed) : document(changed), identity(changed) {}
    ~FormerIdentity()
    {
        if (!returns)
            return;
        document.from_file = from_file;
        document.uncompressed = uncompressed;
        document.follow_last_format = follow_last_format;
        show_within_memory([this] { identity.GiveBackTo(document); });
    }
    FormerIdentity(const FormerIdentity&) = delete;
    FormerIdentity& operator=(const FormerIdentity&) = delete;

    canvas& document;
    const document_identity identity;
    const bool from_file = document.from_file;
    const bool uncompressed = document.uncompressed;
    const bool follow_last_format = document.follow_last_format;
    bool returns = true;
};
