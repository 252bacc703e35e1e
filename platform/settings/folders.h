#pragma once

#include <string>

// The user's folders, by the desktop's own settings. Paths have no final "/".

enum class FolderId { documents, pictures, settings, local_data, common_data, temporary, trash };

// Made when it is missing; empty when that fails.
std::wstring user_folder(FolderId folder);

// What the others lie in, there or not. An account has one of its own, and may be lent another for a while.
std::string home_folder();
std::string home_of_account(); // empty when nobody knows
