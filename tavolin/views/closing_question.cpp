#include "tavolin/views/closing_question.h"

#include "tavolin/base/texts/filled_text.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/document/automatic_names.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/save_format.h"
#include "tavolin/document/selection.h"
#include "tavolin/io/document_saving.h"
#include "tavolin/io/kept_parts.h"
#include "tavolin/io/movies/movie.h"
#include "tavolin/io/recent_documents.h"
#include "tavolin/sketchbook/sketchbook.h"
#include "tavolin/touch/tactiva.h"
#include "tavolin/upcalls/event_loop.h"
#include "tavolin/views/edit_area.h"

namespace
{

enum class Answer { Yes = 1, No = 2, Cancel = 3 };

bool frames_lack_something(canvas& document)
{
    return document.frame_of && document.frame_of->change_in_picture != document.last_change &&
           !type_keeps_all(document, file_type_id::movie);
}

// A picture that was saved a moment ago is still unsaved where its type of file leaves something out.
Answer ask_save_changes(canvas& document)
{
    const bool file_lacks_something =
        frames_lack_something(document) ||
        (document.from_file && !type_keeps_unsaved(document, save_format_of(document).format));
    const std::wstring question = filled_text(
        StringTable::Instance().Lookup(L"Message Boxes", file_lacks_something ? L"ConfirmSaveWhole" : L"ConfirmSave"),
        {document.file_name});
    redraw_windows(); // what closed before has changed them, and none is drawn below a question
    return Answer(show_message_box(question, MessageBoxType::YesNoCancel));
}

// Selecting, to copy a part for instance, is no work that is lost with the picture; a drawn selection may be.
bool is_worth_a_question(canvas& document)
{
    if (frames_lack_something(document))
        return true;
    const bool has_drawn_selection = picture_has_selection(&document) && !document.selection_is_rect;
    return unsaved_work(document) >= (has_drawn_selection ? UnsavedWork::Selection : UnsavedWork::Picture);
}

} // namespace

bool confirm_close_document(canvas& document)
{
    const DbryEditArea* const area = find_edit_area_for_window(document.window);
    if (document.frame_of && movie_store_current_frame(document.frame_of) && !frames_lack_something(document))
        return true;
    if (Drafton::is_sketchbook_page(&document))
        return Drafton::get_sketchbook().MayClosePage();
    if (!is_worth_a_question(document) || (area && area->IsBrushCreatorPad()))
        return true;
    switch (ask_save_changes(document)) {
    case Answer::Yes:
        if (touch_mode_is_on()) {
            EnsureDocumentLocation(document);
            if (!get_tactiva().SaveOrAskForPlace([&document] { return save_closing_document(document); }))
                return false;
        } else if (!save_closing_document(document)) {
            return false;
        }
        mark_document_modified(&document, false);
        add_recent_document(document.GetFilePath(), document.file_name, document.GetWindowBoundsText());
        return true;
    case Answer::No:
        return true;
    default:
        return false;
    }
}

void remember_closed_document(const canvas& document)
{
    if (document.from_file)
        set_recent_document_frame(document.GetFilePath(), document.GetWindowBoundsText());
}
