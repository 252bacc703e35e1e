#pragma once

#include "ostro/util/tokens.h"

#include <map>

// Tokens with the values that a test gives them.
class FixedValues : public WTokenValueProvider
{
public:
    FixedValues(std::initializer_list<std::pair<const std::wstring, std::wstring>> values) : m_values(values) {}
    std::optional<std::wstring> GetTokenValue(const std::wstring& name) override
    {
        for (const auto& [known, value] : m_values)
            if (NameIs(name, known))
                return value;
        return AskNext(name);
    }

private:
    std::map<std::wstring, std::wstring> m_values;
};
