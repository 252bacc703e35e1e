#pragma once

#include "tavolin/upcalls/palette_command.h"

namespace Mivex::Daubery::Commands
{

// Runs a command of the menus, by its key.
class CCmdMenuCmd : public CCommand
{
public:
    explicit CCmdMenuCmd(std::string command) : m_command(std::move(command)) {}

    static constexpr char kind[] = "Command";
    const char* Kind() const override { return kind; }
    std::vector<std::string> Words() const override { return {m_command}; }
    std::wstring Label() const override;
    void Run() override;
    bool IsPossible() const override;
    void Attach(palette_obj& button) const override;

private:
    const std::string m_command;
};

} // namespace Mivex::Daubery::Commands
