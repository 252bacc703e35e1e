#pragma once

#include "ostro/ui/html_dialog.h"
#include "ostro/ui/javascript_ext.h"
#include "ostro/ui/page_commands.h"

#include <map>
#include <string>

// What the resource center is told about itself: its size, and what it shows first.
class CResourceCenterData
{
public:
    bool LoadConfiguration(const std::wstring& path);
    // "width=800|height=600", or up to three words: two subtopics and a message.
    void ParseProperties(const std::string& text);
    std::string GetProperty(const std::string& name) const;
    std::string ToXML() const; // values stand in it as they are

private:
    std::map<std::string, std::string> m_properties;
};

// A large window without a title, which a page moves by itself.
class CResourceCenterWnd : public WDIMsgUXDlg
{
public:
    CResourceCenterWnd(CMessagingSystem& system, HWND owner, SIZE page, const CResourceCenterData& data);

    bool Open(const std::wstring& address) { return !(m_address = address).empty(); }
    void StartMoveWindow(); // until the button is released
    int GetResult() { return Page().GetResult(); }

protected:
    bool OnInitDialog() override;
    void OnDocumentComplete(const std::wstring& address) override;
    bool OnBeforeNavigate2(const std::wstring& address) override;
    bool AdjustWizardSize() override { return false; }

private:
    CJavascriptExt m_script;
    std::wstring m_address;
};

class CResourceCenterPage : public CHeskMessagePage
{
public:
    CResourceCenterPage(CMessagingSystem& system, CResourceCenterWnd& window)
        : CHeskMessagePage(system, window, L"ResourceCenter"), m_window(window)
    {
    }

protected:
    bool ProcessCommand(const CHeskCommand& command) override;

private:
    CResourceCenterWnd& m_window;
};
