#pragma once

#include "tavolin/upcalls/palette_command.h"

namespace Mivex::Daubery::Commands
{

// Chooses an item of a library, which opens when another one is in use.
class CLibraryCommand : public CCommand
{
public:
    CLibraryCommand(std::string library, std::string item, std::string label)
        : m_library(std::move(library)), m_item(std::move(item)), m_label(std::move(label))
    {
    }

    std::vector<std::string> Words() const override { return {m_library, m_item, m_label}; }
    std::wstring Label() const override;

protected:
    const std::string m_library, m_item, m_label;
};

class CCmdSetPaper : public CLibraryCommand
{
public:
    using CLibraryCommand::CLibraryCommand;
    static constexpr char kind[] = "Paper";
    const char* Kind() const override { return kind; }
    void Run() override;
};

class CCmdSetPattern : public CLibraryCommand
{
public:
    using CLibraryCommand::CLibraryCommand;
    static constexpr char kind[] = "Pattern";
    const char* Kind() const override { return kind; }
    void Run() override;
};

class CCmdSetNozzle : public CLibraryCommand
{
public:
    using CLibraryCommand::CLibraryCommand;
    static constexpr char kind[] = "Nozzle";
    const char* Kind() const override { return kind; }
    void Run() override;
};

class CCmdSetGrad : public CLibraryCommand
{
public:
    using CLibraryCommand::CLibraryCommand;
    static constexpr char kind[] = "Gradient";
    const char* Kind() const override { return kind; }
    void Run() override;
};

class CCmdSetBrushLook : public CLibraryCommand
{
public:
    using CLibraryCommand::CLibraryCommand;
    static constexpr char kind[] = "Look";
    const char* Kind() const override { return kind; }
    void Run() override;
};

} // namespace Mivex::Daubery::Commands
