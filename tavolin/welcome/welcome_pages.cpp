#include "nxcore/strings/wide_string.h"
#include "ostro/exchange/pages.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/paths.h"
#include "platform/windows/controls.h"
#include "platform/windows/window.h"
#include "tavolin/base/content/application_defaults.h"
#include "tavolin/base/content/preference_record.h"
#include "tavolin/base/content/program_version.h"
#include "tavolin/base/content/resource_folders.h"
#include "tavolin/base/files/file_messages.h"
#include "tavolin/base/messages/messaging.h"
#include "tavolin/base/texts/language.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/texts/xml_tree.h"
#include "tavolin/io/document_templates.h"
#include "tavolin/io/recent_documents.h"
#include "tavolin/welcome/welcome_book.h"

#include <algorithm>
#include <filesystem>
#include <fstream>

// What the two pages of the book show, from the program and from the web.

namespace fs = std::filesystem;

namespace
{

constexpr int16_t book_texts = 9880; // string list
enum BookText : int16_t { kArtistsFolder = 8, kNoRecent = 10, kNoTemplate = 11 };

std::wstring book_text(BookText item)
{
    return indexed_text_w(book_texts, item);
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

} // namespace

void advance_offline_tip()
{
    PreferenceRecord& record = preference_record();
    record.Set(preference_field::offline_tip,
               next_index(record.Get<uint16_t>(preference_field::offline_tip), scan_offline_tips().size()));
}

void CWelcomeDialog::LoadImage()
{
    CBrandedWindow::LoadImage();
    PreferenceRecord& record = preference_record();
    record.Set(preference_field::artists_page,
               next_index(record.Get<uint16_t>(preference_field::artists_page), count_artists()));
}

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
    const std::span<const RecentDocument> recent = recent_documents();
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
    build_template_menu(); // the page chooses by its numbers
    const std::vector<TemplateEntry>& templates = listed_templates();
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
