#pragma once

#include "ostro/ui/html_dialog.h"
#include "ostro/ui/ui_timer.h"

#include <memory>
#include <string>
#include <vector>

// A small window with one page of the web, or of a message, and the way back. Every address that it asks was clicked.
class CHeskHTMLBrowser : public CHeskHTMLDialog
{
public:
    CHeskHTMLBrowser(CMessagingSystem& system, HWND owner, const std::wstring& address, SIZE page); // 0: 600 by 400
    ~CHeskHTMLBrowser() override;

    std::wstring Location() const override { return m_address; }
    bool HasShownPage() const { return m_has_shown; } // false: nothing came

protected:
    bool OnInitDialog() override;
    bool OnBeforeNavigate2(const std::wstring& address) override;
    void OnCommand(int control) override;
    void LayoutControl(SIZE client) override;
    void Paint(HDC context, const RECT& client) override;
    bool AdjustWizardSize() override { return false; }
    void Refresh() override { GoTo(m_place); } // as the server has it now

    void OnProgressChange(int progress, int maximum); // no maximum: nothing is on its way
    void OnCommandStateChange(int command, bool enabled);
    void OnSetSecureLockIcon(int state);

private:
    void Open(const std::wstring& address, size_t place);
    void Arrived(const std::wstring& address, size_t place, const std::wstring& file);
    void GoTo(size_t place);

    std::vector<std::wstring> m_visited;
    size_t m_place = 0; // among them
    const std::wstring m_first;
    std::wstring m_address; // that shows
    int m_question = 0;     // the last one counts
    bool m_has_shown = false;
    int m_progress = 0, m_maximum = 0;
    bool m_secure = false;
    std::shared_ptr<bool> m_alive = std::make_shared<bool>(true);
};
