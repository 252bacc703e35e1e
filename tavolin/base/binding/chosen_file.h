#pragma once

#include "tavolin/base/binding/string_preference.h"

#include <string>

// A file, such as a library, that the painter chose in place of the usual one. It comes back at the next start, as long
// as it can be used.
class ChosenFile
{
public:
    explicit constexpr ChosenFile(const char* preference) : m_preference(preference) {}

    // `use` takes a path and answers whether the file is in use now. False: the one of before stays.
    template <class Use>
    bool Choose(const std::wstring& path, const Use& use) const
    {
        if (!use(path))
            return false;
        Remember(path);
        return true;
    }

    void Forget() const { Remember({}); } // the usual one is in use again

    template <class Use>
    bool UseAgain(const Use& use) const // false: there is none, or it cannot be had
    {
        const std::wstring path = DataBinding::string_preference(m_preference).Get();
        return !path.empty() && (use(path) || Miss(path));
    }

private:
    void Remember(const std::wstring& path) const; // on the disk, too, however the program ends

    static bool Miss(const std::wstring& path); // false; it is told once the painter can read that

    const char* m_preference;
};
