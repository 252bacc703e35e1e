#pragma once

#include "tavolin/engine/paper_grain.h"

#include <string>

// Each paper keeps how it was set when it was last used, in the library beside the papers.

void remember_grain_state(); // of the current paper
GrainState fetch_grain_state(const std::string& paper);
void rename_grain_state(const std::string& before, const std::string& now); // empty: the paper was deleted

void save_grain_states();   // while the library is open
void forget_grain_states(); // another library follows

// Recordings choose papers, too, and set them.
void keep_grain_states();
void bring_back_grain_states(); // unless another library followed
