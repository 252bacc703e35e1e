#include "tavolin/colour/cmyk_converter.h"

#include "nxcore/strings/wide_string.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/colour/profile_catalogue.h"
#include "tavolin/colour/profile_dialogs.h"

#include <algorithm>

namespace
{

uint32_t mix_inks(uint32_t inks)
{
    const uint32_t black = inks & 0xFF;
    const auto light = [&](int shift) { return 255 - std::min(255u, (inks >> shift & 0xFF) + black); };
    return light(24) << 16 | light(16) << 8 | light(8);
}

bool must_ask(const CMProfile& embedded)
{
    const CMYKPolicy policy = get_cmyk_policy();
    if (!embedded.IsOpen())
        return get_missing_profile_prompt() || policy == CMYKPolicy::UseEmbedded;
    const std::shared_ptr<const CMProfile> standard = default_cmyk_profile();
    return policy == CMYKPolicy::UseDefault && get_mismatch_profile_prompt() && standard->IsOpen() &&
           standard->GetName() != embedded.GetName();
}

} // namespace

bool CMYKConverter::Prepare(CMDocument& document, std::span<const uint8_t> embedded, const std::wstring& document_name,
                            bool interactive)
{
    document.NoteInks();
    CMProfile inks;
    if (!inks.OpenFromMemory(embedded) || !inks.IsCMYK())
        inks.Close();
    std::shared_ptr<const CMProfile> standard;
    if (interactive && must_ask(inks)) {
        const std::optional<InkProfiles> chosen = convert_from_cmyk_dialog(document_name, inks.GetName());
        if (!chosen)
            return false;
        document.OpenProfileFromFile(chosen->document);
        if (!chosen->inks.empty())
            inks.OpenFromFile(chosen->inks);
    } else if (interactive && get_cmyk_policy() == CMYKPolicy::Refuse) {
        message_box_text(StringTable::Instance().Lookup(L"CM Convert From CMYK Dialog", L"Refused"),
                         TNxStringUTF8(document_name));
        return false;
    } else if (!inks.IsOpen() || (interactive && get_cmyk_policy() == CMYKPolicy::UseDefault)) {
        standard = default_cmyk_profile();
    }
    m_transform.Build(standard ? *standard : inks, document.GetProfile(), get_cms_intent());
    return true;
}

void CMYKConverter::Convert(std::span<uint32_t> inks) const
{
    if (!m_transform || !m_transform.TranslateInks(inks))
        std::ranges::transform(inks, inks.begin(), mix_inks);
    std::ranges::for_each(inks, [](uint32_t& pixel) { pixel &= 0xFFFFFF; });
}
