#pragma once

#include "tavolin/base/files/file_types.h"

#include <filesystem>
#include <memory>
#include <string>
#include <vector>

struct canvas;

// A type of file as a painter uses it: how pictures get into it, and how they are opened again. What is asked and told
// on the way is answered as Questions do.
class FileKind
{
public:
    // `place_in_dialog`: among the types that Save As offers; -1 for what is saved only where it was opened.
    FileKind(file_type_id type, std::string name, int place_in_dialog);
    virtual ~FileKind() = default;

    const std::string& Name() const { return m_name; } // "png", as its files end
    bool IsOfDialogs() const { return m_place_in_dialog >= 0; }
    bool CanBeOpened() const { return m_type != file_type_id::eps; }
    virtual bool Takes(const canvas& document) const; // whether it is a movie, or none

    virtual canvas& NewPicture(const std::filesystem::path& file) const; // which is going to lie there
    virtual std::vector<std::string> Save(canvas& document, const std::filesystem::path& file) const; // what was asked
    canvas* Open(const std::filesystem::path& file) const;

protected:
    virtual bool OpenWindow(const std::filesystem::path& file) const;

private:
    const file_type_id m_type;
    const std::string m_name;
    const int m_place_in_dialog;
};

// The program's own type comes first, then all others, movies and sketchbooks.
const std::vector<std::unique_ptr<FileKind>>& file_kinds();
