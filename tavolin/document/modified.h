#pragma once

struct canvas;

// Tells that a document changed, or that it stands as its file does. A change also drops the small pictures of what
// is being worked on, and asks for a refresh of the palettes.
void mark_document_modified(canvas* document, bool modified);

// Around a change of what is selected, and of nothing that a file would miss.
class ChangeOfSelectionAlone
{
public:
    explicit ChangeOfSelectionAlone(canvas& document);
    ~ChangeOfSelectionAlone();
    ChangeOfSelectionAlone(const ChangeOfSelectionAlone&) = delete;

private:
    canvas& m_document;
    const bool m_was_as_saved;
};
bool is_as_saved_but_for_selection(const canvas& document);

// Raised by changes; the idle pass refreshes the palettes that show document state and clears it.
bool& pending_refresh_flag();
