#pragma once

#include "tavolin/base/binding/event_handler.h"
#include "tavolin/framework/core/object.h"
#include "tavolin/touch/tactiva.h"

#include <memory>
#include <string>
#include <utility>
#include <vector>

// The dialogs of the touch mode: layouts in Framework/Dialogs that fill the main window. Their buttons name
// "onActionClick", whose id says what to do, and their palettes "onClosed".

class CTactiva::CTactivaDialog
{
public:
    explicit CTactivaDialog(CTactiva& tactiva);
    virtual ~CTactivaDialog();
    CTactivaDialog(const CTactivaDialog&) = delete;
    CTactivaDialog& operator=(const CTactivaDialog&) = delete;

    virtual Framework::Object* Show() = 0; // its layout; null: there is nothing to show
    virtual void HandleAction(intptr_t sender);
    virtual void HandleClosed();
    virtual std::string GetActionId() const { return m_action_id; }
    virtual void HandleResult(const std::string& id) = 0; // ends the dialog
    virtual void UnloadLayout();
    virtual bool KeepsLayout() const { return false; }
    virtual bool ReturnsToGettingStarted() const;
    virtual void SetReturnToGettingStarted(bool returns) { m_returns = returns; }
    virtual void SendCloseModal();

protected:
    virtual Framework::Object* LoadLayout(const std::wstring& name); // once, until it is unloaded
    void Close() { m_tactiva.CloseDialog(); }                        // it is gone after that

    CTactiva& m_tactiva;

private:
    void TakeClosed(intptr_t sender);

    DataBinding::EventHandler<CTactivaDialog> m_action, m_closed;
    std::string m_action_id;
    Framework::Object* m_layout = nullptr; // owned until it closes
    bool m_returns = false;
};

class CGettingStartedDialog : public CTactiva::CTactivaDialog
{
public:
    using CTactivaDialog::CTactivaDialog;
    Framework::Object* Show() override;
    void HandleResult(const std::string& id) override;
    bool KeepsLayout() const override { return true; }

private:
    struct Entry {
        Entry(const std::string& name, const std::wstring& text, bool exists)
            : title(name, text), enabled(name + "-enabled", exists)
        {
        }
        DataBinding::DataSource<std::wstring> title;
        DataBinding::DataSource<bool> enabled;
    };
    std::vector<std::unique_ptr<Entry>> m_entries;
};

class COpenDialog : public CTactiva::CTactivaDialog
{
public:
    using CTactivaDialog::CTactivaDialog;
    Framework::Object* Show() override { return LoadLayout(L"File Open Dialog"); }
    void HandleResult(const std::string& id) override;

private:
    DataBinding::DataSource<std::wstring> m_folder{"open-file-path", L""}, m_name{"open-file-name", L""};
};

class CSaveDialog : public CTactiva::CTactivaDialog
{
public:
    // It begins in the document's folder, if no other is given.
    explicit CSaveDialog(CTactiva& tactiva, std::wstring first_folder = {})
        : CTactivaDialog(tactiva), m_first_folder(std::move(first_folder))
    {
    }
    Framework::Object* Show() override;
    void HandleResult(const std::string& id) override;

private:
    DataBinding::DataSource<std::wstring> m_folder{"save-file-path", L""}, m_name{"save-file-name", L""};
    const std::wstring m_first_folder;
};

class CReplaceDialog : public CTactiva::CTactivaDialog
{
public:
    using CTactivaDialog::CTactivaDialog;
    Framework::Object* Show() override;
    void HandleResult(const std::string& id) override;

private:
    DataBinding::DataSource<std::wstring> m_caption{"dsReplaceCaption", L""};
};

class CRevertDialog : public CTactiva::CTactivaDialog
{
public:
    using CTactivaDialog::CTactivaDialog;
    Framework::Object* Show() override { return LoadLayout(L"Revert"); }
    void HandleResult(const std::string& id) override;
};

class CAboutDialog : public CTactiva::CTactivaDialog
{
public:
    using CTactivaDialog::CTactivaDialog;
    Framework::Object* Show() override { return LoadLayout(L"About"); }
    void HandleResult(const std::string&) override { Close(); }
};

// A name in at most `limit` characters, or as many as `pixel_limit` holds when all of it is `width` pixels wide.
std::wstring fitted_title(const std::wstring& title, int width, int pixel_limit, int limit);

// --- The commands of the touch mode
void touch_open_command();
void touch_save_command();
void touch_save_as_command();
void touch_revert_command();
void touch_about_command();
