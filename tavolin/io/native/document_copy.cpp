#include "tavolin/document/canvas.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/document_writers.h"

#include <sstream>

canvas* canvas::Duplicate()
{
    DocumentWriteOptions options;
    options.with_preview = false;
    std::stringstream file;
    if (write_riff_document(file, *this, options) != SaveResult::Saved)
        return nullptr;
    file.seekg(0);
    return read_riff_document(file, "", {});
}
