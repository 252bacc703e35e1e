#pragma once

#include <string>

class TNxStringUTF8;

// Shipped files lie in "Resources/11.2/" beside the program: localized ones in a folder for each language, the others
// directly there. Names may hold folders and are found without regard to case; paths of folders end with a separator.

std::wstring resource_root();

// In the folder of the interface's language, else in the English one.
bool find_localized_resource(const TNxStringUTF8& name, TNxStringUTF8& path);

// The same, else directly in the resource root.
bool find_resource_folder(const TNxStringUTF8& name, TNxStringUTF8& path);
