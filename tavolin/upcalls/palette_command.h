#pragma once

#include <memory>
#include <string>
#include <vector>

class palette_obj;

// What a button of a custom palette does: it brings back something that was chosen from a list, or runs a command of
// the menus. Its words make it again in another session (palettes/custom_palettes.h).
namespace Mivex::Daubery::Commands
{

class CCommand
{
public:
    CCommand() = default;
    virtual ~CCommand() = default;
    CCommand(const CCommand&) = delete;
    CCommand& operator=(const CCommand&) = delete;

    virtual const char* Kind() const = 0; // one word
    virtual std::vector<std::string> Words() const = 0;
    virtual std::wstring Label() const = 0;
    virtual void Run() = 0;

    // Some are not always possible, or called otherwise meanwhile. Their button is told (SetEnabled, SetTitle) when it
    // should ask again, until it takes leave with `unbind_control`.
    virtual bool IsPossible() const { return true; }
    virtual void Attach(palette_obj& /*button*/) const {}
};

} // namespace Mivex::Daubery::Commands

using PaletteCommand = std::unique_ptr<Mivex::Daubery::Commands::CCommand>;
