#include "tavolin/upcalls/carried_objects.h"

#include "tavolin/colour/document_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/save_format.h"
#include "tavolin/io/document_opening.h"
#include "tavolin/io/packed_objects.h"
#include "tavolin/scripts/carried_files.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_storage.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/ended_pictures.h"

#include <algorithm>
#include <filesystem>
#include <optional>
#include <span>

namespace
{

// Its file is smaller than a native document.
bool is_as_in_file(canvas& document)
{
    const std::string path = document.GetFilePath().GetUTF8();
    std::error_code error;
    return document.from_file && !document.modified && !document.frame_of && !colours_of(document).WasChangedOnOpen() &&
           !colours_of(document).WasInInks() && told_picture_name(document) == document.file_name.GetUTF8() &&
           std::filesystem::is_regular_file(path, error) && !save_format_of(document).file.WasChangedByOthers(path);
}

std::string bytes_of(canvas& document)
{
    if (!is_as_in_file(document))
        return pack_document(document);
    return bytes_to_carry(document.GetFilePath().GetUTF8()).value_or(std::string());
}

// Scripts name a picture, and no place for its file.
std::string without_folders(std::string name)
{
    std::ranges::replace(name, '/', '-');
    return name;
}

canvas* read_brought(const std::string& name)
{
    if (const std::shared_ptr<const std::string> packed = brought_file(brought_as::document + name))
        return unpack_document(packed);
    DocumentOpening request;
    request.path = without_folders(name);
    request.contents = brought_file(brought_as::file_of_document + name);
    request.library_item = true;
    request.reading.report = false;
    canvas* const document = request.contents ? open_document_dialog(request) : nullptr;
    // It has come as it was in its file, so it had no other profile than the one there.
    if (document && colours_of(*document).WasChangedOnOpen()) {
        colours_of(*document).SetUntagged(true);
        colours_of(*document).SetManaged(false);
    }
    return document;
}

} // namespace

void carry_document(canvas& document)
{
    std::optional<std::string> bytes; // only where they are needed
    record_with([&](ScriptSession& session) {
        if (!brings_what_it_uses(session) || !session.storage->known_pictures.insert(&document).second)
            return;
        const char* const kind = is_as_in_file(document) ? brought_as::file_of_document : brought_as::document;
        if (!bytes)
            bytes = bytes_of(document);
        carry_bytes(session, kind + told_picture_name(document), *bytes);
    });
}

void forget_carried_document(const canvas* released)
{
    for (ScriptSession* const session : writing_sessions())
        session->storage->known_pictures.erase(released);
}

canvas* open_brought_document(const std::string& name)
{
    canvas* const document = read_brought(name);
    if (!document)
        return nullptr;
    document->SetFileName(without_folders(name));
    carry_document(*document); // what is recorded now needs it, too
    return open_document_window(document) ? document : nullptr;
}
