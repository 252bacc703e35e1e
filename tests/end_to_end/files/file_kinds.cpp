#include "tests/end_to_end/files/file_kinds.h"

#include "platform/toolbox/paths.h"
#include "tavolin/base/files/file_type_table.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/save_format.h"
#include "tavolin/io/document_opening.h"
#include "tavolin/io/movies/movie.h"
#include "tavolin/io/movies/new_movies.h"
#include "tavolin/sketchbook/sketchbook.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/sketchbook_files.h"
#include "tests/end_to_end/files/questions.h"

namespace fs = std::filesystem;

namespace
{

constexpr int width = 300, height = 200;

NewDocument new_picture()
{
    NewDocument wanted;
    wanted.width = width;
    wanted.height = height;
    return wanted;
}

// Movies are their files from the beginning.
class MovieKind : public FileKind
{
public:
    MovieKind() : FileKind(file_type_id::movie, "frm", -1) {}

    bool Takes(const canvas& document) const override { return document.frame_of; }
    canvas& NewPicture(const fs::path& file) const override
    {
        new_movie(2, new_picture(), to_wide(file));
        return *current_document();
    }
    std::vector<std::string> Save(canvas& document, const fs::path& file) const override
    {
        m_shown_frame = document.frame_of->current_frame;
        movie_store_current_frame(document.frame_of);
        if (const fs::path own = document.frame_of->frames->Path().GetUTF8(); own != file)
            fs::copy_file(own, file);
        return {};
    }

private:
    bool OpenWindow(const fs::path& file) const override // at the same frame
    {
        return open_frame_stack(to_wide(file), false) && movie_go_to_frame(current_movie(), m_shown_frame);
    }

    mutable int m_shown_frame = 0;
};

// So are the pages of sketchbooks; other pictures are imported.
class SketchbookKind : public FileKind
{
public:
    SketchbookKind() : FileKind(file_type_id::riff, "sktp", -1) {}

    canvas& NewPicture(const fs::path& file) const override
    {
        {
            Drafton::SketchbookSQLiteIO made;
            made.OpenBook(to_wide(file), {width, height, 0, 72, 0});
        }
        OpenWindow(file);
        return *current_document();
    }
    std::vector<std::string> Save(canvas& document, const fs::path& file) const override
    {
        if (Drafton::is_sketchbook_page(&document)) {
            const Questions saving;
            ExecuteCommandByKey("MenuFile|Save");
            return saving.Asked();
        }
        const fs::path imported = fs::path(file).replace_extension(".imported.rif");
        const std::vector<std::string> asked = file_kinds().front()->Save(document, imported);
        const Questions importing; // what opening tells is no loss
        NewPicture(file);
        Drafton::get_sketchbook().ImportPage(to_wide(imported));
        close_document(Drafton::get_sketchbook().CurrentPicture());
        return asked;
    }

private:
    bool OpenWindow(const fs::path& file) const override { return Drafton::open_sketchbook_file(to_wide(file)); }
};

} // namespace

FileKind::FileKind(file_type_id type, std::string name, int place_in_dialog)
    : m_type(type), m_name(std::move(name)), m_place_in_dialog(place_in_dialog)
{
}

bool FileKind::Takes(const canvas& document) const
{
    return !document.frame_of;
}

canvas& FileKind::NewPicture(const fs::path&) const
{
    open_new_document(new_picture());
    return *current_document();
}

std::vector<std::string> FileKind::Save(canvas& document, const fs::path& file) const
{
    if (!IsOfDialogs()) { // it is the type of files that were opened
        document.SetFilePath(to_wide(file));
        save_format_of(document).SetType(m_type);
        document.from_file = true;
    }
    const Questions saving(IsOfDialogs() ? file : fs::path(), m_place_in_dialog);
    ExecuteCommandByKey(IsOfDialogs() ? "MenuFile|Save_As" : "MenuFile|Save");
    return saving.Asked();
}

bool FileKind::OpenWindow(const fs::path& file) const
{
    return open_document_by_path(to_wide(file));
}

// Paths of files stay out of the picture.
canvas* FileKind::Open(const fs::path& file) const
{
    const Questions opening({}, 0, IDNO);
    return OpenWindow(file) ? current_document() : nullptr;
}

const std::vector<std::unique_ptr<FileKind>>& file_kinds()
{
    static const std::vector<std::unique_ptr<FileKind>> kinds = [] {
        std::vector<std::unique_ptr<FileKind>> made;
        const auto add = [&made](file_type_id type, int place) {
            made.push_back(std::make_unique<FileKind>(type, file_format_extension(type) + 1, place));
        };
        const std::vector<EnabledFileType> types = enabled_file_types();
        for (size_t i = 0; i < types.size(); ++i)
            add(types[i].id, int(i));
        add(file_type_id::pict, -1);
        made.push_back(std::make_unique<MovieKind>());
        made.push_back(std::make_unique<SketchbookKind>());
        return made;
    }();
    return kinds;
}
