#pragma once

#include "platform/toolbox/types.h"

#include <string>

class TNxStringUTF8;
struct TNxRect;

// What the string tables and the interface's framework ask of the program.
class AppServices
{
public:
    static AppServices& Instance();

    bool FindResourceFile(const TNxStringUTF8& name, TNxStringUTF8& path) const;
    std::wstring GetShortProductName() const { return L"Tavolin"; }
    std::wstring GetSimpleProductName() const { return L"Tavolin"; }
    std::wstring GetFullProductName() const { return L"Mivex(R) Tavolin(TM)"; }
    std::wstring GetProductYear() const { return L"2010"; }
    double GetScreenDpi() const;
    double GetMenuHeight() const;
    Rect GetMonitorRect(bool first) const;                           // else the one that shows the program
    void AdjustViewRect(TNxRect& view) const;                        // leaves out a document's scroll bars, when shown
    std::string GetApplicationDefault(const std::string& key) const; // empty when it is missing
};
