#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <map>
#include <string>

class TNxStringUTF8;

// Turns localized texts that a person picked back into the built-in names behind them.
class CReverseLookup
{
public:
    // A text that was never recorded comes back as it is.
    void Lookup(ConstPascal localized, PascalBuffer builtIn) const;
    void LookupInPlace(PascalBuffer text) const { Lookup(text, text); }
    void Insert(ConstPascal localized, ConstPascal builtIn);

private:
    std::map<std::string, std::string> m_names;
};

// Turns built-in names into localized texts. Files may hold a reference in place of a name: "<str t=00123 i=004>",
// item 4 of list 123, from the substitution resource file (named by item 3 of list 4000) or the program's lists.
class CStringSubstitution
{
public:
    static CStringSubstitution& Instance();
    static void Release();     // closes the resource file
    static bool IsAvailable(); // whether the resource file is open

    // An item of a list, or the substitute of `name` when there is one.
    bool GetListItem(int16_t list, int16_t item, ConstPascal name, PascalBuffer out);
    bool GetListItemFor(int16_t list, int16_t item, const std::string& name, std::string& out);

    // False when the text is its own translation; the output is then the text.
    bool SubstituteString(const std::string& text, std::string& out);
    bool Substitute(ConstPascal text, PascalBuffer out);
    bool SubstituteUtf8(const TNxStringUTF8& text, PascalBuffer out);
    bool SubstituteAndRemember(ConstPascal text, PascalBuffer out, CReverseLookup& names);
    bool SubstituteAndRememberWide(ConstPascal text, std::wstring& out, CReverseLookup& names);

    bool HasSubstitute(const std::string& text) const { return m_substitutes.contains(text); }
    bool FindSubstitute(const std::string& text, std::string& out) const;
    void SetSubstitute(const std::string& builtIn, const std::string& localized);

    // The reference to the item of a list that has this text; false when none has.
    bool MakeReference(ConstPascal text, int16_t list, PascalBuffer out);

    // The list and item that an XML file names in its "format-control-parameters". Unless both are found, the outputs
    // stay as they are.
    static bool ReadFormatControl(const std::wstring& path, int32_t& table, int32_t& index);

private:
    CStringSubstitution() = default;
    void OpenResourceFile();

    int16_t m_resource_file = -1;
    std::map<std::string, std::string> m_substitutes;
};
