#pragma once

#include "platform/windows/dialogs.h"

#include <filesystem>
#include <string>
#include <vector>

// What the painter is asked and told while it lives. Whatever is a choice between OK and Cancel is agreed to; closing
// is cancelled, and so are dialogs that ask for another file than `path`.
class Questions
{
public:
    explicit Questions(const std::filesystem::path& path = {}, int type_in_dialog = 0, int answer = IDOK);
    ~Questions();
    Questions(const Questions&) = delete;

    std::vector<std::string> Asked() const; // but for the file's name

private:
    const bool m_wanted;
};
