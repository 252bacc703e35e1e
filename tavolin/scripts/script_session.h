#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

// A script is a stream of records: a header, then values that only the record's own command understands.
// A session writes such a stream while something is recorded, or reads it.

struct ScriptRecordHeader {
    uint16_t opcode = 0; // of the command that owns the record
    uint16_t word2 = 0;  // for control records the control; bit 0 tells the second keyword of a command
    int32_t length = 8;  // with this header; even

    int32_t PayloadSize() const { return length - 8; }
};

constexpr uint16_t script_opcode_count = 364;
constexpr uint16_t control_long_opcode = 5;
constexpr uint16_t control_short_opcode = 6;

// How a value stands in the stream, where all numbers are big-endian.
enum class ScriptValueType {
    Bytes = 0,
    Shorts = 1,
    Longs = 3,
    Double = 5,     // 12 bytes in the stream
    Header = 6,     // ScriptRecordHeader
    Distortion = 7, // 33 doubles; 400 bytes in the stream
};

enum class ScriptStorageKind : int16_t { Resources = 0, Library = 1, Memory = 2 };
enum class ScriptContent : int16_t { Script = 1, Look = 2 };

class ScriptStorage;
struct StoredScript;
using ScriptPosition = int64_t;

struct ScriptSession {
    ScriptSession(ScriptStorageKind kind, std::unique_ptr<ScriptStorage> storage);
    ~ScriptSession();

    bool recording = false;         // open for writing
    bool live = false;              // takes what the user does
    bool write_failed = false;      // no memory or no disk: later values are dropped
    bool older_layout = false;      // headers of four bytes
    bool save_without_name = false; // the background session
    ScriptContent content = ScriptContent::Script;
    const ScriptStorageKind kind;

    std::unique_ptr<ScriptStorage> storage;

    // Hears of every value that is read, and where it stands.
    struct ReadValue {
        ScriptPosition position;
        const void* data;
        int32_t byte_count; // in memory
        ScriptValueType type;
        bool is_text; // with its length before it
    };
    std::function<void(const ReadValue& value)> on_read;
};

// Null when there is no room for a new script, or no scripts library is open.
std::unique_ptr<ScriptSession> session_create(ScriptStorageKind kind, ScriptContent content);

// Opens a script for reading; null: it is gone.
std::unique_ptr<ScriptSession> session_open(const StoredScript& script);
std::unique_ptr<ScriptSession> session_open_look(int16_t id); // of the open library of looks
// Reads what a session has written so far, while it goes on: whoever plays it adds to it.
std::unique_ptr<ScriptSession> session_open_live(ScriptSession& written);
// Reads what a finished memory session holds.
std::unique_ptr<ScriptSession> session_reopen(const ScriptSession& written);

// --- Writing. Nothing happens on a session that failed before.

void session_put_bytes(ScriptSession& session, const void* data, int32_t byte_count, ScriptValueType type);
void session_put_short(ScriptSession& session, int16_t value);
void session_put_long(ScriptSession& session, int32_t value);
void session_put_double(ScriptSession& session, double value);
void session_put_header(ScriptSession& session, const ScriptRecordHeader& header);

// Whole records.
void session_put_opcode(ScriptSession& session, uint16_t opcode);
void session_put_opcode_word(ScriptSession& session, uint16_t opcode, uint16_t word2);
void session_put_control_long(ScriptSession& session, uint16_t control, int32_t value);
void session_put_control_short(ScriptSession& session, uint16_t control, int16_t value);
void session_put_pstring(ScriptSession& session, uint16_t opcode, const std::string& text);
void session_put_cstring(ScriptSession& session, uint16_t opcode, const std::string& text);

// A short text inside a record: at most 255 bytes. Records count `pstring_size` bytes for it.
void session_put_text(ScriptSession& session, const std::string& text);
int32_t pstring_size(const std::string& text);

// Changes a value in place, after session_seek; library entries only.
void session_overwrite_bytes(ScriptSession& session, const void* data, int32_t byte_count, ScriptValueType type);

// --- Reading

enum class ScriptRead { Done = 0, End = 1, BadHeader = -1 };

ScriptRead session_get_header(ScriptSession& session, ScriptRecordHeader& header);

// `byte_count` is the size in memory. False at the end of the script; null skips.
bool session_get_bytes(ScriptSession& session, void* data, int32_t byte_count, ScriptValueType type);
bool session_get_short(ScriptSession& session, int16_t& value);
bool session_get_long(ScriptSession& session, int32_t& value);
bool session_get_double(ScriptSession& session, double& value);
bool session_get_text(ScriptSession& session, std::string& text);

// What follows a header. `most` limits what is accepted.
bool session_get_payload(ScriptSession& session, const ScriptRecordHeader& header, std::vector<uint8_t>& payload,
                         int32_t most = 0xFFFFFF);
bool session_skip_record(ScriptSession& session, const ScriptRecordHeader& header);

ScriptPosition session_tell(const ScriptSession& session);
bool session_seek(ScriptSession& session, ScriptPosition position);

// --- Ending. A session that is destroyed without them is closed.

void session_finish(ScriptSession& session);  // writes what is left; the script is complete
void session_discard(ScriptSession& session); // removes what a finished session wrote

// All sessions that are open for writing.
const std::vector<ScriptSession*>& writing_sessions();
