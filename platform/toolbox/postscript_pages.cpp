#include "platform/toolbox/postscript_pages.h"

PostScriptPages::PostScriptPages(const std::string& path, const PrintRecord& record, SIZE paper, int margin)
    : file(path, std::ios::binary | std::ios::trunc), record(record), paper(paper), margin(margin)
{
    file << "%!PS-Adobe-3.0\n%%BoundingBox: 0 0 " << paper.cx << ' ' << paper.cy
         << "\n%%LanguageLevel: 2\n%%Pages: (atend)\n%%EndComments\n%%BeginSetup\n<< /PageSize [" << paper.cx << ' '
         << paper.cy << "] >> setpagedevice\n%%EndSetup\n";
}

// Letters would stand on their heads where y grows downwards, so the font is turned too.
void PostScriptPages::BeginPage()
{
    ++pages;
    page_is_open = true;
    file << "%%Page: " << pages << ' ' << pages << "\nsave\n"
         << margin << ' ' << paper.cy - margin << " translate 72 " << record.horizontalResolution << " div -72 "
         << record.verticalResolution << " div scale\n/Helvetica findfont [10 0 0 -10 0 0] makefont setfont\n";
}

void PostScriptPages::Write(std::span<const uint8_t> text)
{
    if (!page_is_open)
        BeginPage();
    file.write(reinterpret_cast<const char*>(text.data()), std::streamsize(text.size()));
}

void PostScriptPages::EndPage()
{
    if (!page_is_open)
        BeginPage();
    page_is_open = false;
    file << "\nshowpage\nrestore\n";
}

bool PostScriptPages::Finish()
{
    file << "%%Trailer\n%%Pages: " << pages << "\n%%EOF\n";
    file.close();
    return file.good();
}
