#include "tavolin/sketchbook/book_bindings.h"

#include "tavolin/base/binding/click_responder.h"
#include "tavolin/sketchbook/sketchbook.h"

namespace Drafton
{

namespace
{

class SketchbookListBinding : public DataBinding::IDataListener
{
public:
    SketchbookListBinding(Sketchbook& book, const bool& own_change) : m_book(book), m_own_change(own_change)
    {
        book.Pages().AddListener(this, false);
    }
    void OnDataChanged(DataBinding::IDataSource*) override
    {
        if (m_book.IsOpen() && !m_own_change)
            m_book.OrderChanged();
    }

private:
    Sketchbook& m_book;
    const bool& m_own_change;
};

// A click on the small picture of a page, whose number is the value of its button.
class SketchbookNavigationResponder : public DataBinding::EventResponder
{
public:
    explicit SketchbookNavigationResponder(Sketchbook& book) : EventResponder("onSketchbookNavigatePage"), m_book(book)
    {
    }
    void OnClick(intptr_t sender, intptr_t) override
    {
        const auto* const button = DataBinding::event_sender<const DataBinding::IClickSender>(sender);
        const std::wstring page = button ? button->GetValueText() : std::wstring();
        if (!page.empty() && !m_book.GoToPage(page))
            m_book.Page().NotifyChanged(); // the button shows the page that stayed
    }

private:
    Sketchbook& m_book;
};

class SketchPageMoreThanOne : public DataBinding::DataSource<bool>, public DataBinding::IDataListener
{
public:
    explicit SketchPageMoreThanOne(Sketchbook& book) : DataSource("more-than-one-sketchbook-page", false), m_book(book)
    {
        book.Pages().AddListener(this, true);
    }
    void OnDataChanged(DataBinding::IDataSource*) override { SetValue(m_book.HasSeveralPages()); }

private:
    Sketchbook& m_book;
};

// Layouts show their pages then.
class SketchbookIsOpen : public DataBinding::DataSource<bool>, public DataBinding::IDataListener
{
public:
    explicit SketchbookIsOpen(Sketchbook& book) : DataSource("sketchbook-is-open", false), m_book(book)
    {
        book.Pages().AddListener(this, true);
    }
    void OnDataChanged(DataBinding::IDataSource*) override { SetValue(m_book.PageCount() > 0); }

private:
    Sketchbook& m_book;
};

} // namespace

std::unique_ptr<DataBinding::EventResponder> follow_page_buttons(Sketchbook& book)
{
    return std::make_unique<SketchbookNavigationResponder>(book);
}

std::unique_ptr<DataBinding::IDataListener> follow_page_order(Sketchbook& book, const bool& own_change)
{
    return std::make_unique<SketchbookListBinding>(book, own_change);
}

void publish_book_state(Sketchbook& book)
{
    static const SketchPageMoreThanOne& several = *new SketchPageMoreThanOne(book);
    static const SketchbookIsOpen& open = *new SketchbookIsOpen(book);
    (void)several, (void)open;
}

} // namespace Drafton
