#include "platform/toolbox/postscript_pages.h"

#include <cmath>

PostScriptPages::PostScriptPages(const std::string& path, const PrintRecord& record, PaperSize paper, int margin)
    : m_file(path, std::ios::binary | std::ios::trunc), m_record(record), m_paper(paper), m_margin(margin)
{
    m_file << "%!PS-Adobe-3.0\n%%BoundingBox: 0 0 " << std::ceil(paper.width) << ' ' << std::ceil(paper.height)
           << "\n%%LanguageLevel: 2\n%%Pages: (atend)\n%%EndComments\n%%BeginSetup\n<< /PageSize [" << paper.width
           << ' ' << paper.height << "] >> setpagedevice\n%%EndSetup\n";
}

// Letters would stand on their heads where y grows downwards, so the font is turned too.
void PostScriptPages::BeginPage()
{
    ++m_pages;
    m_page_is_open = true;
    m_file << "%%Page: " << m_pages << ' ' << m_pages << "\nsave\n"
           << m_margin << ' ' << m_paper.height - m_margin << " translate 72 " << m_record.horizontalResolution
           << " div -72 " << m_record.verticalResolution
           << " div scale\n/Helvetica findfont [10 0 0 -10 0 0] makefont setfont\n";
}

void PostScriptPages::Write(std::span<const uint8_t> text)
{
    if (!m_page_is_open)
        BeginPage();
    m_file.write(reinterpret_cast<const char*>(text.data()), std::streamsize(text.size()));
}

void PostScriptPages::EndPage()
{
    if (!m_page_is_open)
        BeginPage();
    m_page_is_open = false;
    m_file << "\nshowpage\nrestore\n";
}

bool PostScriptPages::Finish()
{
    m_file << "%%Trailer\n%%Pages: " << m_pages << "\n%%EOF\n";
    m_file.close();
    return m_file.good();
}
