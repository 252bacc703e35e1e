#pragma once

#include "platform/screen/x11/connection.h"
#include "platform/windows/command_key.h"

#include <array>
#include <optional>
#include <set>
#include <string>

namespace x11
{
// Turns keys of the keyboard into VK_ codes and into the text that they type, with dead keys and input methods.
class Keyboard
{
public:
    explicit Keyboard(const Connection& connection);
    ~Keyboard();
    Keyboard(const Keyboard&) = delete;
    Keyboard& operator=(const Keyboard&) = delete;

    void SetFocus(bool focused); // of the input method, which takes keys: only while text is typed

    // Whether the input method takes the event. A key for which it has no use comes again a little later. Without the
    // focus by then, it wouldn't take the first key of the next text.
    bool GiveToMethod(XEvent& event);
    bool MethodHasKey() const;

    // VK_PROCESSKEY for a key without a code, 0 for one that only shifts levels.
    int Code(const XKeyEvent& event) const;
    std::wstring Text(XKeyEvent event) const; // with Ctrl or Alt, what commands go by
    CommandKey ForCommands(const XKeyEvent& event) const;
    void TakeMapping(XMappingEvent& event);

    // Two modifiers together may do so, and the second then counts as none for the server.
    bool SwitchesLayout(const XKeyEvent& event) const;

    std::set<int> Held() const; // VK_ codes of the keys that are down, whoever hears of them

    // The modifiers that count after a change of them; none: the event is another one.
    std::optional<unsigned> ChangedModifiers(const XEvent& event) const;

    // Some desktops go on to tell a modifier whose key was let go in a shortcut of theirs. After one that took the
    // keys, they may also tell that the key is down.
    bool IsLeftBehind(int key, unsigned modifier, bool keys_were_taken) const;

private:
    // The signs of an American keyboard, plain and with Shift; 0: none.
    struct Place {
        char plain = 0, shifted = 0;
    };

    KeySym Symbol(unsigned keycode, unsigned group, unsigned level) const;
    std::optional<unsigned> LatinGroup(unsigned in_use) const;
    char LatinCharacter(const XKeyEvent& event) const;
    void LearnPlaces();

    void UseMethod(const char* modifiers);
    void CloseMethod();
    void WaitForMethod();
    static void MethodBegins(Display*, XPointer keyboard, XPointer);
    static void MethodEnds(XIM, XPointer keyboard, XPointer);

    const Connection& m_connection;
    std::array<Place, 256> m_places; // by keycode
    XIM m_method = nullptr;          // a program of its own, which comes and goes
    XIC m_context = nullptr;
    bool m_has_focus = false;
    XKeyEvent m_given{};     // the last key that the method took
    uint64_t m_given_at = 0; // 0: it came again
    int m_first_event = 0;   // of the keyboard's extension
};
} // namespace x11
