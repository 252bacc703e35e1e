#pragma once

#include "tavolin/engine/paper_texture.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

// The papers that the painter chooses from: records of one resource file, the user's own copy of the shipped one.

// See README.md for the ways to open a library. The chosen one takes the place of the painter's, which stays beside it
// as "NAME.before"; the painter is asked about papers that were added there.
bool open_last_paper_library();
bool run_open_paper_library();
bool open_paper_library(const std::wstring& path);
bool open_default_paper_library();
int16_t paper_library_refnum();       // -1: none is open
std::string get_paper_library_name(); // of the file that was opened

std::vector<std::string> paper_names(); // in the order of the library
std::optional<PaperTexture> load_paper_texture(const std::string& name);

// Makes a paper the current one; false when the library does not have it. Its records go into scripts.
bool select_paper(const std::string& name);
bool select_paper(const PaperTexture& texture); // the library may lack it
bool reload_paper();                            // after a setting changed
std::optional<PaperTexture> current_paper_texture();

// The one that was chosen last, else the first of the library.
bool select_start_paper();

bool has_only_coloured_papers(int16_t library); // a resource file; one grey paper would hide them all

// `replace` allows for a paper of that name.
bool add_paper_to_library(const PaperTexture& texture, const std::string& name, bool replace);

// Libraries carry a small picture of each paper. Makes those that are missing, and takes out what belongs to none.
void rebuild_paper_icons();
void paper_library_changed(); // its file, by others

void paper_renamed(const std::string& before, const std::string& now); // empty: it was deleted

// Runs after another paper became current.
void listen_to_papers(std::function<void()> listener);
