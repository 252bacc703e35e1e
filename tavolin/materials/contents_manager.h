#pragma once

#include "platform/toolbox/types.h"

#include <memory>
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

// One file of content that the user may change: the user's copy when there is one, else the shipped file is
// copied there first.
class DauberyContents
{
public:
    virtual ~DauberyContents();

    // 0, or -43 when there is neither a user's copy nor a shipped file. `kind` 'PATL' and 'NOZL' name folders.
    Err Open(const std::wstring& name, OSType kind = 0, bool quiet = false);
    void Close();

    int16_t GetRefNum() const { return resource_file; } // -1 when closed, or not a resource file
    std::wstring GetBaseFolderPath() const;             // of the shipped file
    std::wstring GetLocatedFolderPath() const;          // where Open found it; empty before
    std::wstring GetPath() const;

private:
    std::wstring name;
    std::wstring located_folder;
    int16_t resource_file = -1;
};

class ContentsManager
{
public:
    ContentsManager();
    ~ContentsManager();

    // The name as installed. Usable before everything else, also before `main`.
    static std::wstring GetContentName(ContentName name);

    // Missing user folders are made. Empty once the manager has gone.
    std::wstring GetFolderPath(FolderKind kind);

    // The record of a file that stays open while the program runs.
    DauberyContents& Record(ContentName name);

    const std::wstring& WorkspaceName() const;

private:
    struct State;
    std::unique_ptr<State> state;
};

ContentsManager& GetContentsManager();

// The settings' resource file of the workspace; -1 when it is not open.
int16_t main_resource_file();

// Steps of the program's start and end.
bool contents_start_check(bool reset_workspace); // true: the program cannot start
void free_contents_manager();
