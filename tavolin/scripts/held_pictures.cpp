#include "tavolin/scripts/held_pictures.h"

#include "nxcore/strings/characters.h"
#include "nxcore/strings/wide_string.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/scripts/carried_files.h"
#include "tavolin/scripts/painters_scripts.h"
#include "tavolin/scripts/script_storage.h"

#include <algorithm>
#include <filesystem>
#include <optional>
#include <vector>

namespace
{

constexpr uint16_t portfolio_image = 170;

// Nothing for what belongs to the painting itself.
std::optional<std::string> painters_name(const std::string& brought)
{
    if (brought.starts_with(brought_as::layer) || brought.starts_with(brought_as::profile))
        return {};
    if (brought.starts_with(brought_as::copy))
        return w_to_utf8(StringTable::Instance().Lookup(L"Message Boxes", L"Copied Before"));
    for (const std::string document : {brought_as::document, brought_as::file_of_document})
        if (brought.starts_with(document))
            return brought.substr(document.size());
    if (brought.starts_with(brought_as::group)) {
        const size_t begin = std::size(brought_as::group) - 1, place = brought.rfind(' ', brought.rfind(' ') - 1);
        return brought.substr(begin, place - begin);
    }
    return std::filesystem::path(brought).filename();
}

// Reads the whole record. False: it is damaged.
bool read_picture(ScriptSession& script, const ScriptRecordHeader& header, std::optional<std::string>& picture)
{
    std::string library, name;
    if (header.opcode == control_short_opcode && (header.word2 & 0xFF) == carried_file_control) {
        int32_t at = 0; // of this part of the file
        if (!session_get_text(script, name) || !session_get_long(script, at))
            return false;
        if (at == 0)
            picture = painters_name(name);
        return script.storage->Skip(header.PayloadSize() - pstring_size(name) - int32_t(sizeof at));
    }
    if (header.opcode == portfolio_image) {
        int16_t names = 0; // bytes
        if (!session_get_short(script, names) || !session_get_text(script, library) || !session_get_text(script, name))
            return false;
        const int32_t size = header.PayloadSize() - names - int32_t(sizeof names);
        if (size > 0) // else everybody has it
            picture = name;
        return script.storage->Skip(size);
    }
    return session_skip_record(script, header);
}

} // namespace

std::string pictures_in_script(ScriptSession& script)
{
    constexpr size_t most = 160, longest_name = 60;
    std::vector<std::string> told;
    std::string text;
    ScriptRecordHeader header;
    std::optional<std::string> picture;
    while (session_get_header(script, header) == ScriptRead::Done && read_picture(script, header, picture)) {
        if (!picture || std::ranges::find(told, *picture) != told.end())
            continue;
        if (text.size() > most)
            return text + ", ...";
        text += (text.empty() ? "" : ", ") + std::string(cut_to_bytes(*picture, longest_name));
        told.push_back(*std::exchange(picture, {}));
    }
    return text;
}

std::string pictures_in_script(const StoredScript& script)
{
    const std::unique_ptr<ScriptSession> session = open_script(script);
    return session ? pictures_in_script(*session) : std::string();
}
