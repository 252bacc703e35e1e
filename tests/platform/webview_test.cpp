#include "platform/windows/webview.h"

#include "platform/drawing/bitmap.h"
#include "platform/drawing/bitmap_size.h"
#include "platform/drawing/context.h"
#include "platform/screen/memory_screen.h"
#include "platform/toolbox/text.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/webview/page_layout.h"
#include "platform/windows/window.h"
#include "temporary_folder.h"

#include <filesystem>
#include <fstream>

namespace
{
constexpr const wchar_t* page = LR"page(<html><head><title>Welcome &amp; more</title></head><body>
<h1>Start</h1><p>Open a <a href="paint://new/">new picture</a><p>or read on.
<form><select name="size"><option>Small<option selected>Large</select>
<input type=checkbox id=again checked> <button id="go" onclick="start()">Go</button></form>
<span id="data" style="display: none">PageDimension : 640,480</span></body></html>)page";

struct WebViews : testing::Test {
    MemoryScreen screen{400, 300};
    HWND frame = nullptr;
    std::unique_ptr<WebView> view;

    WebViews()
    {
        WindowClass description;
        description.name = L"WebViewTest";
        description.procedure = DefWindowProcW;
        RegisterClass(description);
        frame = CreateWindowExW(0, L"WebViewTest", L"", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0, 0, 400, 300, nullptr, 0,
                                nullptr, nullptr);
        view = std::make_unique<WebView>(frame, RECT{0, 0, 400, 300});
    }
    ~WebViews() override { view.reset(); }
};
} // namespace

TEST_F(WebViews, ShowPagesAndHandLinksToTheProgram)
{
    std::wstring title, command;
    bool complete = false;
    view->title_changed = [&](const std::wstring& text) { title = text; };
    view->document_complete = [&](const std::wstring&) { complete = true; };
    view->before_navigate = [&](const std::wstring& address) {
        command = address;
        return address.starts_with(L"paint:");
    };
    view->ShowHtml(page);
    EXPECT_EQ(title, L"Welcome & more");
    EXPECT_TRUE(complete);
    EXPECT_EQ(view->InnerText(L"data"), L"PageDimension : 640,480");

    SetFocus(view->Window());
    screen.TypeKey(VK_TAB, L"\t");
    screen.TypeKey(VK_RETURN, L"\r");
    screen.RunUntilIdle();
    EXPECT_EQ(command, L"paint://new/");
}

TEST_F(WebViews, FieldsAreFilledReadAndHeard)
{
    view->ShowHtml(page);
    EXPECT_EQ(view->Value(L"size"), L"Large");
    EXPECT_TRUE(view->AddSelectOption(L"size", L"Tiny"));
    EXPECT_EQ(view->SelectedIndex(L"size"), 0);
    EXPECT_EQ(view->Value(L"size"), L"Tiny");
    EXPECT_TRUE(view->IsChecked(L"again"));
    EXPECT_TRUE(view->SetCheckBox(L"again", false));
    EXPECT_FALSE(view->IsChecked(L"again"));
    EXPECT_FALSE(view->SetSelectedIndex(L"again", 1));

    std::wstring heard;
    view->DefineFunction(L"start", [&](const std::wstring& who) { heard = who; });
    EXPECT_TRUE(view->SetInnerHTML(L"data", L"<b>new</b>"));
    EXPECT_FALSE(view->IsChecked(L"again")) << "other fields keep their state";
    SetFocus(GetWindow(view->Window(), GW_CHILD));
    screen.TypeKey(VK_SPACE, L" ");
    screen.RunUntilIdle();
    EXPECT_EQ(heard, L"go");
    EXPECT_FALSE(view->CallScriptFunction(L"missing"));
}

TEST(PageParser, TakesWhatPeopleWrite)
{
    for (const wchar_t* html :
         {L"", L"<", L"<p", L"<a href=", L"<a href=\"x", L"</b></p>", L"</><b>", L"<!-- x", L"<p>a<p>b</div>&#;&#x110000;"})
        EXPECT_NO_THROW(lay_out_page(*parse_page(html), 100, [](const std::wstring&) { return nullptr; })) << html;
    std::wstring deep;
    for (int i = 0; i < 100'000; ++i)
        deep += L"<div>";
    EXPECT_EQ(parse_page(deep + L"x")->InnerText(), L"x");
    EXPECT_EQ(parse_page(L"a&amp;&#66;&lt;c&unknown;&")->InnerText(), L"a&B<c&unknown;&");
    EXPECT_EQ(parse_page(std::wstring(1'000'000, L'&'))->InnerText().size(), 1'000'000u);
}

TEST(PageParser, KeepsTextsToASizeThatCanBeDrawn)
{
    std::wstring headings;
    for (int i = 0; i < 150; ++i)
        headings += L"<h1>";
    const PageLayout layout = lay_out_page(*parse_page(headings + std::wstring(100'000, L'x')), 400,
                                           [](const std::wstring&) { return nullptr; });
    ASSERT_GT(layout.items.size(), 1u);
    for (const PageItem& item : layout.items) {
        EXPECT_LT(item.place.bottom - item.place.top, 1000);
        EXPECT_LT(item.place.right - item.place.left, 100'000);
    }
}

TEST(PageParser, ShowsTheStartOfAPageWithoutEnd)
{
    std::wstring words;
    for (int i = 0; i < 200'000; ++i)
        words += L"a ";
    const auto no_picture = [](const std::wstring&) { return nullptr; };
    EXPECT_EQ(lay_out_page(*parse_page(words), 400, no_picture).items.size(), 20'000u);
}

TEST(Pictures, TellTheirSizeBeforeTheyAreRead)
{
    const std::vector<uint8_t> picture = encode_png(NativeBitmap(40, 30));
    EXPECT_EQ(encoded_pixel_count(picture), 1200);
    EXPECT_EQ(encoded_pixel_count(std::span(picture).first(60)), 1200);
    EXPECT_EQ(encoded_pixel_count(std::span(picture).first(10)), 0);
    EXPECT_EQ(encoded_pixel_count({}), 0);
}

TEST_F(WebViews, LinksHaveNoHolesBetweenTheirWords)
{
    std::vector<std::wstring> followed;
    view->before_navigate = [&](const std::wstring& address) {
        followed.push_back(address);
        return true;
    };
    view->ShowHtml(L"<a href='paint://long/'>one two</a>");
    constexpr int first = 14, beyond = 80;
    const int line = 20;
    POINT place = {0, line};
    ClientToScreen(view->Window(), &place);
    int hits = 0, last = 0;
    for (int x = first; x < beyond; ++x) {
        followed.clear();
        screen.Click(place.x + x, place.y);
        screen.RunUntilIdle();
        hits += !followed.empty();
        last = followed.empty() ? last : x;
    }
    EXPECT_GT(hits, 20);
    EXPECT_EQ(hits, last - first + 1);
}

TEST_F(WebViews, HoldPagesThatLieBesideThem)
{
    const TemporaryFolder folder;
    std::filesystem::create_directories(folder / "below");
    std::ofstream(folder / "below/inner.htm")
        << "<p id='text'>first</p><img src='a.png' alt='picture'><a href='other.htm'>go on</a>";
    std::ofstream(folder / "below/other.htm") << "<p id='text'>second</p>";
    std::ofstream(folder / "outside.htm") << "<p id='text'>secret</p>";
    std::ofstream(folder / "below/page.htm")
        << "<p id='title'>Outer</p><iframe name='Content' src='inner.htm'></iframe>"
           "<iframe id='bad' src='../outside.htm'>nothing</iframe><iframe id='self' src='page.htm'></iframe>";
    std::vector<std::wstring> complete;
    view->frame_complete = [&](const std::wstring& frame, const std::wstring&) { complete.push_back(frame); };
    view->document_complete = [&](const std::wstring&) { complete.push_back(L"page"); };
    ASSERT_TRUE(view->Navigate(utf8_to_wide(folder / "below/page.htm")));
    EXPECT_EQ(complete.front(), L"Content");
    EXPECT_EQ(complete.back(), L"page");
    EXPECT_EQ(view->InnerText(L"Content/text"), L"first");
    EXPECT_EQ(view->InnerText(L"bad"), L"nothing");
    EXPECT_FALSE(view->HasElement(L"text")) << "the page itself has none";
    EXPECT_TRUE(view->IsFrame(L"Content") && !view->IsFrame(L"title"));

    SetFocus(view->Window());
    screen.TypeKey(VK_TAB, L"\t");
    screen.TypeKey(VK_RETURN, L"\r");
    screen.RunUntilIdle();
    EXPECT_EQ(view->InnerText(L"Content/text"), L"second");
    EXPECT_EQ(view->InnerText(L"title"), L"Outer");
}

TEST_F(WebViews, TellWhereTheRightButtonIsPressed)
{
    std::vector<std::wstring> opened;
    view->context_menu = [&](HWND field, const std::wstring& link, POINT) {
        opened.push_back(field ? GetWindowText(field) : link);
    };
    view->ShowHtml(L"<a href='https://example.org/'>link</a><p><input type=text value=words><input type=checkbox>");
    const HWND box = GetWindow(view->Window(), GW_CHILD), field = GetWindow(box, GW_HWNDNEXT); // the last comes first
    SendMessage(field, WM_RBUTTONUP, 0, 0);
    SendMessage(view->Window(), WM_RBUTTONUP, 0, LPARAM(pack_words(16, 18)));
    SendMessage(view->Window(), WM_RBUTTONUP, 0, LPARAM(pack_words(390, 290)));
    SendMessage(box, WM_RBUTTONUP, 0, 0); // no text: the page's menu
    SetFocus(view->Window());
    ASSERT_TRUE(view->FocusNext(false));
    SendMessage(view->Window(), WM_KEYDOWN, VK_APPS, 0);
    view->SetWaiting(true);
    SendMessage(view->Window(), WM_RBUTTONUP, 0, 0);
    EXPECT_EQ(opened,
              (std::vector<std::wstring>{L"words", L"https://example.org/", L"", L"", L"https://example.org/"}));
    SendMessage(field, WM_CHAR, 's', 0);
    EXPECT_EQ(GetWindowText(field), L"swords") << "it is a field like any other";
}

TEST_F(WebViews, NameNoPicturesWithoutEnd)
{
    int complete = 0;
    view->document_complete = [&](const std::wstring&) { ++complete; };
    view->ShowHtml(L"<img src='/dev/zero' alt='zero'><img src='file:///proc/kmsg'><img src='/'>");
    EXPECT_EQ(complete, 1);
}

TEST_F(WebViews, MayReplaceTheButtonThatIsPressed)
{
    view->ShowHtml(L"<div id='all'><button onclick='change'>x</button><input type='checkbox' onclick='change'></div>");
    view->DefineFunction(L"change", [&](const std::wstring&) { view->SetInnerHTML(L"all", L"<button>new</button>"); });
    SetFocus(GetWindow(view->Window(), GW_CHILD));
    screen.TypeKey(VK_SPACE, L" ");
    screen.RunUntilIdle();
    EXPECT_EQ(view->InnerText(L"all"), L"new");
}
