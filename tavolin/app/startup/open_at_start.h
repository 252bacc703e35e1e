#pragma once

// The document of the command line, else a new white canvas that fills the window.
bool open_first_document();
