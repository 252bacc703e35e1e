#pragma once

struct canvas;

// Tells that a document changed, or that it stands as its file does. A change also drops the small pictures of what
// is being worked on, and asks for a refresh of the palettes.
void mark_document_modified(canvas* document, bool modified);

// What would be gone if a document were closed now, the least first.
enum class UnsavedWork { None, Selection, Picture };
UnsavedWork unsaved_work(const canvas& document);

// Around a change that leaves the picture as it is: of the selection, or of what is no work, such as the layer that is
// chosen, and what is shown beside the picture.
class SmallChange
{
public:
    SmallChange(canvas& document, UnsavedWork work);
    ~SmallChange();
    SmallChange(const SmallChange&) = delete;

private:
    canvas& m_document;
    const UnsavedWork m_work; // with that of the changes before
};

// Raised by changes; the idle pass refreshes the palettes that show document state and clears it.
bool& pending_refresh_flag();
