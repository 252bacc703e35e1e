#pragma once

#include "tavolin/base/binding/data_formatters.h"

#include <cstdint>

struct canvas;
struct CanvasMargins;
struct NewDocumentChoice;
struct NewDocumentSettings;

// Sizes of pictures in dialogs that layouts describe: what the fields are bound to, and the dialogs themselves. Every
// length is held in pixels; its unit only changes how it reads. The values of a dialog live as long as it is open.

// Lengths in pixels, inches and centimetres (units 0 to 2) at a resolution that may change.
class LengthFormatters
{
public:
    static constexpr float longest = 5100; // pixels

    explicit LengthFormatters(int16_t decimals);

    void SetResolution(double pixels_per_inch);   // what is no resolution counts as 72
    Framework::IDataFormatter* For(int16_t unit); // null for others

private:
    Framework::UnsignedIntegerDataFormatter m_pixels;
    Framework::FloatDataFormatter m_inches, m_centimetres;
};

// Each is false, and changes nothing, when it is cancelled or has no layout.
bool run_file_new_dialog(NewDocumentSettings& settings, NewDocumentChoice& choice);
bool canvas_size_dialog(const canvas& document, CanvasMargins& margins);

// The commands: with these dialogs where the edition has them, else with the classic ones.
void ask_canvas_size();
void ask_image_size();
