#include "ostro/exchange/page_content.h"
#include "ostro/ui/html_dialog.h"
#include "platform/toolbox/text.h"
#include "platform/windows/webview/page_files.h"
#include "platform/windows/webview/page_layout.h"

#include <fstream>

extern "C" int LLVMFuzzerInitialize(int*, char***)
{
    std::ofstream("build/fuzz/corpus/web_pages/sound")
        << "<html><head><title>T &amp; t</title><script>x</script></head><body onload='x()'><h1 align=center>A</h1>"
           "<p>b <a href='https://a/b?c#d' target=Content>link</a><img src='p.png' width=20 alt=p><ul><li>1<li>2</ul>"
           "<ol><li>3</ol><table><tr><td width=50>c<th>d</table><hr><form id=options><input type=checkbox checked>"
           "<select><option selected>e</select><textarea>f</textarea><button onclick='g()'>h</button></form>"
           "<iframe name=Content src='build/fuzz/inner.htm'></iframe><div id=hesk_data style='display: none'>"
           "PageDimension:640,480 A : 1</div></body></html>";
    std::ofstream("build/fuzz/inner.htm") << "<p id=x>inner<iframe src='inner.htm'>";
    return 0;
}

// A page of the web: cleaned, and laid out as the viewer does it; and one that was never cleaned.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size)
{
    const std::string text(reinterpret_cast<const char*>(bytes), size);
    const auto no_picture = [](const std::wstring&) { return nullptr; };
    const std::string clean = make_page_stand_alone(text, "https://a/b/c.htm",
                                                    [](const std::string& name) { return name.size() % 2 ? "p" : ""; });
    for (const std::string& page : {clean, text}) {
        const std::unique_ptr<PageNode> root = parse_page(utf8_to_wide(page));
        std::vector<LoadedFrame> frames;
        load_frames(*root, L"", frames);
        lay_out_page(*root, 300, no_picture);
        find_element(*root, L"Content/x/y");
        parse_page_data(root->InnerText());
        if (&page == &clean && clean.find("<script") != std::string::npos)
            __builtin_trap();
    }
    return 0;
}
