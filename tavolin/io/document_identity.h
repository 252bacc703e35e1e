#pragma once

#include "tavolin/document/canvas.h"
#include "tavolin/io/save_format.h"

// Under what name and in which form a document is saved.
struct document_identity {
    explicit document_identity(canvas& document)
        : format(save_format_of(document).format), name(document.file_name), folder(document.GetFolder())
    {
    }

    void GiveTo(canvas& document) const
    {
        save_format_of(document).SetType(format);
        document.SetFileName(name);
        document.SetFolder(folder);
    }

    file_type_id format;
    TNxStringUTF8 name;
    TNxStringUTF8 folder;
};
