#include "platform/toolbox/damaged_files.h"

#include <filesystem>

namespace fs = std::filesystem;

namespace
{

// The first that is free, or that the file has already.
std::string second_name(const std::string& path)
{
    const std::string first = path + ".damaged";
    std::string name = first;
    std::error_code error;
    for (int number = 2; fs::exists(name, error) && !fs::equivalent(name, path, error); ++number)
        name = first + " " + std::to_string(number);
    return name;
}

} // namespace

std::string set_damaged_file_aside(const std::string& path)
{
    const std::string name = second_name(path);
    std::error_code error;
    if (fs::exists(name, error))
        fs::remove(path, error); // renaming leaves two names of one file alone
    else
        fs::rename(path, name, error);
    return error ? std::string() : name;
}

std::string keep_damaged_file(const std::string& path)
{
    const std::string name = second_name(path);
    std::error_code error;
    if (fs::exists(name, error))
        return name;
    fs::create_hard_link(fs::canonical(path, error), name, error);
    return error ? set_damaged_file_aside(path) : name;
}
