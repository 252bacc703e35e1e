#pragma once

#include "tavolin/materials/weave.h"

#include <optional>
#include <string>
#include <vector>

// The weaves that fills paint with: records of one resource file, and the one that is in use.

// See README.md for the ways to open a library. Its first weave becomes the current one.
bool open_last_weave_library();
bool run_open_weave_library();
bool open_weave_library(const std::wstring& path);

std::vector<std::string> weave_names(); // in the order of the library
std::optional<WeavingDraft> load_weaving_draft(const std::string& name);
bool select_weave(
    const std::string& name); // recorded in scripts; false: the library does not have it, or it is damaged
const std::string& current_weave();
void record_current_weave();
void weave_renamed(const std::string& before, const std::string& now); // empty: it was deleted

// Keeps the current weave under another name. Replaces one that has it, once the painter agrees.
void save_weave_command();

// The current weave at a place of the document. Without one nothing is written.
bool weave_is_loaded();
void weave_get_run(int row, int column, int count, uint32_t* pixels);
