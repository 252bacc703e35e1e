#pragma once

#include <string>

struct ScriptSession;
struct StoredScript;

// The pictures that a script holds copies of, as the painter knows them: one text, as long as a dialog has room for.
// Whoever gets the script can see them. Empty: there are none.
std::string pictures_in_script(const StoredScript& script);
std::string pictures_in_script(ScriptSession& script); // from where it is read to its end
