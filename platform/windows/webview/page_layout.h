#pragma once

#include "platform/drawing/graphics.h"
#include "platform/windows/webview/page.h"

#include <functional>
#include <vector>

// One thing on a laid out page. Places count from the page's top left corner.
struct PageItem {
    enum class Kind { Text, Picture, Rule, Field } kind = Kind::Text;
    RECT place{};
    std::wstring text;
    NativeFont font;
    const PageNode* node = nullptr;
    const PageNode* link = nullptr; // the "a" around it
    const NativeBitmap* picture = nullptr;
};

struct PageLayout {
    std::vector<PageItem> items;
    int height = 0;
};

using PictureFinder = std::function<const NativeBitmap*(const std::wstring& source)>;

PageLayout lay_out_page(const PageNode& root, int width, const PictureFinder& find_picture, float text_scale = 1);
