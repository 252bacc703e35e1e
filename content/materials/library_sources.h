#pragma once

#include <cstdint>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

// Writes the records of a library where the build looks for sources.
class LibrarySources
{
public:
    LibrarySources(std::filesystem::path folder, const std::string& library, std::string type)
        : m_folder(std::move(folder)), m_type(std::move(type)), m_list(m_folder / (m_type + ".xml"))
    {
        m_list << "<resources file=\"" << library << "\">\n";
    }

    void Add(const std::string& name, const std::vector<uint8_t>& record)
    {
        const std::string file = m_type + std::to_string(m_id) + ".bin";
        std::ofstream(m_folder / file, std::ios::binary)
            .write(reinterpret_cast<const char*>(record.data()), std::streamsize(record.size()));
        m_list << "<data type=\"" << m_type << "\" id=\"" << m_id++ << "\" name=\"" << name << "\" file=\"" << file
               << "\"/>\n";
    }

    bool Finish()
    {
        m_list << "</resources>\n";
        return bool(m_list.flush());
    }

private:
    const std::filesystem::path m_folder;
    const std::string m_type; // of the records
    std::ofstream m_list;
    int m_id = 128;
};
