#pragma once

#include "tavolin/materials/paper_texture.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

// The papers that the painter chooses from: records of one resource file, the user's own copy of the shipped one.

// Opens the library that is installed; another one replaces it. False after a message; the open one stays then.
bool open_default_paper_library();
bool open_paper_library(const std::wstring& path);
int16_t paper_library_refnum();   // -1: none is open
std::string paper_library_name(); // of the file that was opened

// Asks about papers of the painter's own that would go with the open library; the first one asks which to open, too.
bool run_open_paper_library();
bool use_paper_library(const std::wstring& path);
bool run_default_paper_library(); // the shipped papers again

std::vector<std::string> paper_names(); // in the order of the library
std::optional<PaperTexture> load_paper_texture(const std::string& name);

// Makes a paper the current one; false when the library does not have it. Its records go into scripts.
bool select_paper(const std::string& name);
bool select_paper(const PaperTexture& texture); // the library may lack it
bool reload_paper();                            // after a setting changed
std::optional<PaperTexture> current_paper_texture();

// Start-up step: the first paper of the library.
bool select_start_paper();
bool select_last_paper(); // of the last session, when the library still has it
void save_last_paper();

// `replace` allows for a paper of that name.
bool add_paper_to_library(const PaperTexture& texture, const std::string& name, bool replace);

// Libraries carry a small picture of each paper. Makes those that are missing, and takes out what belongs to none.
void rebuild_paper_icons();
void paper_library_changed(); // its file, by others

// Runs after another paper became current.
void rename_current_paper(const std::string& name); // as its library now calls it
void listen_to_papers(std::function<void()> listener);
