#pragma once

#include <filesystem>

// Earlier versions wrote a document into "picture.rif.a1B2c3" beside its file, and left that behind when they were
// killed. Removes those of `document`: nobody has them open, and their records were never finished. Whole documents
// with such a name are the painter's.
void remove_unfinished_files(const std::filesystem::path& document);
