#include "ostro/bridge/archive_dialogs.h"

#include "ostro/store/xml_files.h"
#include "platform/drawing/theme.h"
#include "platform/screen/back_end.h"
#include "platform/windows/input.h"

#include <algorithm>
#include <cstdlib>

namespace Mivex::Ostro
{

namespace
{

constexpr int kUsualSide = 190;

int number_or_usual(const std::string& text)
{
    char* end = nullptr;
    const long number = std::strtol(text.c_str(), &end, 10);
    constexpr long least = 100, most = 10'000; // nobody reads in a slit
    return end == text.c_str() ? kUsualSide : int(std::clamp(number, least, most));
}

} // namespace

CMessageDialog::CMessageDialog(CMessagingSystem& system)
    : DialogWindow(GetActiveWindow(), system.Core()->GetTokenValue(L"ProductTitle").value_or(L"")), m_system(system)
{
}

int CMessageDialog::DoModal()
{
    const SIZE size = GetInitialSize(), screen = screen_size();
    const int frame = 2 * GetSystemMetrics(SM_CXFRAME), title = frame + GetSystemMetrics(SM_CYCAPTION);
    const SIZE client = {std::min(theme::scaled(size.cx), screen.cx - frame),
                         std::min(theme::scaled(size.cy), screen.cy - title)};
    SetSize(client, true);
    m_content = CreateContent({0, 0, client.cx, client.cy});
    if (m_content)
        FocusFirst(m_content);
    return Run();
}

SIZE CMessageDialog::GetMessageSize() const
{
    const MVXHESK::MessageList messages = m_system.GetMessages("", true);
    if (messages.empty())
        return {kUsualSide, kUsualSide};
    const auto side = [&](const char* name) {
        return number_or_usual(MVXHESK::CMsgXMLHandler::GetContentAttribute(messages[0], "body", name).value_or(""));
    };
    return {side("width"), side("height")};
}

void CMessageDialog::Command(int id, int, HWND)
{
    if (id == IDCANCEL || id == IDOK)
        End(id);
}

void CMessageDialog::Resized(SIZE client)
{
    if (m_content)
        MoveWindow(m_content, 0, 0, client.cx, client.cy, true);
}

// Links are the page's, not controls of the dialog.
bool CMessageDialog::PressKey(int key)
{
    const bool follows = GetFocus() == m_content && (key == VK_RETURN || key == VK_ENTER);
    if (!m_content || (key != VK_TAB && !follows))
        return false;
    SendMessage(m_content, WM_KEYDOWN, follows ? VK_RETURN : key, 0);
    return true;
}

SIZE CMessageWindowDialog::GetInitialSize() const
{
    const SIZE size = GetMessageSize();
    return {size.cx * 110 / 100, size.cy * 110 / 100};
}

HWND CMessageWindowDialog::CreateContent(const RECT& place)
{
    return m_system.OpenMessageWindow(place, m_window, m_id, L"MsgBubble.htm");
}

SIZE CMessageArchiveDialog::GetInitialSize() const
{
    const SIZE size = GetMessageSize();
    return {size.cx * 220 / 100, size.cy * 130 / 100};
}

HWND CMessageArchiveDialog::CreateContent(const RECT& place)
{
    return m_system.OpenMessageArchive(place, m_window, {});
}

} // namespace Mivex::Ostro
