#include "tavolin/document/save_format.h"

#include "tavolin/base/content/application_defaults.h"
#include "tavolin/base/files/file_type_table.h"
#include "tavolin/document/canvas.h"

namespace
{

bool channel_may_hide_picture(file_type_id type)
{
    return type == file_type_id::tiff || type == file_type_id::targa;
}

} // namespace

DocumentSaveFormat::DocumentSaveFormat()
    : format(file_format_from_ostype(type_of_file_name(ApplicationDefaults::Instance().GetString("file-format"))))
{
    if (format == file_type_id::unknown)
        format = file_type_id::riff;
    keep_alpha = !channel_may_hide_picture(format);
}

void DocumentSaveFormat::SetType(file_type_id type)
{
    keep_alpha = KeepsAlphaAs(type);
    format = type;
    gif.reset();
    jpeg.reset();
    eps.reset();
}

bool DocumentSaveFormat::KeepsAlphaAs(file_type_id type) const
{
    return !channel_may_hide_picture(type) || (channel_may_hide_picture(format) && keep_alpha);
}

TNxStringUTF8 DocumentSaveFormat::GetExtension() const
{
    return file_format_extension(format);
}

DocumentSaveFormat& save_format_of(canvas& document)
{
    if (!document.save_format)
        document.save_format = std::make_shared<DocumentSaveFormat>();
    return *document.save_format;
}
