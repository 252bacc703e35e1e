#pragma once

#include "tavolin/materials/gradation.h"

#include <optional>
#include <string>
#include <vector>

// The gradients that a painter chooses from: records of one resource file. Choosing or changing one makes fills pour
// it. Scripts know of every choice and change.

// See README.md for the ways to open a library. Its first gradient becomes the current one.
bool open_last_gradient_library();
bool open_gradient_library_dialog();
bool open_gradient_library(const std::wstring& path);
void open_default_gradient_library();

std::vector<std::string> gradient_names(); // in the order of the library
std::optional<Gradation> load_gradation(const std::string& name);
bool select_gradation_by_name(const std::string& name); // false: the library does not have it, or it is damaged
const std::string& current_gradation_name();
void gradation_renamed(const std::string& before, const std::string& now); // empty: it was deleted
void gradation_replaced(const std::string& name); // by another one of that name: whoever uses it takes that

// How the current one lies. While a control is dragged nothing is recorded; it calls `record_gradation_options` in the
// end.
void set_gradation_type(GradationType type);
void set_gradation_order(GradationOrder order);
void turn_gradation(Fixed angle);
void wind_gradation(Fixed spirality);
void record_gradation_options();
void record_current_gradation(); // which it is, and how it lies: for the beginning of a script

// Each asks for a name. The colours of a captured one are those along the longer side of the selection.
void save_gradation_as();
void capture_gradient_command();
