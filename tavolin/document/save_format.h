#pragma once

#include "nxcore/strings/wide_string.h"
#include "platform/drawing/jpeg_codec.h"
#include "tavolin/base/files/eps_options.h"
#include "tavolin/base/files/file_types.h"
#include "tavolin/base/files/gif_options.h"
#include "tavolin/base/files/known_file.h"

#include <cstdint>
#include <optional>
#include <vector>

struct canvas;

// The type of file that a document is saved as unless the user says otherwise: that of its file, or of new documents
// the program's default.
struct DocumentSaveFormat {
    DocumentSaveFormat();

    void SetType(file_type_id type);
    // Unless the painter says otherwise. Where other programs take a channel for what is to be seen of the picture,
    // only one stays that came from such a file.
    bool KeepsAlphaAs(file_type_id type) const;
    TNxStringUTF8 GetExtension() const; // ".rif"

    file_type_id format;
    TNxStringUTF8 book_page;         // the number of the sketchbook's page that it is; empty: a document of its own
    uint32_t book_page_checksum = 0; // of what the book had there when the page was last read or stored

    // What the user chose when the document was last saved. Save does the same again; a type that is set anew asks.
    std::optional<GifExportOptions> gif;
    std::optional<JpegSettings> jpeg;
    std::optional<EpsExportOptions> eps;
    bool keep_alpha;
    bool came_see_through = false; // from a GIF file, which is proposed to be transparent again

    bool lacks_paint = false; // its PSD file has the look of the layers alone

    KnownFile file;               // that the document was last read from or written to
    bool file_holds_more = false; // than the document: further pictures, finer colours, other inks, unknown layers
};

// Made when it is first asked for.
DocumentSaveFormat& save_format_of(canvas& document);
