#include "tavolin/welcome/welcome_book.h"

#include "nxcore/strings/wide_string.h"
#include "ostro/exchange/pages.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/paths.h"
#include "platform/windows/controls.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/modal.h"
#include "platform/windows/window.h"
#include "tavolin/base/content/application_defaults.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/content/preference_record.h"
#include "tavolin/base/content/resource_folders.h"
#include "tavolin/base/messages/messaging.h"
#include "tavolin/base/texts/language.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/texts/xml_tree.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/document/canvas.h"
#include "tavolin/io/document_templates.h"
#include "tavolin/io/file_messages.h"
#include "tavolin/io/recent_documents.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/event_loop.h"
#include "tavolin/upcalls/first_document.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/quitting.h"

#include <algorithm>
#include <cwctype>
#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;

namespace
{

constexpr wchar_t window_class[] = L"DauberyX_BrandedWindow";
constexpr UINT kCloseBook = WM_USER + 123, kTurnPages = WM_USER + 124;
constexpr uintptr_t kFrameTimer = 1;
constexpr int16_t book_texts = 9880; // string list
enum BookText : int16_t { kArtistsFolder = 8, kNoRecent = 10, kNoTemplate = 11 };

std::unique_ptr<CWelcomeDialog> book;
PendingWelcomeCommand pending;

std::wstring book_text(BookText item)
{
    std::wstring text;
    get_ind_string_w(text, book_texts, item);
    return text;
}

std::wstring escaped(std::wstring text)
{
    std::string bytes = w_to_utf8(text);
    xml_replace_entities(bytes, true);
    return utf8_to_w(bytes);
}

// As many characters as there is room for.
std::wstring fitted(const std::wstring& name, const char* longest_key, const char* widest_key)
{
    constexpr int longest = 25, widest = 180;
    const ApplicationDefaults& defaults = ApplicationDefaults::Instance();
    int length = std::max(defaults.GetInt(longest_key, longest), 4);
    const int width = measure_text(name, {{}, float(theme::scaled(theme::text_size))}).cx;
    if (const int room = theme::scaled(widest_key ? defaults.GetInt(widest_key, widest) : 0); room && width > room)
        length = std::clamp(int(double(room) / width * double(name.size())), 4, length);
    return shorten_middle(TNxStringUTF8(name), uint32_t(length));
}

std::vector<std::wstring> scan_offline_tips()
{
    std::vector<std::wstring> tips;
    TNxStringUTF8 folder;
    std::error_code error;
    if (find_resource_folder(L"offlineTips", folder))
        for (const fs::directory_entry& entry : fs::directory_iterator(to_path(folder.GetWide()), error))
            if (entry.path().extension() == ".html")
                tips.push_back(to_wide(entry.path()));
    std::ranges::sort(tips);
    return tips;
}

// From 1; after the last comes the first.
uint16_t next_index(uint16_t index, size_t count)
{
    return index > 0 && index < count ? uint16_t(index + 1) : uint16_t(1);
}

size_t count_artists()
{
    TNxStringUTF8 folder;
    std::error_code error;
    const std::wstring name = book_text(kArtistsFolder);
    if (name.empty() || !find_resource_folder(TNxStringUTF8(name), folder))
        return 0;
    return size_t(std::ranges::count_if(fs::directory_iterator(to_path(folder.GetWide()), error),
                                        fs::directory_iterator(),
                                        [](const fs::directory_entry& entry) { return entry.is_directory(); }));
}

// What stands between the outermost tags of a page of the program's own.
std::wstring body_of_page(const std::wstring& path)
{
    std::ifstream stream(to_path(path), std::ios::binary);
    const std::wstring html = utf8_to_w(std::string(std::istreambuf_iterator<char>(stream), {}));
    const size_t start = html.find(L"<body>"), end = html.find(L"</body>");
    return start == html.npos || end == html.npos ? html : html.substr(start + 6, end - start - 6);
}

// The same of a page that was fetched. Its pictures lie beside it.
std::wstring body_of_fetched_page(const std::wstring& path)
{
    constexpr std::wstring_view picture = L"src=\"picture";
    std::wstring html = body_of_page(path);
    const std::wstring folder = path.substr(0, path.rfind(L'/') + 1);
    for (size_t at = 0; (at = html.find(picture, at)) != html.npos; at += picture.size() + folder.size())
        html.insert(at + picture.find(L'p'), folder);
    return html;
}

std::wstring with_language(const std::wstring& address)
{
    TNxStringUTF8 text = address;
    add_language_query(text);
    return text;
}

// An open list follows the mouse, wherever it goes.
bool list_is_open()
{
    return GetCapture() != nullptr;
}

// Runs what the painter chose there. True: the book comes back after that.
bool run_pending_welcome_command()
{
    const PendingWelcomeCommand chosen = std::exchange(pending, {});
    if (chosen.action)
        chosen.action(chosen.address.substr(std::min(chosen.prefix_length, chosen.address.size())));
    return chosen.mode == PendingWelcomeCommand::Mode::ActAndReopen && !quit_was_agreed();
}

// True: it was there, and the painter has done with it.
bool show_welcome_book(WelcomePage page)
{
    if (book || feature_enabled("Chromeless-Mode"))
        return false;
    pending = {};
    book = std::make_unique<CWelcomeDialog>(page);
    const bool shown = book->Initialize() && book->Run();
    book.reset();
    return shown;
}

} // namespace

CWelcomeDialog* welcome_book()
{
    return book.get();
}

void show_welcome_book_soon(WelcomePage page, bool then_something_to_paint_on)
{
    PostMessage(program_windows().main, kWelcomeBookMessage, WPARAM(page), then_something_to_paint_on);
}

void answer_welcome_book_message(WPARAM page, LPARAM then_something_to_paint_on)
{
    if (book)
        return;
    if (show_welcome_book(WelcomePage(page)) && run_pending_welcome_command())
        show_welcome_book_soon(WelcomePage::Welcome, then_something_to_paint_on);
    else if (then_something_to_paint_on && !current_document() && !quit_was_agreed())
        open_first_paper();
}

void close_welcome_book()
{
    if (book)
        book->CloseSoon();
}

void advance_offline_tip()
{
    PreferenceRecord& record = preference_record();
    record.Set(preference_field::offline_tip,
               next_index(record.Get<uint16_t>(preference_field::offline_tip), scan_offline_tips().size()));
}

CWelcomeDialog::CWelcomeDialog(WelcomePage page) : m_page(page) {}

CWelcomeDialog::~CWelcomeDialog()
{
    m_right.view.reset();
    m_left.view.reset();
    if (m_window) {
        SetWindowLong(m_window, GWL_USERDATA, 0);
        DestroyWindow(m_window);
    }
}

// --- The picture and its layout

std::wstring CWelcomeDialog::GetImageFolder() const
{
    constexpr const wchar_t* folders[] = {L"WelcomeBook", L"About", L""};
    TNxStringUTF8 folder;
    return find_resource_folder(folders[size_t(m_page)], folder) ? std::wstring(folder) : std::wstring();
}

std::wstring CWelcomeDialog::GetFileName(File file) const
{
    return file == File::Layout ? L"layout.xml" : L"Welcome.png";
}

void CWelcomeDialog::ParseLayout(const XmlElement& root)
{
    CBrandedWindow::ParseLayout(root);
    for (const XmlElement* const web : root.ChildrenNamed("web")) {
        if (web->Attribute("platform") != "win")
            continue;
        const FRect place = layout_place(*web);
        Side& side = web->Attribute("position") == "left" ? m_left : m_right;
        side.place = {int(place.x), int(place.y), int(place.x + place.width), int(place.y + place.height)};
    }
    const XmlElement* const keys = root.FirstChildNamed("shortcut-keys");
    for (const XmlElement* const key : keys ? keys->ChildrenNamed("key") : std::vector<const XmlElement*>()) {
        if (key->Attribute("value") == "enter")
            m_return_action = utf8_to_w(key->Attribute("action"));
        if (key->Attribute("value") == "escape")
            m_escape_action = utf8_to_w(key->Attribute("action"));
    }
}

bool CWelcomeDialog::Present(uint8_t opacity)
{
    NativeBitmap composed = Composed(m_scale);
    const Surface pixels = composed.Pixels();
    return UpdateLayeredWindow(m_window, nullptr, &pixels, opacity);
}

// In the middle of the program, and no larger than it.
RECT CWelcomeDialog::PlaceInProgram()
{
    const HWND main = program_windows().main;
    RECT room;
    GetClientRect(main, &room);
    m_room = {room.right, room.bottom};
    const auto width = float(m_picture->Width()), height = float(m_picture->Height());
    m_scale = std::min({branded_picture_scale(), float(room.right) / width, float(room.bottom) / height});
    const SIZE size = {int(width * m_scale), int(height * m_scale)};
    POINT corner = {(room.right - size.cx) / 2, (room.bottom - size.cy) / 2};
    ClientToScreen(main, &corner);
    return {corner.x, corner.y, corner.x + size.cx, corner.y + size.cy};
}

RECT CWelcomeDialog::PlaceOf(const Side& side) const
{
    const auto scaled = [this](int length) { return int(float(length) * m_scale); };
    return {scaled(side.place.left), scaled(side.place.top), scaled(side.place.right), scaled(side.place.bottom)};
}

bool CWelcomeDialog::MakeWindow()
{
    WindowClass description;
    description.name = window_class;
    description.procedure = Procedure;
    RegisterClass(description); // false from the second time on
    const RECT place = PlaceInProgram();
    m_window = CreateWindowExW(WS_EX_LAYERED | WS_EX_CONTROLPARENT, window_class, L"", WS_POPUP, place.left, place.top,
                               place.right - place.left, place.bottom - place.top, program_windows().main, 0, nullptr,
                               nullptr);
    SetWindowLong(m_window, GWL_USERDATA, intptr_t(this));
    return m_window && Present(255);
}

// The desktop may give the program another size while the book is open.
void CWelcomeDialog::FollowProgram()
{
    RECT room;
    GetClientRect(program_windows().main, &room);
    if ((room.right == m_room.cx && room.bottom == m_room.cy) || room.right <= 0 || room.bottom <= 0)
        return;
    const RECT place = PlaceInProgram();
    const int width = place.right - place.left, height = place.bottom - place.top;
    SetWindowPos(m_window, nullptr, place.left, place.top, width, height, SWP_NOZORDER | SWP_NOACTIVATE);
    Present(255);
    for (const Side* const side : {&m_right, &m_left})
        if (side->view)
            side->view->SetBounds(PlaceOf(*side), {0, 0, width, height});
    update_all_windows(); // palettes wait for the program's own loop otherwise
}

void CWelcomeDialog::LoadImage()
{
    CBrandedWindow::LoadImage();
    PreferenceRecord& record = preference_record();
    record.Set(preference_field::artists_page,
               next_index(record.Get<uint16_t>(preference_field::artists_page), count_artists()));
}

// --- Its pages

std::wstring CWelcomeDialog::PageFile(const Side& side) const
{
    const bool left = &side == &m_left;
    const std::wstring folder = GetImageFolder();
    const std::wstring redirect = folder + L"Redirect.html";
    std::error_code error;
    switch (m_page) {
    case WelcomePage::Welcome:
        if (!left && fs::exists(to_path(redirect), error))
            return redirect;
        return folder + (left ? L"WelcomeLeft.html" : L"WelcomeRight.html");
    case WelcomePage::About:
        return folder + (left ? L"AboutLeft.html" : L"AboutRight.html");
    case WelcomePage::Content:
        break;
    }
    return folder + (left ? L"ContentLeft.html" : L"ContentRight.html");
}

void CWelcomeDialog::OpenPage(Side& side, const std::wstring& page)
{
    const RECT& place = side.place;
    if (place.right <= place.left || place.bottom <= place.top)
        return;
    if (!side.view) {
        side.view = std::make_unique<CWebControl>(m_window, PlaceOf(side), true);
        DefineFunctions(*side.view);
        side.view->SetDocumentCompleteCallback(
            [this, &side](const std::wstring& address) { PageComplete(side, address); });
    }
    side.view->Navigate(with_language(page));
}

// What the fields of a page do.
void CWelcomeDialog::DefineFunctions(CWebControl& page) const
{
    page.DefineFunction(L"openRecent", [&page](const std::wstring&) {
        dispatch_welcome_command(L"daubery://mru/" + std::to_wstring(page.SelectedIndex(L"mru")));
    });
    page.DefineFunction(L"openTemplate", [&page](const std::wstring&) {
        if (const int index = page.SelectedIndex(L"templates"); index > 0)
            dispatch_welcome_command(L"daubery://template/" + std::to_wstring(index));
    });
    page.DefineFunction(L"reloadCopyright", [&page](const std::wstring&) {
        page.SetInnerHTML(L"copyright", escaped(StringTable::Instance().Lookup(L"Branding", L"Copyright")));
    });
    page.DefineFunction(L"checkUpdates", [&page](const std::wstring&) {
        choose_messages(page.IsChecked(L"CheckUpdates"));
        page.SetCheckBox(L"CheckUpdates", painter_wants_messages());
    });
    page.DefineFunction(L"showAtStart", [&page](const std::wstring&) {
        preference_record().Set(preference_field::welcome_at_start, page.IsChecked(L"showCheck"));
    });
}

void CWelcomeDialog::FillRecentList(CWebControl& page) const
{
    constexpr int most_links = 5;
    const std::span<const recent_document> recent = recent_documents();
    for (int i = int(recent.size()); i > 0; --i) {
        const std::wstring name =
            fitted(recent[size_t(i - 1)].title, "Maximum-MRU-Name-Length", "Maximum-MRU-Pixel-Length");
        page.AddSelectOption(L"mru", name);
        if (i <= most_links)
            page.SetInnerHTML(L"MRU" + std::to_wstring(i), escaped(name));
    }
    page.AddSelectOption(L"mru", book_text(kNoRecent));
    if (recent.empty())
        page.SetInnerHTML(L"noRecent", escaped(book_text(kNoRecent)));
}

void CWelcomeDialog::FillTemplateList(CWebControl& page) const
{
    const std::vector<TemplateEntry> templates = build_template_list();
    for (size_t i = templates.size(); i > 0; --i)
        page.AddSelectOption(L"templates", fitted(templates[i - 1].name, "Maximum-Template-Name-Length", nullptr));
    page.AddSelectOption(L"templates", book_text(kNoTemplate));
    if (templates.empty())
        page.SetInnerHTML(L"fromTemplate", {});
}

void CWelcomeDialog::FillWelcomePage(CWebControl& page) const
{
    PreferenceRecord& record = preference_record();
    const bool first = record.Get<bool>(preference_field::first_welcome);
    page.SetScriptVariable(L"global_glory_index", first ? L"-1" : L"0");
    record.Set(preference_field::first_welcome, false);
    FillTemplateList(page);
    FillRecentList(page);
}

void CWelcomeDialog::PageComplete(Side& side, const std::wstring& address)
{
    const auto is = [&](const wchar_t* name) { return address.find(name) != address.npos; };
    CWebControl& page = *side.view;
    if (is(L"WelcomeLeft.html") || is(L"WelcomeRight.html"))
        FillWelcomePage(page);
    if (is(L"WelcomeRight.html")) {
        page.SetCheckBox(L"showCheck", preference_record().Get<bool>(preference_field::welcome_at_start));
        page.SetCheckBox(L"CheckUpdates", painter_wants_messages());
        if (!has_message_server())
            page.SetInnerHTML(L"messages", {});
    }
    if (is(L"AboutLeft.html")) {
        page.SetScriptVariable(L"global_version", program_version);
        page.CallScriptFunction(L"reloadCopyright");
    }
    UpdateFrame(side);
    const uint16_t artist = preference_record().Get<uint16_t>(preference_field::artists_page);
    page.SetScriptVariable(L"global_artists_page", (artist < 10 ? L"0" : L"") + std::to_wstring(artist));
}

// Its online page, once that is there; until then the offline one. The tips stand where no other is named.
void CWelcomeDialog::UpdateFrame(Side& side)
{
    const wchar_t* const name = &side == &m_left ? L"global_left_frame" : L"global_right_frame";
    if (!side.view->FindElement(name))
        return;
    if (side.frame.IsEmpty()) {
        side.frame.online = welcome_channel(&side == &m_left);
        if (FetchFrame(side))
            WaitForFrames();
    }
    std::wstring page = side.frame.offline;
    const std::vector<std::wstring> tips = scan_offline_tips();
    const uint16_t tip = preference_record().Get<uint16_t>(preference_field::offline_tip);
    if (page.empty() && tip >= 1 && tip <= tips.size())
        page = tips[size_t(tip - 1)];
    if (!side.fetched.empty())
        side.view->SetInnerHTML(name, body_of_fetched_page(side.fetched));
    else if (!page.empty())
        side.view->SetInnerHTML(name, body_of_page(page));
    side.view->CallScriptFunction(&side == &m_left ? L"setLeftFrame" : L"setRightFrame");
}

void CWelcomeDialog::SetChannelUrls(const FramePages& left, const FramePages& right)
{
    m_left.frame = left;
    m_right.frame = right;
    bool waits = false;
    for (Side* const side : {&m_right, &m_left}) {
        side->fetched.clear();
        waits |= FetchFrame(*side);
        if (side->view)
            UpdateFrame(*side);
    }
    if (waits)
        WaitForFrames();
}

// Asks the web, if the painter agreed to that. False: there is no online page.
bool CWelcomeDialog::FetchFrame(Side& side)
{
    if (side.frame.online.empty())
        return false;
    const bool whole = side.frame.online.find(L"://") != std::wstring::npos;
    const std::wstring address = with_language((whole ? L"" : L"http://") + side.frame.online);
    fetch_page(w_to_utf8(address), Purpose::messages,
               [this, &side, alive = std::weak_ptr(m_alive)](const std::wstring& file) {
                   if (alive.expired() || !m_online || file.empty())
                       return;
                   side.fetched = file;
                   if (side.view)
                       UpdateFrame(side);
                   if (--m_missing_frames == 0)
                       KillTimer(m_window, kFrameTimer);
               });
    return true;
}

// What isn't there after a few seconds stays away.
void CWelcomeDialog::WaitForFrames()
{
    constexpr int usual_count = 1, usual_seconds = 5;
    const ApplicationDefaults& defaults = ApplicationDefaults::Instance();
    m_online = true;
    m_missing_frames = std::max(1, defaults.GetInt("WelcomeBook-Win-Frame-Count", usual_count));
    const int seconds = std::clamp(defaults.GetInt("WelcomeBook-Online-Timeout-Seconds", usual_seconds), 1, 600);
    SetTimer(m_window, kFrameTimer, UINT(seconds) * 1000, nullptr);
}

void CWelcomeDialog::GiveUpFrames()
{
    KillTimer(m_window, kFrameTimer);
    m_online = false;
    for (Side* const side : {&m_right, &m_left}) {
        side->fetched.clear();
        if (side->view)
            UpdateFrame(*side);
    }
}

void CWelcomeDialog::TurnPagesSoon(const std::wstring& left, const std::wstring& right)
{
    m_left.next_page = left;
    m_right.next_page = right;
    PostMessage(m_window, kTurnPages, 0, 0);
}

// --- Its time

void CWelcomeDialog::CloseSoon(const PendingWelcomeCommand& then)
{
    if (then.mode != PendingWelcomeCommand::Mode::None) {
        pending = then;
        if (current_modifiers() & optionKey) // with Alt held, the book stays away from now on
            preference_record().Set(preference_field::welcome_at_start, false);
    }
    PostMessage(m_window, kCloseBook, 0, 0);
}

void CWelcomeDialog::ShowEverything()
{
    ShowWindow(m_window, SW_SHOW);
    for (const Side* const side : {&m_right, &m_left})
        if (side->view)
            side->view->Show(true);
}

LRESULT CWelcomeDialog::Procedure(HWND window, UINT message, WPARAM wparam, LPARAM lparam)
{
    auto* const dialog = reinterpret_cast<CWelcomeDialog*>(GetWindowLong(window, GWL_USERDATA));
    if (!dialog)
        return DefWindowProc(window, message, wparam, lparam);
    switch (message) {
    case WM_CLOSE:
    case kCloseBook:
        dialog->m_left.view.reset();
        dialog->m_right.view.reset();
        dialog->m_window = nullptr;
        DestroyWindow(window);
        return 0;
    case WM_TIMER:
        if (wparam == kFrameTimer)
            dialog->GiveUpFrames();
        return 0;
    case kTurnPages:
        for (Side* const side : {&dialog->m_left, &dialog->m_right})
            if (!side->next_page.empty())
                dialog->OpenPage(*side, std::exchange(side->next_page, {}));
        return 0;
    default:
        return DefWindowProc(window, message, wparam, lparam);
    }
}

// Links and fields of both pages, one after the other.
bool CWelcomeDialog::GoRound(bool backwards)
{
    std::vector<WebView*> pages;
    for (const Side* const side : {&m_left, &m_right})
        if (side->view)
            pages.push_back(side->view->Page());
    if (backwards)
        std::ranges::reverse(pages);
    if (pages.empty())
        return false;
    const HWND focus = GetFocus();
    const auto has_focus = [&](const WebView* page) {
        return page->Window() == focus || IsChild(page->Window(), focus);
    };
    const auto here = std::ranges::find_if(pages, has_focus);
    std::rotate(pages.begin(), here == pages.end() ? pages.begin() : here, pages.end());
    pages.push_back(pages.front()); // its first one again
    return std::ranges::any_of(pages, [&](WebView* page) { return page->FocusNext(backwards); });
}

bool CWelcomeDialog::TakeKey(const MSG& key)
{
    if (list_is_open())
        return false;
    const auto run = [](const std::wstring& action) { return !action.empty() && dispatch_welcome_command(action); };
    switch (key.wParam) {
    case VK_TAB:
        return GoRound(GetKeyState(VK_SHIFT) & 0x8000);
    case VK_ESCAPE:
    case VK_CANCEL:
        return run(m_escape_action);
    case VK_RETURN:
    case VK_ENTER:
        for (const Side* const side : {&m_left, &m_right})
            if (side->view && side->view->Page()->HasFocusedElement())
                return false;
        return run(m_return_action);
    default:
        return false;
    }
}

bool CWelcomeDialog::Holds(HWND window) const
{
    for (HWND frame = GetAncestorFrame(window); frame; frame = GetParent(frame))
        if (frame == m_window)
            return true;
    return false;
}

// Everything else waits, but for what the desktop wants of the program.
bool CWelcomeDialog::Admits(const MSG& message)
{
    const bool is_key = message.message >= WM_KEYDOWN && message.message <= WM_SYSCHAR;
    const bool is_press = message.message > WM_MOUSEMOVE && message.message <= WM_MOUSEWHEEL;
    if (message.message == WM_KEYDOWN && TakeKey(message))
        return false;
    return (!is_key && !is_press && message.message != WM_NCLBUTTONDOWN) || Holds(message.hwnd);
}

bool CWelcomeDialog::Run()
{
    if (!MakeWindow())
        return false;
    CWebControl::RegisterUrlHandlers(welcome_url_handlers());
    OpenPage(m_left, PageFile(m_left));
    OpenPage(m_right, PageFile(m_right));
    const ModalMenuBar menus;
    std::optional<ModalScope> above; // a question that came first, and waits below
    if (is_modal_state())
        above.emplace(m_window);
    const HWND focus = GetFocus();
    ShowEverything();
    if (m_left.view)
        SetFocus(m_left.view->Page()->Window());
    MSG message = {};
    bool goes_on = true;
    while (m_window && (goes_on = GetMessage(&message, nullptr, 0, 0))) {
        if (!Admits(message))
            continue;
        TranslateMessage(&message);
        DispatchMessage(&message);
        if (m_window)
            FollowProgram();
    }
    if (!goes_on)
        PostQuitMessage(int(message.wParam));
    if (IsWindow(focus))
        SetFocus(focus);
    return true;
}
