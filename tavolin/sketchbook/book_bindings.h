#pragma once

#include "tavolin/base/binding/data_source.h"
#include "tavolin/base/binding/events.h"

#include <memory>

// How layouts and lists turn the pages of a book, and follow it.
namespace Drafton
{

class Sketchbook;

std::unique_ptr<DataBinding::EventResponder> follow_page_buttons(Sketchbook& book);

// A list that the painter puts in order. While `own_change` is true, the book changes it by itself.
std::unique_ptr<DataBinding::IDataListener> follow_page_order(Sketchbook& book, const bool& own_change);

// "sketchbook-is-open" and "more-than-one-sketchbook-page", for the one book that the program has.
void publish_book_state(Sketchbook& book);

} // namespace Drafton
