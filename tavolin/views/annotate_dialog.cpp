#include "tavolin/views/annotate_dialog.h"

#include "platform/toolbox/port_scopes.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/mouse_waits.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/inverting_pen.h"
#include "tavolin/layers/annotations.h"
#include "tavolin/upcalls/view_beside_dialog.h"

namespace
{

class AnnotateDialog : public CDialogHandler
{
public:
    explicit AnnotateDialog(canvas& document)
        : CDialogHandler({.dialog = dialog_id, .secondary = document.window}), m_document(document)
    {
        select_annotation(document, nullptr);
        if (IsOpen())
            move_dialog_aside(Dialog(), document);
    }
    ~AnnotateDialog() override { select_annotation(m_document, nullptr); }

private:
    static constexpr int16_t dialog_id = 119;

    bool FilterKey(uint8_t character, const EventRecord&) override
    {
        constexpr uint8_t backspace = 8, forward_delete = 127;
        annotation* const note = selected_annotation();
        if (!note || (character != backspace && character != forward_delete))
            return false;
        remove_annotation(m_document, *note);
        return true;
    }

    void SecondaryMouseOver(const EventRecord& event, Point) override
    {
        if (!show_view_cursor(event.modifiers))
            set_cursor(cursor_arrow);
    }

    Request SecondaryMouseDown(const EventRecord& event, Point press) override
    {
        if (press_moves_view(m_document, press, event.modifiers))
            return Request::GoOn;
        if (annotation* const hit = find_annotation_at(m_document, press)) {
            select_annotation(m_document, hit);
            return Request::GoOn;
        }
        const Point release = DragLine(press);
        if (release != press) {
            const Point source = m_document.WindowToPicturePoint(press);
            select_annotation(m_document, add_annotation(m_document, annotated_picture_at(m_document, source), source,
                                                         m_document.WindowToPicturePoint(release)));
        }
        return Request::GoOn;
    }

    Point DragLine(Point press) const
    {
        const CurrentPort port(m_document.window); // the pointer is asked for there
        Point end = press;
        const auto invert_line = [&] { InvertingPen(m_document).WindowLine(press, end); };
        invert_line();
        for (Point pointer = press; wait_click_or_drag(pointer) == MouseWait::Moved;) {
            invert_line();
            end = pointer;
            invert_line();
        }
        invert_line();
        return end;
    }

    canvas& m_document;
};

} // namespace

void run_annotate_dialog()
{
    canvas* const document = current_document();
    if (!document || !document->view)
        return;
    if (!annotations_shown())
        toggle_show_annotations();
    AnnotateDialog dialog(*document);
    dialog.RunModal();
}
