#pragma once

#include "platform/windows/messages.h"
#include "tavolin/welcome/branded_picture.h"
#include "tavolin/welcome/page_commands.h"

#include <string>

// A book with two pages that stands over the program's window: where the painter begins, and what the program is. It
// waits for a choice; see page_commands.h.

enum class WelcomePage : int16_t { Welcome = 0, About = 1, Content = 2 };

// Opens it at the next turn of the event loop, while the program can still be closed.
void show_welcome_book_soon(WelcomePage page, bool then_something_to_paint_on = false);

// The message that it comes with, for the main window.
constexpr UINT kWelcomeBookMessage = WM_USER + 137;
void answer_welcome_book_message(WPARAM page, LPARAM then_something_to_paint_on);

void close_welcome_book();  // at once; at the end of the program, too
void advance_offline_tip(); // start-up step: the next one of the tips

// What a part of a page shows: a page of the web, and another one without it.
struct FramePages {
    std::wstring online;
    std::wstring offline;

    bool IsEmpty() const { return online.empty() && offline.empty(); }
};

class CWelcomeDialog : public CBrandedWindow
{
public:
    explicit CWelcomeDialog(WelcomePage page);
    ~CWelcomeDialog() override;

    bool Run(); // false: there is nothing to show
    bool Present(uint8_t opacity) override;

    void CloseSoon(const PendingWelcomeCommand& then = {}); // after the page's own function has returned
    void TurnPagesSoon(const std::wstring& left, const std::wstring& right); // empty: stays
    void SetChannelUrls(const FramePages& left, const FramePages& right);

protected:
    std::wstring GetImageFolder() const override;
    std::wstring GetFileName(File file) const override;
    void LoadImage() override;
    void ParseLayout(const XmlElement& root) override;
    void DrawMessages(Graphics&) const override {} // the pages have all texts

private:
    struct Side {
        RECT place = {}; // in pixels of the picture; empty: no page
        std::unique_ptr<CWebControl> view = {};
        FramePages frame = {};
        std::wstring fetched = {}; // the file of its online page, once it is there
        std::wstring next_page = {};
    };

    static constexpr uintptr_t kFrameTimer = 1; // until pages of the web have to be there

    static LRESULT Procedure(HWND window, UINT message, WPARAM wparam, LPARAM lparam);
    RECT PlaceInProgram(); // on the screen
    RECT PlaceOf(const Side& side) const;
    bool MakeWindow();
    void FollowProgram();
    void OpenPage(Side& side, const std::wstring& page);
    void PageComplete(Side& side, const std::wstring& address);
    void FillWelcomePage(CWebControl& page) const;
    void FillRecentList(CWebControl& page) const;
    void FillTemplateList(CWebControl& page) const;
    void UpdateFrame(Side& side);
    bool FetchFrame(Side& side);
    void WaitForFrames();
    void GiveUpFrames();
    void DefineFunctions(CWebControl& page) const;
    std::wstring PageFile(const Side& side) const;
    void ShowEverything();
    bool Holds(HWND window) const;
    bool Admits(const MSG& message);
    bool TakeKey(const MSG& key);
    bool GoRound(bool backwards);

    const WelcomePage m_page;
    HWND m_window = nullptr;
    SIZE m_room = {}; // in the program
    float m_scale = 1;
    Side m_left, m_right;
    std::wstring m_return_action, m_escape_action;                // addresses
    bool m_online = false;                                        // frames may show pages of the web
    int m_missing_frames = 0;                                     // that have to come in time
    std::shared_ptr<bool> m_alive = std::make_shared<bool>(true); // for pages that come later than that
};

CWelcomeDialog* welcome_book(); // null: none is open
