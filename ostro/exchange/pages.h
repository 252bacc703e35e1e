#pragma once

#include "ostro/exchange/consent.h"

#include <functional>
#include <string>

// Pages from the web, for a viewer that loads nothing itself: fetched under the painter's consent and kept as files in
// a private folder, with their pictures and without anything that runs. For the UI thread, whose messages have to be
// dispatched for a page to arrive.

struct PageSource {
    std::wstring product_key = L"SOFTWARE\\Mivex\\Tavolin\\1.0"; // where the painter's answers are
    std::string authority;                                       // as for HttpClient
};
void set_page_source(const PageSource& source);

// `done` gets the page's file; an empty name when none came. It is told later, also when nothing may be asked.
void fetch_page(const std::string& address, Purpose why, std::function<void(std::wstring file)> done);

// After the painter changed an answer: pages that it no longer covers do not come.
void stop_unwanted_pages();

// Before the program ends, or when nobody wants to know any more: nothing is told from then on.
void forget_pages();
