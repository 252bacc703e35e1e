#pragma once

#include <vector>

struct canvas;
struct picture;

// The clone source shows through the documents that tracing paper was put on, and through all movies.
bool& tracing_paper_on();
void toggle_tracing_paper(bool on);  // on the current document; off everywhere
void show_tracing_paper(bool shown); // the same, unless the current document is so already

// Whether tracing paper can show the source over a document, and whether it does; null: the current one.
bool tracing_paper_available(const canvas* document = nullptr);
bool tracing_paper_shown(const canvas* document = nullptr);

float get_tracing_paper_opacity(); // 0 to 1

// After tracing paper or anything else that decides how the frames beside the current one are shown has changed, and
// after another document became current.
void movie_refresh_current_frame();

// What shows through a document while tracing paper is on; empty: nothing.
std::vector<const picture*> movie_traced_pictures(const canvas& document);
