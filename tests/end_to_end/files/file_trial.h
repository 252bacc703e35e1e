#pragma once

#include "tests/end_to_end/files/losses.h"

#include <filesystem>
#include <string>
#include <vector>

class FileKind;
struct canvas;

// Saves a picture as a type of file and opens it again. Says on stdout what is different then, and what the painter was
// asked or told before. What was opened is also reverted, and saved again in both its own type and the program's.
class FileTrial
{
public:
    // `name` stands before all that is said.
    FileTrial(const FileKind& kind, std::string name, std::filesystem::path file);

    void Try(canvas& document); // which is closed then

private:
    using Texts = std::vector<std::string>;

    void SaveAsOwnTypeAndBack(canvas& document, const Standing& before) const;
    canvas* OpenAsItWas() const;
    void Revert(canvas*& document, const Standing& opened) const;
    void SaveAgain(canvas& document, const Standing& opened) const;
    void Say(const std::string& what) const;
    void Tell(const char* when, const Standing& before, const Standing& after, const Texts& asked,
              bool has_reason_to_ask = false) const;

    const FileKind& m_kind;
    const std::string m_name;
    const std::filesystem::path m_file;
    const bool m_tells_all;
};
