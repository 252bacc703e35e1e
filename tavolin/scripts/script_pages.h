#pragma once

#include <memory>

class ScriptLibrary;
class ScriptStorage;

enum class ScriptUse { Reading, Writing };

// One script of a library, from its beginning. The library must have the entry.
std::unique_ptr<ScriptStorage> open_library_script(std::shared_ptr<ScriptLibrary> library, int entry, ScriptUse use);
