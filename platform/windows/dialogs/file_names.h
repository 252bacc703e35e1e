#pragma once

#include "platform/windows/dialogs.h"

#include <string>
#include <vector>

// The name of a file to be saved and the extension that its type asks for.

// The first extension of a filter, without the dot; empty when every name will do.
std::wstring first_extension(const FileDialogFilter& filter);

// Gives the name an extension of the chosen filter: in place of one that another filter has, else behind it.
std::wstring name_for_filter(const std::wstring& name, const std::vector<FileDialogFilter>& filters, int chosen);

// The filter that a typed extension asks for: the chosen one unless the name belongs to another.
int filter_for_name(const std::wstring& name, const std::vector<FileDialogFilter>& filters, int chosen);
