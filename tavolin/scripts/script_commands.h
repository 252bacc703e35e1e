#pragma once

#include "tavolin/scripts/script_session.h"

#include <functional>
#include <initializer_list>

struct ScriptPlaybackNode;
class ScriptTextCursor;

// Every recordable action owns one procedure that knows its keyword and opcode, writes its record from a line of
// text, prints it, plays it back and describes the values in it.

enum class ScriptMode {
    Register = 0,  // name the keywords and the opcode or control
    ParseText = 1, // read the arguments up to the end of the line, write the record
    PrintText = 2, // read the payload, write the line
    PlayBack = 3,  // read the payload, do it, record it again
    Describe = 4,  // read the payload, report its values
};

struct ScriptCall {
    ScriptMode mode = ScriptMode::Register;
    ScriptSession* session = nullptr; // written in mode ParseText, read in the modes after it
    ScriptRecordHeader header = {};   // already read; the payload is next
    ScriptTextCursor* text = nullptr; // behind the keyword
    ScriptPlaybackNode* node = nullptr;
    bool first_mark = false; // the keyword that was registered with mark 1
};

// False: an error in the text, or the playback, export or scan ends.
using ScriptCommandProc = bool (*)(const ScriptCall& call);

// A source file names its procedures once:  static const ScriptCommands commands = {undo_command, redo_command};
class ScriptCommands
{
public:
    ScriptCommands(std::initializer_list<ScriptCommandProc> procs);
};

// --- What a procedure calls in mode Register

// Two procedures may share a keyword; text then goes to the one registered last.
void register_script_keyword(const char* keyword, ScriptCommandProc proc);
void register_script_keyword_unique(const char* keyword, ScriptCommandProc proc, bool mark);

// What must be there when a record is played back.
struct ScriptNeeds {
    static constexpr uint16_t Nothing = 0;
    static constexpr uint16_t Picture = 0x0002; // else playback stops; the others skip the record
    static constexpr uint16_t CurrentLayer = 0x0004;
    static constexpr uint16_t SelectionOrLayer = 0x0008;
    static constexpr uint16_t ShapedSelection = 0x0010;
    static constexpr uint16_t Clipboard = 0x0020;
    static constexpr uint16_t SomethingToUndo = 0x0040;
    static constexpr uint16_t WaterColorLayer = 0x0080;
    static constexpr uint16_t Quiet = 0x0100; // stepping does not stop behind it
    static constexpr uint16_t Reserved = 0x4000;
};
void register_script_opcode(uint16_t opcode, ScriptCommandProc proc, uint16_t needs);

struct ScriptAttributes {
    static constexpr uint16_t SwitchesPicture = 0x0001; // refused for movies
    static constexpr uint16_t EndsMapping = 0x0008;     // with it: the playback's rectangles no longer fit
    static constexpr uint16_t LeavesTool = 0x0010;      // the tool in hand goes on with what it has begun
    static constexpr uint16_t FindsPicture = 0x0020;    // it switches to one that is there, and makes none
    static constexpr uint16_t FillsClipboard = 0x0040;
};
void set_script_opcode_flags(uint16_t opcode, uint16_t attributes);

// A slider, box or pop-up; `wide` values have 32 bits.
void register_script_control(uint16_t control, ScriptCommandProc proc, bool wide);

// --- The registry

struct ScriptOpcode {
    ScriptCommandProc proc = nullptr;
    uint16_t attributes = 0;
    uint16_t needs = 0;
};
struct ScriptControl {
    ScriptCommandProc proc = nullptr;
    bool wide = false;
    bool reserved = false;
};
struct ScriptKeyword {
    ScriptCommandProc proc = nullptr;
    std::string text;
    bool mark = false;
};

// Registers all commands; before any picture is opened.
bool session_init();

const ScriptOpcode& script_opcode(uint16_t opcode); // an empty one beyond the table
const ScriptControl& script_control(uint16_t control);
const ScriptKeyword* find_script_keyword(const std::string& text); // null: unknown
std::string script_keyword_of(ScriptCommandProc proc, bool mark);  // its first one

// --- Recording what the user does, in every live session

void record_script_bytes(const void* data, int32_t byte_count, ScriptValueType type);
void record_script_short(int16_t value);
void record_script_long(int32_t value);
void record_script_double(double value);
void record_script_header(const ScriptRecordHeader& header);
void record_script_opcode(uint16_t opcode);
void record_script_opcode_word(uint16_t opcode, uint16_t word2);
void record_control_long(uint16_t control, int32_t value);
void record_control_short(uint16_t control, int16_t value);
void record_script_pstring(uint16_t opcode, const std::string& text);
void record_script_cstring(uint16_t opcode, const std::string& text);
void record_script_text(const std::string& text); // a short text inside a record

void record_with(const std::function<void(ScriptSession& session)>& put); // for what only writes into one session

// Whether a recorded value would go anywhere.
bool is_script_recording();

// What is recorded while it lives goes into that session alone, which need not be live.
class RecordInto
{
public:
    explicit RecordInto(ScriptSession& session);
    ~RecordInto();
    RecordInto(const RecordInto&) = delete;
    RecordInto& operator=(const RecordInto&) = delete;

private:
    ScriptSession* const m_before;
    const bool m_suppressed_before;
};

// An action that does other recordable things keeps them out of the record.
bool suppress_script_recording(); // the state before
void restore_script_recording(bool suppressed);

class ScriptRecordingPause
{
public:
    ScriptRecordingPause() : m_before(suppress_script_recording()) {}
    ~ScriptRecordingPause() { restore_script_recording(m_before); }
    ScriptRecordingPause(const ScriptRecordingPause&) = delete;
    ScriptRecordingPause& operator=(const ScriptRecordingPause&) = delete;

private:
    bool m_before;
};
