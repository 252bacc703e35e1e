#pragma once

#include "platform/drawing/bitmap.h"

#include <cstdint>
#include <map>
#include <memory>
#include <string>

// The pictures of one page: files, read when they are first asked for. Nothing comes from the net.
class PagePictures
{
public:
    void StartPage(const std::wstring& folder); // names count from it; what came before goes
    const NativeBitmap* Find(const std::wstring& source);

    bool shown = true;

private:
    std::unique_ptr<NativeBitmap> Load(const std::wstring& path);

    std::wstring m_folder;
    std::map<std::wstring, std::unique_ptr<NativeBitmap>> m_pictures;
    int64_t m_room = 0; // pixels that are left for others
};
