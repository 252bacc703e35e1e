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
    std::vector<std::string> Words() const override { return {library, category, label, variant}; }
    std::wstring Label() const override;
    void Run() override;

private:
    const std::string library, category, label, variant;
};

} // namespace Mivex::Daubery::Commands
