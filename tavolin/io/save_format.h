#pragma once

#include "nxcore/strings/wide_string.h"
#include "tavolin/io/file_types.h"

struct canvas;

// The type of file that a document is saved as unless the user says otherwise: that of its file, or of new documents
// the program's default.
struct DocumentSaveFormat {
    DocumentSaveFormat();

    void SetType(file_type_id type) { format = type; }
    TNxStringUTF8 GetExtension() const; // ".rif"

    file_type_id format;
};

// Made when it is first asked for.
DocumentSaveFormat& save_format_of(canvas& document);
