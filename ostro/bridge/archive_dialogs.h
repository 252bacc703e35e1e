#pragma once

#include "ostro/bridge/messaging_system.h"
#include "platform/windows/dialogs/dialog_window.h"

#include <string>

namespace Mivex::Ostro
{

// Frames around a window with messages. They are as large as the first message wants to be, and some more.
class CMessageDialog : public DialogWindow
{
public:
    explicit CMessageDialog(CMessagingSystem& system);

    int DoModal();
    void EndDialog(int result) { End(result); }

protected:
    virtual HWND CreateContent(const RECT& place) = 0;
    virtual SIZE GetInitialSize() const = 0; // in pixels of an ordinary display

    SIZE GetMessageSize() const;

    CMessagingSystem& m_system;

private:
    void Command(int id, int event, HWND control) override;
    void Resized(SIZE client) override;
    bool PressKey(int key) override;

    HWND m_content = nullptr; // the messaging system's
};

class CMessageWindowDialog : public CMessageDialog
{
public:
    CMessageWindowDialog(CMessagingSystem& system, const std::string& id) : CMessageDialog(system), m_id(id) {}
    ~CMessageWindowDialog() override { m_system.DestroyMessageWindow(); }

protected:
    HWND CreateContent(const RECT& place) override;
    SIZE GetInitialSize() const override;

private:
    const std::string m_id;
};

class CMessageArchiveDialog : public CMessageDialog
{
public:
    using CMessageDialog::CMessageDialog;
    ~CMessageArchiveDialog() override { m_system.DestroyArchiveWindow(); }

protected:
    HWND CreateContent(const RECT& place) override;
    SIZE GetInitialSize() const override;
};

} // namespace Mivex::Ostro
