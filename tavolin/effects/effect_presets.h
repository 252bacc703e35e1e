#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/base/texts/string_substitution.h"

#include <cstdint>
#include <span>
#include <string>
#include <vector>

// Settings of an effect that the painter keeps under names. Those that are shipped have names in the painter's
// language.
class EffectPresets
{
public:
    explicit EffectPresets(OSType type) : m_type(type) {}

    std::vector<std::string> Names();                         // sorted
    std::vector<uint8_t> Read(const std::string& name) const; // in the machine's byte order; empty: there is none

    // Asks for a name, and by `question` before another preset goes; its second button keeps that. False: not saved.
    bool Save(std::span<const uint8_t> record, int16_t name_dialog, int16_t question) const;

    void Delete(const std::string& name) const;

private:
    std::string StoredName(const std::string& name) const;
    Handle Find(const std::string& name) const;

    const OSType m_type;
    CReverseLookup m_names;
};
