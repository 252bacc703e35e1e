#pragma once

// The documents of the command line, else a new white canvas that fills the window.
bool open_first_document();
void open_first_paper();       // that canvas, which waits for files that were dropped meanwhile
void open_paper_that_waited(); // unless they were pictures
