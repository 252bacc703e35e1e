#include "platform/screen/x11/selections.h"
#include "tests/virtual_display.h"

#include <X11/Xatom.h>
#include <poll.h>

#include <chrono>
#include <functional>
#include <thread>

using namespace std::chrono_literals;

namespace
{
// A program with a window on the display.
x11::Connection connect_program()
{
    x11::Connection connection;
    connection.display = XOpenDisplay(nullptr);
    connection.root = DefaultRootWindow(connection.display);
    connection.window = XCreateSimpleWindow(connection.display, connection.root, 0, 0, 9, 9, 0, 0, 0);
    XSelectInput(connection.display, connection.window, PropertyChangeMask);
    return connection;
}

std::vector<uint8_t> bytes_of(std::string_view text)
{
    return {text.begin(), text.end()};
}

struct SharedClipboard : testing::Test {
    VirtualDisplay display;
    x11::Connection here = connect_program(), elsewhere = connect_program();
    x11::Clipboard clipboard{here};
    const Atom selection = here.Intern("CLIPBOARD"), png = here.Intern("image/png"), utf8 = here.Intern("UTF8_STRING");

    SharedClipboard() { XSync(here.display, 0); } // from now on it hears of every change
    ~SharedClipboard() override
    {
        XCloseDisplay(here.display);
        XCloseDisplay(elsewhere.display);
    }

    void TakeEventsUntil(const std::function<bool()>& done)
    {
        for (const auto end = std::chrono::steady_clock::now() + 20s; !done() && std::chrono::steady_clock::now() < end;
             std::this_thread::sleep_for(1ms))
            while (XPending(here.display)) {
                XEvent event;
                XNextEvent(here.display, &event);
                clipboard.TakeEvent(event);
            }
    }

    // The other program takes the clipboard, and answers in a thread of its own until that is stopped.
    std::jthread OfferElsewhere(std::function<void(const XSelectionRequestEvent&)> answer)
    {
        const uint32_t changes = clipboard.Changes();
        XSetSelectionOwner(elsewhere.display, selection, elsewhere.window, CurrentTime);
        XSync(elsewhere.display, 0);
        TakeEventsUntil([&] { return clipboard.Changes() != changes; });
        return std::jthread([this, answer = std::move(answer)](const std::stop_token& stop) {
            XEvent event;
            while (NextElsewhere(stop, &event))
                if (event.type == SelectionRequest)
                    answer(event.xselectionrequest);
        });
    }

    bool NextElsewhere(const std::stop_token& stop, XEvent* event) const
    {
        while (!XPending(elsewhere.display)) {
            if (stop.stop_requested())
                return false;
            pollfd socket{ConnectionNumber(elsewhere.display), POLLIN, 0};
            poll(&socket, 1, 10);
        }
        XNextEvent(elsewhere.display, event);
        return true;
    }

    void Put(const XSelectionRequestEvent& request, Atom type, std::string_view bytes) const
    {
        XChangeProperty(elsewhere.display, request.requestor, request.property, type, 8, PropModeReplace,
                        reinterpret_cast<const uint8_t*>(bytes.data()), int(bytes.size()));
    }

    void Tell(const XSelectionRequestEvent& request) const
    {
        XEvent answer{};
        answer.xselection = {
            SelectionNotify,  0,           0, nullptr, request.requestor, request.selection, request.target,
            request.property, request.time};
        XSendEvent(elsewhere.display, request.requestor, 0, 0, &answer);
        XFlush(elsewhere.display);
    }
};
} // namespace

TEST_F(SharedClipboard, APictureThatTakesLongCanBeHadOnceItIsThere)
{
    std::optional<XSelectionRequestEvent> picture;
    const std::jthread program = OfferElsewhere([&](const XSelectionRequestEvent& request) {
        if (request.target == png) {
            picture = request;
            return;
        }
        Put(*picture, png, "picture"); // which was asked for before the text
        Tell(*picture);
        std::this_thread::sleep_for(50ms);
        Put(request, utf8, "text");
        Tell(request);
    });
    EXPECT_TRUE(clipboard.Read(false, true).png.empty());
    const uint32_t changes = clipboard.Changes();
    EXPECT_EQ(clipboard.Read(true, false).text, L"text");
    TakeEventsUntil([&] { return clipboard.Changes() != changes; });
    EXPECT_EQ(clipboard.Read(false, true).png, bytes_of("picture"));
}

TEST_F(SharedClipboard, PicturesInPiecesComeWhole)
{
    constexpr int pieces = 40;
    const std::jthread program = OfferElsewhere([&](const XSelectionRequestEvent& request) {
        XSelectInput(elsewhere.display, request.requestor, PropertyChangeMask);
        const long size = pieces;
        XChangeProperty(elsewhere.display, request.requestor, request.property, here.Intern("INCR"), 32,
                        PropModeReplace, reinterpret_cast<const uint8_t*>(&size), 1);
        Tell(request);
        XEvent event;
        for (int sent = 0; sent <= pieces && NextElsewhere({}, &event);)
            if (event.type == PropertyNotify && event.xproperty.state == PropertyDelete) {
                Put(request, png, std::string(sent < pieces ? 1 : 0, char('0' + sent)));
                XFlush(elsewhere.display);
                ++sent;
            }
    });
    std::vector<uint8_t> whole;
    for (int i = 0; i < pieces; ++i)
        whole.push_back(uint8_t('0' + i));
    for (int i = 0; i < 20; ++i)
        ASSERT_EQ(clipboard.Read(false, true).png, whole);
}

// As clipboard managers ask, which keep what was copied when the program ends.
TEST_F(SharedClipboard, SeveralTypesCanBeAskedForAtOnce)
{
    clipboard.Offer({.text = {}, .png = {}, .png_follows = true});
    const Atom list = here.Intern("LIST"), picture = here.Intern("PICTURE"), text = here.Intern("TEXT"),
               other = here.Intern("OTHER");
    const Atom pairs[] = {png, picture, here.Intern("image/unknown"), other, utf8, text};
    XChangeProperty(elsewhere.display, elsewhere.window, list, here.Intern("ATOM_PAIR"), 32, PropModeReplace,
                    reinterpret_cast<const uint8_t*>(pairs), std::size(pairs));
    XConvertSelection(elsewhere.display, selection, here.Intern("MULTIPLE"), list, elsewhere.window, CurrentTime);
    XSync(elsewhere.display, 0);
    TakeEventsUntil([&] { return clipboard.IsWanted(); });
    clipboard.Offer({.text = L"text", .png = bytes_of("picture")});

    XEvent event;
    do
        XNextEvent(elsewhere.display, &event);
    while (event.type != SelectionNotify);
    EXPECT_EQ(event.xselection.property, list);
    EXPECT_EQ(x11::read_property(elsewhere, elsewhere.window, picture).bytes, bytes_of("picture"));
    EXPECT_EQ(x11::read_property(elsewhere, elsewhere.window, text).bytes, bytes_of("text"));
    const std::vector<uint8_t> answered = x11::read_property(elsewhere, elsewhere.window, list).bytes;
    ASSERT_EQ(answered.size(), 24u);
    const auto* const atoms = reinterpret_cast<const uint32_t*>(answered.data());
    EXPECT_EQ(atoms[1], picture);
    EXPECT_EQ(atoms[3], 0u);
    EXPECT_EQ(atoms[5], text);
}

TEST_F(SharedClipboard, LeavesThePropertiesOfTheScreenToOthers)
{
    XEvent event{};
    event.xproperty = {PropertyNotify, 0, 0, here.display, here.root, here.Intern("_ICC_PROFILE"), CurrentTime,
                       PropertyDelete};
    EXPECT_FALSE(clipboard.TakeEvent(event));
}
