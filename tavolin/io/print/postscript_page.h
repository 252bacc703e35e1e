#pragma once

#include "platform/toolbox/types.h"

#include <string_view>

// PostScript of the program's own on the page that is open. Lines that end with CR get an LF.
class PostScriptPage
{
public:
    PostScriptPage();
    ~PostScriptPage();
    PostScriptPage(const PostScriptPage&) = delete;
    PostScriptPage& operator=(const PostScriptPage&) = delete;

    bool Write(std::string_view text); // false: no memory, and the job has failed

private:
    const Handle m_piece;
};
