#pragma once

#include "tavolin/base/binding/string_preference.h"
#include "tavolin/base/content/contents_manager.h"

#include <optional>
#include <string>

// How to keep the path of a library, and back. In the painter's folder its place there counts: workspaces are copied,
// renamed and given away with their libraries.
std::wstring library_path_to_keep(const std::wstring& path);
std::wstring kept_library_path(const std::wstring& kept);

// Knows which library of one kind is open, whatever the kind: the usual one, until another takes its place. What the
// painter chose comes back at the next start, as long as it can be used; what a script takes lasts until the program
// ends, unless the painter keeps something in it.
//
// `open` takes a path and answers whether that library is open now. False: the one of before stays.
class OpenLibrary
{
public:
    // `usual` is the painter's own, whose place follows the workspace; without it, the usual one is shipped.
    explicit OpenLibrary(const char* preference, std::optional<ContentName> usual = {})
        : m_preference(preference), m_usual(usual)
    {
    }

    std::wstring UsualPath() const;

    const std::wstring& Path() const { return m_path; } // empty: the usual one is open
    std::wstring Name() const;                          // of its file or folder; empty for a shipped one

    template <class Open>
    bool Use(const std::wstring& path, const Open& open)
    {
        const std::wstring wanted = path; // which may be that of the present one
        if (!open(wanted))
            return false;
        m_path = wanted == UsualPath() ? std::wstring() : wanted;
        m_was_exchanged = true;
        return true;
    }

    template <class Open>
    bool Choose(const std::wstring& path, const Open& open)
    {
        if (!Use(path, open))
            return false;
        Remember(m_path);
        return true;
    }

    // Of papers and brushes only the name counts: those are copied into the place of the usual library, and these lie
    // in folders that are found by it. Their path leads to the painter's folder, and to no file.
    void ChooseNamed(const std::wstring& name);
    void KeepNamed(const std::wstring& name) const; // for the next start, while another one is open
    void UseChosenName();

    void PainterAdds() const; // or changes an item

    void UseUsual() { m_path.clear(); } // until the next start
    void ForgetChoice();                // the usual one from now on

    template <class Open>
    bool UseChosen(const Open& open) // false: none was chosen, or it cannot be had
    {
        UseUsual();
        const std::wstring path = kept_library_path(DataBinding::string_preference(m_preference).Get());
        return !path.empty() && (Use(path, open) || Miss(path));
    }

private:
    void Remember(const std::wstring& path) const; // on the disk, too, however the program ends

    static bool Miss(const std::wstring& path); // false; it is told once the painter can read that

    const char* const m_preference;
    const std::optional<ContentName> m_usual;
    std::wstring m_path;
    bool m_was_exchanged = false;
};
