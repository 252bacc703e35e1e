#include "tavolin/welcome/page_commands.h"

#include "nxcore/strings/wide_string.h"
#include "platform/settings/registry.h"
#include "platform/toolbox/file_names.h"
#include "platform/windows/services.h"
#include "platform/windows/window.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/content/preference_record.h"
#include "tavolin/base/content/resource_folders.h"
#include "tavolin/base/messages/messaging.h"
#include "tavolin/base/texts/language.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/cloning/clone_documents.h"
#include "tavolin/colour/profile_settings.h"
#include "tavolin/commands/command_items.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/document/canvas.h"
#include "tavolin/io/document_opening.h"
#include "tavolin/io/document_templates.h"
#include "tavolin/io/recent_documents.h"
#include "tavolin/upcalls/command_menus.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/help_pages.h"
#include "tavolin/upcalls/preference_pages.h"
#include "tavolin/welcome/welcome_book.h"

#include <algorithm>
#include <cwchar>
#include <filesystem>
#include <iterator>

namespace
{

using Mode = PendingWelcomeCommand::Mode;

int number_in(const std::wstring& text)
{
    constexpr long most = 1'000'000;
    return int(std::clamp(std::wcstol(text.c_str(), nullptr, 10), 0L, most));
}

void make_new_document(const std::wstring&)
{
    ExecuteCommandByKey("MenuFile|New", {});
    new_tool(ToolKind::Brush);
}

// Without a path the painter chooses the file.
void open_from_url(const std::wstring& escaped_path)
{
    if (escaped_path.size() < 2)
        ExecuteCommandByKey("MenuFile|Open", {});
    else
        open_document_by_path(file_name_to_wide(decode_percent_escapes(w_to_utf8(escaped_path))));
}

void open_to_paint(const std::wstring& path)
{
    open_from_url(path);
    new_tool(ToolKind::Brush);
}

void open_to_arrange(const std::wstring& path)
{
    open_from_url(path);
    new_tool(ToolKind::LayerAdjuster);
}

void open_template(const std::wstring& number)
{
    choose_template_item(find_menu_item(template_menu_key).id, int16_t(std::min(number_in(number), 32767)));
}

void open_recent(const std::wstring& number)
{
    if (const RecentDocument* const chosen = recent_document_of_menu_item(number_in(number)))
        open_document_by_path(std::wstring(chosen->path));
    new_tool(ToolKind::Brush);
}

void choose_colour_management(const std::wstring&)
{
    color_management_settings_dialog();
}

void choose_brush_tracking(const std::wstring&)
{
    run_preference_pages(PreferencePageNumber::BrushTracking);
}

template <HelpPage page>
void show_help(const std::wstring&)
{
    show_help_page(page);
}

// A photograph to paint from, or blank paper.
void begin_work(const std::wstring& kind)
{
    bool from_photograph = kind.starts_with(L"PhotoPainting");
    if (const auto* const mode = DataBinding::find_source<int16_t>("tab-mode-source"); mode && kind.size() > 1)
        from_photograph |= mode->GetValue() != 0;
    if (kind.size() < 2)
        return;
    if (!from_photograph) {
        make_new_document(kind);
        return;
    }
    DocumentOpening opening;
    opening.title = StringTable::Instance().Lookup(L"General", L"Select Source Image");
    if (open_and_show_document(opening))
        quick_clone_from_preferences();
}

// A program of its own, where one is installed.
void show_videos(const std::wstring&)
{
    const std::wstring program = GetContentsManager().GetFolderPath(FolderKind::Program);
    const bool has_introduction = !find_shipped_file(L"Videos/Intro.flv").empty();
    const std::wstring page =
        resource_root() + L"HTML/Videos/" + (has_introduction ? L"VideosLeft.html" : L"VideosRight.html");
    ShellExecuteW(nullptr, L"open", program + L"Reelscope.exe", page.c_str(), nullptr, SW_SHOWNORMAL);
}

void quit_without_documents(const std::wstring&)
{
    if (!current_document())
        ExecuteCommandByKey("MenuFile|Exit", {});
}

// In this order: the first that fits counts.
constexpr struct {
    const wchar_t* prefix;
    Mode mode;
    void (*action)(const std::wstring& rest);
} commands[] = {
    {L"daubery://new/", Mode::Act, make_new_document},
    {L"daubery://open/", Mode::Act, open_to_paint},
    {L"daubery://open_pp/", Mode::Act, open_to_arrange},
    {L"daubery://template/", Mode::Act, open_template},
    {L"daubery://color/", Mode::ActAndReopen, choose_colour_management},
    {L"daubery://tracking/", Mode::ActAndReopen, choose_brush_tracking},
    {L"daubery://color_tutor/", Mode::ActAndReopen, show_help<HelpPage::ColorTutor>},
    {L"daubery://whatsnew/", Mode::ActAndReopen, show_help<HelpPage::WhatsNew>},
    {L"daubery://devtools/", Mode::Act, nullptr},
    {L"daubery://mru/", Mode::Act, open_recent},
    {L"daubery://quickstart/", Mode::ActAndReopen, show_help<HelpPage::GettingStarted>},
    {L"daubery://exit/", Mode::Act, quit_without_documents},
    {L"daubery://close/", Mode::Act, nullptr},
    {L"daubery://workspace/", Mode::Act, begin_work},
    {L"daubery://guidebook", Mode::ActAndReopen, show_help<HelpPage::GettingStarted>},
    {L"daubery://videos", Mode::ActAndReopen, show_videos},
};

// "…/true" or anything else.
bool says_yes(const std::wstring& address, std::wstring_view prefix)
{
    return std::wstring_view(address).substr(prefix.size()).starts_with(L"true");
}

bool check_command(const std::wstring& address)
{
    constexpr std::wstring_view prefix = L"daubery://check/";
    if (address.size() > prefix.size() + 1)
        preference_record().Set(preference_field::welcome_at_start, says_yes(address, prefix));
    return true;
}

// The painter says whether there may be news and updates.
bool update_command(const std::wstring& address)
{
    constexpr std::wstring_view prefix = L"daubery://update/";
    if (address.size() > prefix.size() + 1)
        choose_messages(says_yes(address, prefix));
    return true;
}

// The text of the machine's settings, else that of the program.
class CChannelTag
{
public:
    virtual ~CChannelTag() = default;
    bool GetUrl(const wchar_t* name, std::wstring& address) const
    {
        const auto settings = SettingsKey::Open(HKEY_LOCAL_MACHINE, L"SOFTWARE\\Mivex\\Tavolin\\1.0");
        address = settings ? settings->ReadText(name).value_or(std::wstring()) : std::wstring();
        if (address.empty() && StringTable::Instance().Contains(L"TokenizedURL", name))
            address = StringTable::Instance().Lookup(L"TokenizedURL", name);
        if (address.empty())
            return false;
        TNxStringUTF8 expanded = address;
        expand_url_tokens(expanded);
        address = expanded;
        return true;
    }
    virtual bool GetChannelUrl(std::wstring& address) const = 0;
};

class CLeftChannelTag : public CChannelTag
{
public:
    bool GetChannelUrl(std::wstring& address) const override { return GetUrl(L"LeftWelcome", address); }
};

class CRightChannelTag : public CChannelTag
{
public:
    bool GetChannelUrl(std::wstring& address) const override { return GetUrl(L"RightWelcome", address); }
};

// A page below the resource folder; empty for what lies outside of it.
std::wstring own_page(const std::wstring& relative)
{
    const std::filesystem::path path = w_to_utf8(relative);
    const bool leaves = std::ranges::find(path, "..") != path.end() || path.is_absolute();
    return relative.empty() || leaves ? std::wstring() : resource_root() + relative;
}

std::wstring online_page(const std::wstring& prefix, const std::wstring& address, const CChannelTag& channel)
{
    std::wstring page = parse_command_parameter(prefix, address);
    if (page.find(L"channeltag") != page.npos)
        channel.GetChannelUrl(page);
    return page;
}

// One address may name pages for both sides, and what their frames show.
bool frames_command(const std::wstring& address)
{
    CWelcomeDialog* const book = welcome_book();
    if (!book)
        return true;
    const FramePages left = {online_page(L"daubery://leftonline/", address, CLeftChannelTag()),
                             parse_command_parameter(L"daubery://leftoffline/", address)};
    const FramePages right = {online_page(L"daubery://rightonline/", address, CRightChannelTag()),
                              parse_command_parameter(L"daubery://rightoffline/", address)};
    if (!left.IsEmpty() || !right.IsEmpty())
        book->SetChannelUrls(left, right);
    book->TurnPagesSoon(own_page(parse_command_parameter(L"daubery://left/", address)),
                        own_page(parse_command_parameter(L"daubery://right/", address)));
    return true;
}

} // namespace

std::wstring welcome_channel(bool left)
{
    std::wstring address;
    const CLeftChannelTag left_tag;
    const CRightChannelTag right_tag;
    (left ? static_cast<const CChannelTag&>(left_tag) : right_tag).GetChannelUrl(address);
    return address;
}

std::vector<CWebControl::UrlHandler> welcome_url_handlers()
{
    std::vector<CWebControl::UrlHandler> handlers = {{L"daubery://right/", frames_command},
                                                     {L"daubery://left/", frames_command},
                                                     {L"daubery://check/", check_command},
                                                     {L"daubery://update/", update_command}};
    for (const auto& command : commands)
        handlers.push_back({command.prefix, dispatch_welcome_command});
    return handlers;
}

bool dispatch_welcome_command(const std::wstring& address)
{
    CWelcomeDialog* const book = welcome_book();
    if (!book)
        return false;
    const auto* const found =
        std::ranges::find_if(commands, [&](const auto& command) { return address.starts_with(command.prefix); });
    if (found != std::end(commands))
        book->CloseSoon({found->mode, address, found->action, std::wcslen(found->prefix)});
    return true;
}

std::wstring link_of_shortcut(ShortcutCode key)
{
    constexpr std::pair<const char*, const wchar_t*> links[] = {{"MenuFile|New", L"daubery://new/"},
                                                                {"MenuFile|Open", L"daubery://open/"},
                                                                {"MenuFile|Close", L"daubery://close/"},
                                                                {"MenuFile|Exit", L"daubery://exit/"}};
    const std::string command = get_shortcut_command(key);
    const auto* const found = std::ranges::find(links, command, &std::pair<const char*, const wchar_t*>::first);
    return found == std::end(links) ? std::wstring() : found->second;
}

std::string decode_percent_escapes(const std::string& text)
{
    constexpr std::string_view digits = "0123456789ABCDEF";
    const auto value = [&](char digit) {
        const size_t place = digits.find(digit);
        return place == digits.npos ? 0 : int(place);
    };
    std::string decoded;
    for (size_t i = 0; i < text.size(); ++i) {
        const bool escaped = text[i] == '%' && i + 2 < text.size();
        decoded += escaped ? char(16 * value(text[i + 1]) + value(text[i + 2])) : text[i];
        i += escaped ? 2 : 0;
    }
    return decoded;
}

std::wstring parse_command_parameter(const std::wstring& prefix, const std::wstring& address)
{
    const size_t at = address.find(prefix);
    if (at == address.npos)
        return {};
    const size_t start = at + prefix.size();
    return address.substr(start, address.find(L';', start) - start);
}
