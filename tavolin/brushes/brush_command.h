#pragma once

#include "tavolin/upcalls/palette_command.h"

namespace Mivex::Daubery::Commands
{

// Chooses a brush. Throws std::invalid_argument without a name of one.
class CCmdSetBrush : public CCommand
{
public:
    CCmdSetBrush(std::string library, std::string category, std::string label, std::string variant);

    static constexpr char kind[] = "Brush";
    const char* Kind() const override { return kind; }
    std::vector<std::string> Words() const override { return {m_library, m_category, m_label, m_variant}; }
    std::wstring Label() const override;
    void Run() override;

private:
    const std::string m_library, m_category, m_label, m_variant;
};

} // namespace Mivex::Daubery::Commands
