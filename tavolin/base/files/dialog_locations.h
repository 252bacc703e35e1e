#pragma once

#include <cstdint>
#include <string>

// Where a file dialog starts. Each kind of file remembers, from one session to the next, the folder that was chosen
// last.
struct file_dialog_location {
    const char* kind;
    enum class first_folder { documents, pictures, support } first;

    std::wstring GetPath() const;                   // ends with "/"
    void SetPath(const std::wstring& folder) const; // the support folder stays
};

// The kinds: "SketchbookSaveAs", "SketchbookOpen", "FileSaveAs", "FileOpen", "Movies", "DuridAzar" (nozzles made from
// layers), "Friskets", "Sessions", "Weavings", "Gradations", "Lightings", "BrushLibrary", "ColorMixerPad",
// "CustomPalettes", "BrushLooks", "Nozzles", "ImagePortfolio", "Papers", "Patterns", "KeySets", "WorkspaceArchives",
// "ColorMixerColors" and "SupportFolder". Others count as "Papers".
const file_dialog_location& dialog_location(const std::string& kind);
const file_dialog_location& get_library_location(int16_t library_kind);
