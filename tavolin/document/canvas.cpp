#include "tavolin/document/canvas.h"

#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/thumbnail_cache.h"
#include "tavolin/upcalls/ended_pictures.h"

#include "platform/toolbox/memory.h"

#include <algorithm>

namespace
{

canvas* the_current_document = nullptr;

std::vector<canvas*>& every_document()
{
    static auto& documents = *new std::vector<canvas*>; // pictures that end with the program still ask for it
    return documents;
}

bool ends_with_separator(const TNxStringUTF8& path)
{
    return path.Length() > 0 && path.GetChar(path.Length() - 1) == L'/';
}

} // namespace

canvas::canvas() : marquee(std::make_unique<SelectionMarquee>())
{
    every_document().push_back(this);
}

canvas::~canvas()
{
    std::erase(every_document(), this);
    if (the_current_document == this)
        the_current_document = nullptr;
    forget_painted_bounds(*this);
    forget_copied_document(this);
    forget_carried_document(this);
    forget_played_document(this);
    release_cruiser(clone_document);
    delete_movie(frame_of);
    if (paper_texture)
        DisposeHandle(paper_texture);
}

const std::vector<canvas*>& existing_documents()
{
    return every_document();
}

canvas* current_document()
{
    return the_current_document;
}

void set_current_document(canvas* document)
{
    the_current_document = document;
}

void canvas::SetFileName(const TNxStringUTF8& file)
{
    file_name = file;
}

void canvas::SetFolder(const TNxStringUTF8& path)
{
    folder = path.Length() < 2 ? TNxStringUTF8() : path;
    if (folder.Length() > 0 && !ends_with_separator(folder))
        folder += '/';
}

TNxStringUTF8 canvas::GetFilePath() const
{
    TNxStringUTF8 path = folder;
    path += file_name;
    return path;
}

void canvas::SetFilePath(const TNxStringUTF8& path)
{
    const uint32_t separator = path.FindCharPosFromRight('/');
    const uint32_t start = separator == TNxStringUTF8::kNotFound ? 0 : separator + 1;
    SetFolder(path.SubString(0, start));
    SetFileName(path.SubString(start, path.Length() - start));
}

void canvas::SetPaper(Handle texture)
{
    if (paper_texture && paper_texture != texture)
        DisposeHandle(paper_texture);
    paper_texture = texture;
}
