#pragma once

#include "platform/windows/handles.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

// Questions to the user that the platform asks by itself. All run until they are answered; timers go on.

constexpr uint32_t MB_OK = 0;
constexpr uint32_t MB_OKCANCEL = 1;
constexpr uint32_t MB_YESNO = 2;
constexpr uint32_t MB_YESNOCANCEL = 3;
constexpr uint32_t MB_RETRYCANCEL = 4;
constexpr uint32_t MB_TYPEMASK = 15;
constexpr uint32_t MB_ICONSTOP = 0x10;
constexpr uint32_t MB_ICONERROR = MB_ICONSTOP;
constexpr uint32_t MB_ICONQUESTION = 0x20;
constexpr uint32_t MB_ICONEXCLAMATION = 0x30;
constexpr uint32_t MB_ICONWARNING = MB_ICONEXCLAMATION;
constexpr uint32_t MB_ICONINFORMATION = 0x40;
constexpr uint32_t MB_ICONMASK = 0xF0;
constexpr uint32_t MB_DEFBUTTON1 = 0;
constexpr uint32_t MB_DEFBUTTON2 = 0x100;
constexpr uint32_t MB_DEFBUTTON3 = 0x200;
constexpr uint32_t MB_DEFMASK = 0x300;
constexpr uint32_t MB_APPLMODAL = 0;
constexpr uint32_t MB_TASKMODAL = 0x2000;
constexpr uint32_t MB_SETFOREGROUND = 0x10000;
constexpr uint32_t MB_TOPMOST = 0x40000;

constexpr int IDOK = 1, IDCANCEL = 2, IDRETRY = 4, IDYES = 6, IDNO = 7;

int MessageBoxW(HWND owner, const std::wstring& text, const std::wstring& title, UINT form);
int MessageBoxA(HWND owner, const char* text, const char* title, UINT form);
bool MessageBeep(UINT form);

constexpr uint32_t FOS_OVERWRITEPROMPT = 0x2;
constexpr uint32_t FOS_FORCEFILESYSTEM = 0x40;
constexpr uint32_t FOS_PATHMUSTEXIST = 0x800;
constexpr uint32_t FOS_FILEMUSTEXIST = 0x1000;
constexpr uint32_t FOS_NOTESTFILECREATE = 0x10000;
constexpr uint32_t FOS_DEFAULTNOMINIMODE = 0x20000000;
constexpr uint32_t FOS_FORCEPREVIEWPANEON = 0x40000000;

struct FileDialogFilter {
    std::wstring name;    // as shown
    std::wstring pattern; // "*.tif;*.tiff"
};

// A combo box below the list of files, shown for one filter or for all.
struct FileDialogOption {
    std::vector<std::wstring> items;
    int selected = 0;
    int filter = -1; // index; -1: every filter
};

// A check box below the list of files.
struct FileDialogCheck {
    enum class Choice : uint8_t { Free, Off, On }; // the last two: shown so, and not to be changed

    std::wstring title;
    bool checked = false;        // what the user chose, whatever is shown
    std::vector<Choice> choices; // for each filter
    std::vector<Choice> renewed; // for each filter: what a change to it makes of `checked`; Free: nothing

    static Choice At(const std::vector<Choice>& by_filter, int filter);
};

struct FileDialogPlace {
    std::wstring name, path;
};

struct FileDialog {
    HWND owner = nullptr;
    std::wstring title;
    std::wstring folder; // where it starts; the chosen file's folder afterwards, ending with "/"
    std::wstring name;   // proposed; the chosen name afterwards
    std::vector<FileDialogFilter> filters;
    int filter = 0;                 // chosen, from 0
    std::wstring default_extension; // without the dot
    std::vector<FileDialogOption> options;
    std::vector<FileDialogCheck> checks;
    std::vector<FileDialogPlace> places;     // besides those that everybody has
    std::string memory_key;                  // remembers its folder under this name when not empty
    uint32_t flags = 0;                      // FOS_
    bool save = false;                       // the name gets the extension of its filter; replacing is asked for
    std::vector<std::wstring> extra_buttons; // at most two, by their titles
    int extra_pressed = -1; // this one has ended the dialog, which counts as cancelled, but tells its folder

    bool Run(); // false, and nothing changed, when it is cancelled
    std::wstring Path() const { return folder + name; }
};

// What the Open dialog shows of a file.
class NativeBitmap;
struct FilePreview {
    std::unique_ptr<NativeBitmap> picture; // null: the platform may find one itself
    std::wstring text;                     // lines below it
};

// Makes the preview of a file, with a picture at most `side` pixels wide and high.
using PreviewMaker = FilePreview (*)(const std::wstring& path, int side);
void set_preview_maker(PreviewMaker maker); // null takes it away
FilePreview preview_of_file(const std::wstring& path, int side);
