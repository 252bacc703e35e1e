#pragma once

#include "platform/toolbox/types.h"

#include <map>
#include <string>

// Where the program finds its content: what is shipped, read-only, and the user's copies and additions.
// Paths end with a separator when they name a folder.

enum class FolderKind {
    Program = 0,
    Shipped = 1,
    Support = 2,    // the user's, shared by all workspaces: colour sets, templates
    User = 3,       // of the current workspace
    Workspaces = 4, // the parent of all workspaces
    Framework = 5,  // layouts, images and pop-ups of the interface
    Documents = 6,
};

enum class ContentName {
    MainResourceFile = 1,
    SeparationTables = 2,
    SelectionsLibrary = 3,
    GradientLibrary = 4,
    WeaveLibrary = 5,
    LookLibrary = 6,
    PaperLibrary = 7,
    NozzleFolder = 8,
    ImagePortfolio = 9,
    ScriptLibrary = 10,
    LightingLibrary = 11,
    PatternFolder = 12,
    ColourSet = 14,
    BrushesFolder = 15,
    DefaultBrushLibrary = 16,
    SupportResourceFile = 17,
    ColourProfileFolder = 20,
    TemplateFolder = 21,
    PreferenceFile = 23,
    PaintingStyles = 24,
    SmartStrokes = 25,
    PaintingPresets = 26,
    CustomPaintingStyle = 27,
    DigestTable = 28,
    PresetFolder = 29,
    PaperPreviews = 30,
};

// One file of content that the user may change. The shipped file is copied to the user's folder before it is
// used for the first time; what the user has there is never replaced.
class DauberyContents
{
public:
    explicit DauberyContents(ContentName what) : m_content(what) {}
    ~DauberyContents();
    DauberyContents(const DauberyContents&) = delete;
    DauberyContents& operator=(const DauberyContents&) = delete;

    // 0, or -43 when neither the user nor the program has the file. `folder_of` 'PATL' or 'NOZL' makes an empty
    // folder for the user's own libraries instead of a copy.
    Err Open(OSType folder_of = 0);
    void Close(); // and forgets where the file was found

    int16_t GetRefNum() const { return m_resource_file; }  // -1 when closed, or not a resource file
    const std::wstring& GetPath() const { return m_path; } // of the located file; empty before
    std::wstring GetLocatedFolderPath() const;
    static std::wstring GetBaseFolderPath(); // of the shipped file

private:
    Err Locate(OSType folder_of);

    const ContentName m_content;
    std::wstring m_path;
    int16_t m_resource_file = -1;
};

class ContentsManager
{
public:
    // The name as installed. A constant: it may be asked for before `main`.
    static std::wstring GetContentName(ContentName name);

    // The user's folders are made when they are missing; empty when that fails.
    std::wstring GetFolderPath(FolderKind kind) const;

    // The record of a file that stays open while the program runs.
    DauberyContents& Record(ContentName name);

    void CloseAll(); // writes what changed

    const std::wstring& WorkspaceName() const { return m_workspace; }
    // A plain name, of a workspace that exists or is made. Everything open must have been closed before.
    bool SwitchWorkspace(const std::wstring& name);

    // Moves the workspace's folder aside, so that the next start finds everything as shipped.
    bool SetWorkspaceAside();

private:
    friend ContentsManager& GetContentsManager();
    ContentsManager();

    std::wstring m_workspace;
    std::map<ContentName, DauberyContents> m_records;
};

ContentsManager& GetContentsManager();

// A file below the shipped contents, found without regard to case; empty when it is missing. `relative` may name
// folders.
std::wstring find_shipped_file(const std::wstring& relative);

// Whether a text can stand as one name in a folder: not empty, no separators, not only dots.
bool is_plain_name(const std::wstring& name);

// The settings' resource file of the workspace; -1 when it is not open.
int16_t main_resource_file();

// Steps of the program's start. The first finds the folders and opens what exists already; true: the program
// cannot start. The second makes what is missing.
bool contents_start_check(bool reset_workspace);
bool open_main_contents();
