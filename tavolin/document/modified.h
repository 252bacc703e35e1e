#pragma once

struct canvas;

// Tells that a document changed, or that it stands as its file does. A change also drops the small pictures of what
// is being worked on, and asks for a refresh of the palettes.
void mark_document_modified(canvas* document, bool modified);

// Around a change that nobody misses when the picture is closed: of what is selected, which layer is chosen, or what is
// shown beside the picture.
class ChangeWithoutWork
{
public:
    explicit ChangeWithoutWork(canvas& document);
    ~ChangeWithoutWork();
    ChangeWithoutWork(const ChangeWithoutWork&) = delete;

private:
    canvas& m_document;
    const bool m_had_no_work;
};
bool has_no_work_to_save(const canvas& document); // since its file was written, there were no other changes

// Raised by changes; the idle pass refreshes the palettes that show document state and clears it.
bool& pending_refresh_flag();
