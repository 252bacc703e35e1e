#pragma once

#include "platform/toolbox/printing.h"

#include <fstream>
#include <span>
#include <string>

struct PaperSize {
    double width, height; // in points
};

// A document of pages that the program writes in PostScript itself. It finds the printable part of the paper as it
// knows it from ports: device units, from the top left corner down.
class PostScriptPages
{
public:
    PostScriptPages(const std::string& path, const PrintRecord& record, PaperSize paper, int margin); // in points

    void Write(std::span<const uint8_t> text); // begins a page when none is open
    void EndPage();                            // blank when nothing was written
    bool Finish();                             // false when something could not be written

private:
    void BeginPage();

    std::ofstream m_file;
    const PrintRecord m_record;
    const PaperSize m_paper;
    const int m_margin;
    int m_pages = 0;
    bool m_page_is_open = false;
};

void take_print_comment(const GrafPort& port, int16_t kind, std::span<const uint8_t> data); // see PrintComment
