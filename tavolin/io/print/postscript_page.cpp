#include "tavolin/io/print/postscript_page.h"

#include "platform/toolbox/memory.h"
#include "platform/toolbox/pictures.h"
#include "platform/toolbox/printing.h"

#include <algorithm>
#include <string>

PostScriptPage::PostScriptPage() : m_piece(NewHandle(0))
{
    PicComment(kPostScriptBegin, 0, nullptr);
}

PostScriptPage::~PostScriptPage()
{
    PicComment(kPostScriptEnd, 0, nullptr);
    DisposeHandle(m_piece);
}

bool PostScriptPage::Write(std::string_view text)
{
    constexpr size_t longest_piece = 0x4000;
    std::string lines;
    for (size_t i = 0; i < text.size(); i++) {
        lines += text[i];
        if (text[i] == '\r' && text.substr(i + 1, 1) != "\n")
            lines += '\n';
    }
    for (size_t start = 0; start < lines.size(); start += longest_piece) {
        const size_t size = std::min(longest_piece, lines.size() - start);
        SetHandleSize(m_piece, 0);
        if (!m_piece || PtrAndHand(&lines[start], m_piece, int64_t(size)) != 0) {
            PrSetError(kPrinterFailed);
            return false;
        }
        PicComment(kPostScriptText, int16_t(size), m_piece);
    }
    return true;
}
