#pragma once

#include "platform/windows/webview/page.h"

// Pages as files, and the pages within them.

// The path behind a "file:" address, without its query; other texts are paths already.
std::wstring path_of_page(const std::wstring& address);
bool read_page_file(const std::wstring& path, std::wstring* text);

struct LoadedFrame {
    std::wstring name, address;
};
std::wstring name_of_frame(const PageNode& frame);

// A frame ("iframe") takes the page at `address`, which counts from `folder`, with the frames of that page. It has to
// lie there or below: no page shows other files of this computer. False: the frame stays as it is.
bool load_frame(PageNode& frame, const std::wstring& address, const std::wstring& folder,
                std::vector<LoadedFrame>& loaded);

// All of them inside a page, each after those that it holds.
void load_frames(PageNode& page, const std::wstring& folder, std::vector<LoadedFrame>& loaded);
