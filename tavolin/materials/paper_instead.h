#pragma once

#include "tavolin/engine/paper_texture.h"

#include <optional>
#include <string>

// Makes another paper the current one until the end of a block; scripts learn nothing of it.
class PaperInstead
{
public:
    explicit PaperInstead(const std::string& name);
    ~PaperInstead();
    PaperInstead(const PaperInstead&) = delete;
    PaperInstead& operator=(const PaperInstead&) = delete;

    bool IsSelected() const { return m_selected; }

private:
    const std::string m_name;
    const std::optional<PaperTexture> m_texture;
    const bool m_selected;
};
