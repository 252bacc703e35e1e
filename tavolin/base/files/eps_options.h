#pragma once

#include <cstdint>

// How documents become EPS files; kept while the program runs. Scripts tell the options as bits, from the first one on.
struct EpsExportOptions {
    bool hexadecimal = false;        // plain text instead of binary data
    bool without_extensions = false; // the files do not tell that they use four inks
    bool spare = false;
    bool white_where_clear = false;
    bool composite = true;        // the main file also has a picture, in the size of its box
    bool colour_composite = true; // else gray
    bool spare2 = false;
    int16_t spot_type = 1; // told by scripts

    int16_t Flags() const;
    void TakeFlags(int16_t flags);
};
EpsExportOptions& eps_options();

// False: cancelled, and nothing changed.
bool eps_options_dialog();
