#pragma once

#include <cstdint>
#include <string>
#include <string_view>

struct ScriptSession;

// Scripts as text files, one line for each record.

// Writes the records of the text into the session. False after a message that names the line and what is wrong with
// it, or when the painter cancels; what was read until then stays in the session.
bool script_import_text(ScriptSession& session, const std::wstring& path);

// False after a message, and without a file: the disk is full, or a record cannot be told in words.
bool script_export_text(ScriptSession& script, int32_t size, const std::wstring& path);
