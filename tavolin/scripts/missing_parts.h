#pragma once

#include <string>

// What a script works with may not be here. Playing then leaves out what was done there, so that it harms nothing else,
// and the painter is told once, when it has ended.

void note_missing_picture(const std::string& name); // that was open when the script was recorded
void note_missing_layer(const std::string& what);   // a file that was placed, or the like; an empty layer stands in
void note_missing_font(const std::string& name);    // of texts; another one stands in
void note_missing_script(const std::string& name);  // that it plays
void note_failed_command(const std::wstring& name); // that the script ended at; no name: nobody knows it
void forget_missing_parts();                        // as another script begins
void tell_missing_parts();                          // and forgets them
