#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Where a file dialog starts. Each kind of file remembers, from one session to the next, the folder that was chosen
// last. Pictures forget the program's own folder, where a template was put: the next picture is none.
struct FileDialogLocation {
    const char* kind;
    enum class FirstFolder { documents, pictures, support } first;

    std::wstring GetPath() const;                   // ends with "/"
    void SetPath(const std::wstring& folder) const; // the support folder stays
};

// The kinds: "SketchbookSaveAs", "SketchbookOpen", "FileSaveAs", "FileOpen", "Movies", "DuridAzar" (nozzles made from
// layers), "Friskets", "Sessions", "Weavings", "Gradations", "Lightings", "BrushLibrary", "ColorMixerPad",
// "CustomPalettes", "BrushLooks", "Nozzles", "ImagePortfolio", "Papers", "Patterns", "KeySets", "WorkspaceArchives",
// "ColorMixerColors" and "SupportFolder". Others count as "Papers".
const FileDialogLocation& dialog_location(std::string_view kind);
const FileDialogLocation& get_library_location(int16_t library_kind);
