#include "tavolin/scripts/script_session.h"

#include "nxcore/strings/characters.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/resources.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/scripts/script_library.h"
#include "tavolin/scripts/script_storage.h"
#include "tavolin/scripts/script_values.h"
#include "tavolin/upcalls/scripted_work.h"

namespace
{

constexpr size_t longest_text = 255;

std::vector<ScriptSession*>& open_for_writing()
{
    static std::vector<ScriptSession*> sessions;
    return sessions;
}

ResourceScriptStorage::Place script_place_in(const std::shared_ptr<ScriptResourceFile>& file)
{
    return {file ? file->Number() : int16_t(-1), 'RECS', 'RECC', file};
}

ResourceScriptStorage::Place resource_place(ScriptContent content)
{
    if (content == ScriptContent::Look)
        return {look_library_refnum(), 'BLKS', 'BLKC'};
    return script_place_in(current_script_place().file);
}

int16_t next_script_id(const ResourceScriptStorage::Place& place, ScriptContent content)
{
    const int16_t saved = CurResFile();
    const bool loading = ResLoad();
    UseResFile(place.file);
    SetResLoad(false);
    int16_t highest = content == ScriptContent::Script ? -1 : 0;
    for (const OSType type : {place.first_type, place.page_type}) {
        for (int16_t i = CountResources(type); i > 0; --i) {
            int16_t id = -1;
            GetResInfo(Get1IndResource(type, i), &id, nullptr, nullptr);
            highest = std::max(highest, id);
        }
    }
    SetResLoad(loading);
    UseResFile(saved);
    return int16_t(highest + 1);
}

std::unique_ptr<ScriptStorage> new_storage(ScriptStorageKind kind, ScriptContent content)
{
    if (kind == ScriptStorageKind::Memory)
        return std::make_unique<MemoryScriptStorage>();
    if (kind == ScriptStorageKind::Library)
        return new_library_script();
    const ResourceScriptStorage::Place place = resource_place(content);
    if (place.file == -1)
        return nullptr;
    return std::make_unique<ResourceScriptStorage>(place, next_script_id(place, content));
}

bool is_valid(const ScriptRecordHeader& header)
{
    return header.opcode < script_opcode_count && header.length >= 8 && header.length <= 0xFFFFFF &&
           header.length % 2 == 0;
}

// Older scripts have headers of four bytes. Their third and fourth byte hold a length, which is never 0; in
// a script of today they are 0, since its first record is no control.
bool has_older_layout(std::span<const uint8_t> page)
{
    if (page.size() < 8 || page[0] == 0)
        return false;
    ScriptRecordHeader header;
    decode_script_value(page.first(8), &header, 8, ScriptValueType::Header);
    constexpr uint16_t marks_of_lists = 0xC000;
    return !is_valid(header) || (header.word2 & ~marks_of_lists) != 0;
}

// The records of two commands tell a wrong length, in all scripts that there are.
int32_t true_record_length(const ScriptRecordHeader& header)
{
    constexpr uint16_t mask_attributes = 290, image_processor = 304;
    switch (header.opcode) {
    case mask_attributes:
        return header.length + 2;
    case image_processor:
        return 30; // though it says 32
    default:
        return header.length;
    }
}

ScriptRead get_older_header(ScriptSession& session, ScriptRecordHeader& header)
{
    std::array<uint8_t, 4> stored;
    if (!session.storage->Read(stored))
        return ScriptRead::End;
    int32_t length = stored[2] << 8 | stored[3];
    if (length == 0xFFFF && !session_get_long(session, length))
        return ScriptRead::End;
    header = {stored[0], stored[1], length > 0xFFFFFF ? -1 : length + 4};
    return ScriptRead::Done;
}

} // namespace

std::unique_ptr<ScriptStorage> new_resource_script(const std::shared_ptr<ScriptResourceFile>& file)
{
    const ResourceScriptStorage::Place place = script_place_in(file);
    return std::make_unique<ResourceScriptStorage>(place, next_script_id(place, ScriptContent::Script));
}

const std::vector<ScriptSession*>& writing_sessions()
{
    return open_for_writing();
}

ScriptSession::ScriptSession(ScriptStorageKind storage_kind, std::unique_ptr<ScriptStorage> where)
    : kind(storage_kind), storage(std::move(where))
{
}

ScriptSession::~ScriptSession()
{
    std::erase(open_for_writing(), this);
}

std::unique_ptr<ScriptSession> session_create(ScriptStorageKind kind, ScriptContent content)
{
    std::unique_ptr<ScriptStorage> storage = new_storage(kind, content);
    if (!storage)
        return nullptr;
    auto session = std::make_unique<ScriptSession>(kind, std::move(storage));
    session->content = content;
    session->recording = true;
    open_for_writing().push_back(session.get());
    return session;
}

namespace
{

std::unique_ptr<ScriptSession> open_resources(const ResourceScriptStorage::Place& place, int16_t id)
{
    auto storage = ResourceScriptStorage::Open(place, id);
    if (!storage)
        return nullptr;
    const bool older_layout = has_older_layout(storage->CurrentPage());
    auto session = std::make_unique<ScriptSession>(ScriptStorageKind::Resources, std::move(storage));
    session->older_layout = older_layout;
    return session;
}

} // namespace

std::unique_ptr<ScriptSession> session_open(const StoredScript& script)
{
    if (!script.Exists())
        return nullptr;
    if (!script.place.library)
        return open_resources(script_place_in(script.place.file), int16_t(script.id));
    return std::make_unique<ScriptSession>(ScriptStorageKind::Library, script.place.library->Read(script.id));
}

std::unique_ptr<ScriptSession> session_open_look(int16_t id)
{
    std::unique_ptr<ScriptSession> session = open_resources(resource_place(ScriptContent::Look), id);
    if (session)
        session->content = ScriptContent::Look;
    return session;
}

std::unique_ptr<ScriptSession> session_open_live(ScriptSession& written)
{
    std::unique_ptr<ScriptStorage> storage = open_live_library_script(*written.storage);
    return storage ? std::make_unique<ScriptSession>(written.kind, std::move(storage)) : nullptr;
}

std::unique_ptr<ScriptSession> session_reopen(const ScriptSession& written)
{
    const auto* memory = dynamic_cast<const MemoryScriptStorage*>(written.storage.get());
    if (!memory)
        return nullptr;
    return std::make_unique<ScriptSession>(written.kind, std::make_unique<MemoryScriptStorage>(memory->Bytes()));
}

void session_put_bytes(ScriptSession& session, const void* data, int32_t byte_count, ScriptValueType type)
{
    if (session.write_failed || byte_count <= 0)
        return;
    if (type == ScriptValueType::Bytes) { // pictures are large
        session.write_failed = !session.storage->Write({static_cast<const uint8_t*>(data), size_t(byte_count)});
        return;
    }
    std::vector<uint8_t> stored(size_t(stored_size(byte_count, type)));
    encode_script_value(data, byte_count, type, stored);
    session.write_failed = !session.storage->Write(stored);
}

void session_put_short(ScriptSession& session, int16_t value)
{
    session_put_bytes(session, &value, sizeof value, ScriptValueType::Shorts);
}

void session_put_long(ScriptSession& session, int32_t value)
{
    session_put_bytes(session, &value, sizeof value, ScriptValueType::Longs);
}

void session_put_double(ScriptSession& session, double value)
{
    session_put_bytes(session, &value, sizeof value, ScriptValueType::Double);
}

void session_put_header(ScriptSession& session, const ScriptRecordHeader& header)
{
    session_put_bytes(session, &header, sizeof header, ScriptValueType::Header);
}

void session_put_opcode(ScriptSession& session, uint16_t opcode)
{
    session_put_header(session, {opcode, 0, 8});
}

void session_put_opcode_word(ScriptSession& session, uint16_t opcode, uint16_t word2)
{
    session_put_header(session, {opcode, word2, 8});
}

void session_put_control_long(ScriptSession& session, uint16_t control, int32_t value)
{
    session_put_header(session, {control_long_opcode, control, 12});
    session_put_long(session, value);
}

void session_put_control_short(ScriptSession& session, uint16_t control, int16_t value)
{
    session_put_header(session, {control_short_opcode, control, 10});
    session_put_short(session, value);
}

int32_t pstring_size(const std::string& text)
{
    return (int32_t(cut_to_bytes(text, longest_text).size()) + 2) & ~1;
}

void session_put_text(ScriptSession& session, const std::string& text)
{
    const std::string_view written = cut_to_bytes(text, longest_text);
    std::vector<uint8_t> stored(size_t(pstring_size(text)));
    stored[0] = uint8_t(written.size());
    std::copy(written.begin(), written.end(), stored.begin() + 1);
    session_put_bytes(session, stored.data(), int32_t(stored.size()), ScriptValueType::Bytes);
}

void session_put_pstring(ScriptSession& session, uint16_t opcode, const std::string& text)
{
    session_put_header(session, {opcode, 0, 8 + pstring_size(text)});
    session_put_text(session, text);
}

void session_put_cstring(ScriptSession& session, uint16_t opcode, const std::string& text)
{
    const int32_t size = (int32_t(text.size()) + 2) & ~1;
    std::vector<uint8_t> stored(size_t(size), 0);
    std::copy(text.begin(), text.end(), stored.begin());
    session_put_header(session, {opcode, 0, 8 + size});
    session_put_bytes(session, stored.data(), size, ScriptValueType::Bytes);
}

void session_overwrite_bytes(ScriptSession& session, const void* data, int32_t byte_count, ScriptValueType type)
{
    std::vector<uint8_t> stored(size_t(stored_size(byte_count, type)));
    encode_script_value(data, byte_count, type, stored);
    session.storage->Overwrite(stored);
}

ScriptRead session_get_header(ScriptSession& session, ScriptRecordHeader& header)
{
    if (session.older_layout) {
        const ScriptRead result = get_older_header(session, header);
        if (result != ScriptRead::Done)
            return result;
    } else if (!session_get_bytes(session, &header, sizeof header, ScriptValueType::Header)) {
        return ScriptRead::End;
    }
    if (header.opcode >= script_opcode_count) {
        stop_alert_text("session_get_bytes: bad token type");
        return ScriptRead::BadHeader;
    }
    if (!is_valid(header)) {
        stop_alert_text("session_get_bytes: bad token length");
        return ScriptRead::BadHeader;
    }
    header.length = true_record_length(header);
    return ScriptRead::Done;
}

bool session_get_bytes(ScriptSession& session, void* data, int32_t byte_count, ScriptValueType type)
{
    if (byte_count <= 0)
        return byte_count == 0;
    const int32_t size = stored_size(byte_count, type);
    if (!data)
        return session.storage->Skip(size);
    std::vector<uint8_t> stored(size_t(size), 0);
    const ScriptPosition start = session_tell(session);
    if (!session.storage->Read(stored))
        return false;
    decode_script_value(stored, data, byte_count, type);
    if (session.on_read)
        session.on_read({start, data, byte_count, type, false});
    return true;
}

bool session_get_short(ScriptSession& session, int16_t& value)
{
    return session_get_bytes(session, &value, sizeof value, ScriptValueType::Shorts);
}

bool session_get_long(ScriptSession& session, int32_t& value)
{
    return session_get_bytes(session, &value, sizeof value, ScriptValueType::Longs);
}

bool session_get_double(ScriptSession& session, double& value)
{
    return session_get_bytes(session, &value, sizeof value, ScriptValueType::Double);
}

bool session_get_text(ScriptSession& session, std::string& text)
{
    uint8_t length = 0;
    const ScriptPosition start = session_tell(session);
    if (!session.storage->Read({&length, 1}))
        return false;
    std::string stored(length + (length % 2 == 0), '\0');
    if (!session.storage->Read({reinterpret_cast<uint8_t*>(stored.data()), stored.size()}))
        return false;
    if (session.on_read)
        session.on_read({start, stored.data(), int32_t(stored.size()) + 1, ScriptValueType::Bytes, true});
    stored.resize(length);
    text = wide_to_utf8(bytes_to_wide(stored)); // older programs wrote one byte a letter
    return true;
}

bool session_get_payload(ScriptSession& session, const ScriptRecordHeader& header, std::vector<uint8_t>& payload,
                         int32_t most)
{
    const int32_t size = header.PayloadSize();
    if (size < 0 || size > most)
        return false;
    payload.resize(size_t(size));
    return session.storage->Read(payload);
}

bool session_skip_record(ScriptSession& session, const ScriptRecordHeader& header)
{
    return session.storage->Skip(header.PayloadSize());
}

ScriptPosition session_tell(const ScriptSession& session)
{
    return session.storage->Tell();
}

bool session_seek(ScriptSession& session, ScriptPosition position)
{
    if (session.storage->Seek(position))
        return true;
    SysBeep(1);
    return false;
}

void session_finish(ScriptSession& session)
{
    if (!session.recording)
        return;
    session.write_failed |= !session.storage->Finish();
    session.recording = false;
    session.live = false;
    std::erase(open_for_writing(), &session);
}

void session_discard(ScriptSession& session)
{
    session_finish(session);
    session.storage->Discard();
}
