#include "platform/screen/back_end.h"
#include "platform/windows/services.h"

std::wstring clipboard_text()
{
    return screen_back_end().ReadClipboard(true, false).text;
}

std::vector<uint8_t> clipboard_png()
{
    return screen_back_end().ReadClipboard(false, true).png;
}

void set_clipboard_text(const std::wstring& text)
{
    set_clipboard_contents(text, {});
}

void set_clipboard_contents(const std::wstring& text, std::vector<uint8_t> png)
{
    screen_back_end().OfferClipboard({text, std::move(png)});
}
