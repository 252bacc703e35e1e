#pragma once

#include <string>

// The name of a file of one's own in the service's private folder; whatever lies there goes with the object.
class TemporaryFile
{
public:
    TemporaryFile();
    ~TemporaryFile();
    TemporaryFile(const TemporaryFile&) = delete;

    // Of programs that were killed. Whoever calls it keeps others from making one meanwhile.
    static void RemoveAbandoned();

    const std::string& Path() const { return m_path; } // empty when none can be made

private:
    std::string m_path;
};
