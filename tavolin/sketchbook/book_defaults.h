#pragma once

#include <cstdint>
#include <string>

// What new sketchbooks and their pages are like, and what they are called.
namespace Drafton
{

// Of new pages.
struct BookParams {
    int16_t width = 0; // pixels, like the next
    int16_t height = 0;
    int16_t dimension_unit = 0;  // shown by the dialogs: 0 pixels, 1 inches, 2 centimetres
    double resolution = 0;       // pixels per inch
    int16_t resolution_unit = 0; // 0 per inch, 1 per centimetre

    friend bool operator==(const BookParams&, const BookParams&) = default;
};
int16_t default_page_width();
int16_t default_page_height();
double default_page_resolution();
BookParams default_book_params();
int16_t valid_page_side(int value, int16_t otherwise); // what a file says, unless no picture can have it

const std::wstring& sketchbook_extension(); // with its full stop

// Where new books go. Each asked for with `advance` has another number.
const std::wstring& default_sketchbook_folder(); // ends with "/"
std::wstring default_sketchbook_name(bool advance);

std::wstring sketchbook_text(const wchar_t* key); // names of books and pages, and titles

} // namespace Drafton
