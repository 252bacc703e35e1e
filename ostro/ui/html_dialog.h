#pragma once

#include "platform/windows/handles.h"
#include "platform/windows/webview.h"

#include <map>
#include <memory>
#include <optional>
#include <string>

class CHeskPage;
class CMessagingSystem;
class WHeskMFCUI;

// Windows of the service: each shows one page, in a dialog of its own or inside another window. A page says in its
// element "hesk_data" how large it wants to be: "PageDimension:640,480".

// What a page's commands may do with its window.
class IHeskHTMLDialog
{
public:
    virtual ~IHeskHTMLDialog() = default;
    virtual HWND GetHwnd() const = 0;
    virtual void CloseWindow(int result) = 0;
    // Nothing when the page has no such function; what a function has no answer for is empty.
    virtual std::optional<std::wstring> CallScriptFunction(const std::wstring& name, const std::wstring& argument) = 0;
};

class CHeskHTMLDialog : public IHeskHTMLDialog
{
public:
    enum Result { kProceeded = 1, kCancelled = 2 };

    // A dialog over `owner`, or one that fills `place` of it and stays until it is destroyed.
    CHeskHTMLDialog(CMessagingSystem& system, HWND owner, SIZE page);
    CHeskHTMLDialog(CMessagingSystem& system, HWND owner, const RECT& place);
    ~CHeskHTMLDialog() override;
    CHeskHTMLDialog(const CHeskHTMLDialog&) = delete;
    CHeskHTMLDialog& operator=(const CHeskHTMLDialog&) = delete;

    // What CloseWindow was given. A page that cannot be read counts as cancelled, and nobody sees a window.
    int DoModal();
    bool Create(); // shows it and goes on

    HWND GetHwnd() const override;
    void CloseWindow(int result) override;
    std::optional<std::wstring> CallScriptFunction(const std::wstring& name, const std::wstring& argument) override;
    // For fields of a page, which name it as their "onclick", and for the service itself.
    void DefineFunction(const std::wstring& name, std::function<std::wstring(const std::wstring& argument)> function);

    bool NavigateTo(const std::wstring& address);                       // a file, with a query if need be
    virtual std::wstring Location() const { return m_view->Address(); } // where the page came from
    const std::wstring& Query() const { return m_query; }
    bool GetIFrameElement() const; // whether the page has a frame for what it is about: "Content"
    WebView& View() { return *m_view; }
    CHeskPage& Page() { return *m_page; }

protected:
    virtual bool OnInitDialog() = 0;                             // shows the first page; false: there is none
    virtual bool OnBeforeNavigate2(const std::wstring& address); // true: taken
    virtual void OnNavigateComplete2(const std::wstring& address);
    virtual void OnDocumentComplete(const std::wstring& address);
    virtual void OnFrameComplete(const std::wstring& frame, const std::wstring& address); // inside the page, before it
    virtual void OnTitleChange(const std::wstring& title); // the window is called like its page
    virtual void OnOK() {}                                 // Return, while nothing on the page has the focus
    virtual void OnCancel() { CloseWindow(kCancelled); }
    virtual void OnCommand(int /*control*/) {}
    virtual void LayoutControl(SIZE client);
    virtual void Paint(HDC, const RECT& /*client*/) {}
    virtual void Refresh() { m_view->Refresh(); }
    virtual bool AdjustWizardSize(); // as the page wants it; false: it doesn't say

    void SetPage(std::unique_ptr<CHeskPage> page);
    void SetTitle(std::wstring title);                 // on one line
    bool IsOwnFile(const std::wstring& address) const; // of the service or its messages
    // In pixels of an ordinary display, and no larger than the screen.
    void ResizeAndCenter(SIZE client, bool resizable = false);
    HWND AddControl(const wchar_t* class_name, uint32_t style, int id, const std::wstring& text = {});
    std::wstring PageDatum(const std::wstring& name) const; // from the page's "hesk_data"
    WHeskMFCUI& Service() const;
    std::wstring ProductName() const;

    CMessagingSystem& m_system;

private:
    class Frame;

    void MakeView(HWND parent, const RECT& place);
    void DefineCommand(const std::wstring& function, const std::wstring& address);
    void ReadPageData(const std::wstring& element);
    std::wstring GetOptionKeyPath() const;
    void TakeOptions();
    bool IsContextMenuEnabled() const;
    void OnShowContextMenu(HWND field, const std::wstring& link, POINT where);
    bool PressKey(int key);

    const HWND m_owner;
    std::unique_ptr<Frame> m_frame; // null: inside another window
    std::unique_ptr<WebView> m_view;
    std::unique_ptr<CHeskPage> m_page;
    std::map<std::wstring, std::function<std::wstring(const std::wstring&)>> m_functions;
    std::map<std::wstring, std::wstring> m_page_data;
    std::wstring m_wanted, m_query; // of the last page that the program itself opened
    bool m_modeless = false;
};

// Dialogs about messages and updates bear the product's name, whatever their pages are called.
class WDIMsgUXDlg : public CHeskHTMLDialog
{
public:
    using CHeskHTMLDialog::CHeskHTMLDialog;

protected:
    void OnTitleChange(const std::wstring& title) override;
};

// "A : 1 B : 2": names may hold blanks, values may not.
std::map<std::wstring, std::wstring> parse_page_data(const std::wstring& text);

// The pointer says "please wait" for as long as it lives.
class WHeskWaitCursor
{
public:
    WHeskWaitCursor();
    ~WHeskWaitCursor();
    WHeskWaitCursor(const WHeskWaitCursor&) = delete;

private:
    HCURSOR m_before;
};
