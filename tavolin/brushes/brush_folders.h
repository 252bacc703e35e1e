#pragma once

#include <filesystem>
#include <string>
#include <vector>

// Brushes on disk: a folder for each library, in it one for each category with an icon beside it, and in that the files
// of the variants. The tree exists twice: as shipped, and with what the user changed or added. Names are UTF-8.

enum class BrushRoot { Program = 0, User = 3 };

struct BrushName {
    std::string library;
    std::string category;
    std::string variant;

    friend bool operator==(const BrushName&, const BrushName&) = default;
};

enum class VariantFile { Definition, DabPreview, StrokePreview, CapturedDab };

std::filesystem::path brushes_folder(BrushRoot root);
std::filesystem::path library_folder(const std::string& library, BrushRoot root);
std::filesystem::path category_folder(const std::string& library, const std::string& category, BrushRoot root);
std::filesystem::path category_icon_file(const std::string& library, const std::string& category, BrushRoot root);
std::filesystem::path variant_file(const BrushName& brush, VariantFile file, BrushRoot root);
std::filesystem::path custom_variant_xml(const BrushName& brush);  // the user's changed copy
std::filesystem::path custom_captured_dab(const BrushName& brush); // the image that it paints with
bool is_there(const std::filesystem::path& path);

// The user's file, else the shipped one; empty when there is neither.
std::filesystem::path find_variant_file(const BrushName& brush, VariantFile file);

// The folder of a library that is known by its file name: an extension gives way to " Brushes". Separators become "-".
// Empty when it cannot name a library: folders that begin with a dot are never listed.
std::string library_folder_name(std::string library);

// The same for a name that may be that of a folder already, which then counts as it is.
std::string find_library_folder(const std::string& library);

// A name from a script or an older file as part of a path: separators become "-". Empty when it cannot name a brush:
// a dot begins it, or the program itself uses that name.
std::string brush_file_name(std::string name);

// --- Listings, in the order of their names. The user's come first, shipped ones of the same name are left out.
std::vector<std::string> list_brush_libraries();
std::vector<std::string> list_brush_categories(const std::string& library); // those with an icon
std::vector<std::string> list_brush_variants(const std::string& library, const std::string& category);
bool category_has_variants(const std::filesystem::path& folder);

// Makes the user's folder for every category of a shipped library; false when one cannot be made.
bool mirror_category_folders(const std::string& library);

// Takes back the user's changes of a category, with `previews` also the pictures made of them.
void restore_category_files(const std::filesystem::path& folder, bool previews);

// By which a workspace knows a category.
inline std::string make_workspace_key(const std::string& library, const std::string& category)
{
    return library + "{89400D24-F441-435a-8AE4-54BD2613A5BB}" + category;
}

// The variant that was chosen last in a category; reading answers an empty name when there is none.
bool write_category_data(const std::string& library, const std::string& category, const std::string& variant);
bool write_category_data(const std::filesystem::path& category, const std::string& variant); // in any folder
std::string read_category_data(const std::string& library, const std::string& category);
