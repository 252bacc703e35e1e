#include "tavolin/effects/vintrel/vintrel_dialog.h"

#include "platform/toolbox/port_scopes.h"
#include "tavolin/base/dialogs/dialog_fonts.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/mouse_waits.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/effect_presets.h"
#include "tavolin/effects/preset_chooser.h"
#include "tavolin/effects/vintrel/vintrel_apply.h"
#include "tavolin/effects/vintrel/vintrel_history.h"
#include "tavolin/effects/vintrel/vintrel_lists.h"
#include "tavolin/effects/vintrel/vintrel_preview.h"
#include "tavolin/interface/palette_item.h"

#include "bristlon/shared/random.h"

#include <algorithm>
#include <cstdlib>
#include <list>

namespace
{

VintrelHistory& history()
{
    static VintrelHistory programs;
    return programs;
}

uint32_t new_noise()
{
    return uint32_t(random_u16()) << 16 | random_u16();
}

// What a token means, and those beside it.
class HelpDialog : public CDialogHandler
{
public:
    explicit HelpDialog(int16_t text) : CDialogHandler({.dialog = 186}) { Show(text); }

private:
    enum Item : int16_t { kName = 2, kUse = 3, kExplanation = 4, kBack = 5, kForward = 6 };
    static constexpr int16_t last_text = 104;

    void Show(int16_t text)
    {
        if (!IsOpen() || text < 1 || text > last_text)
            return;
        m_text = text;
        for (const Item item : {kName, kUse, kExplanation}) {
            constexpr int16_t first_list = 13;
            uint8_t shown[256];
            get_ind_string(shown, int16_t(first_list + item - kName), text);
            SetItemText(item, shown);
        }
        EnableControl(kBack, m_text > 1);
        EnableControl(kForward, m_text < last_text);
    }

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item == kBack || item == kForward)
            Show(int16_t(m_text + (item == kBack ? -1 : 1)));
        return Request::GoOn;
    }

    int16_t m_text = 0;
};

class VintrelDialog : public CDialogHandler
{
public:
    VintrelDialog(const VintrelTargets& targets, std::optional<VintrelTargets> (*find)())
        : CDialogHandler({.dialog = 185}), m_find(find), m_targets(targets)
    {
        if (!IsOpen())
            return;
        for (int palette = 0; palette < vintrel_palette_count; ++palette)
            m_palettes.emplace_back(Dialog(), int16_t(kFirstPalette + 3 * palette), palette);
        m_bar.emplace(Dialog(), kBar);
        m_preview.emplace(Dialog(), kPreview, m_targets);
        for (int16_t item = kBar; item <= kPreview; ++item)
            if (item != kNothing)
                InstallUserItem(item);
        history().StartAtNewest();
    }

    VintrelChoice Choice() const
    {
        VintrelTokens program = m_bar->Tokens();
        if (program.empty() || program.back().type != VintrelType::End)
            program.push_back({});
        return {std::move(program), m_noise};
    }

private:
    enum Item : int16_t {
        kHelp = 3,
        kSave = 4,
        kLoad = 5,
        kApply = 6,
        kBar = 7,
        kFirstPalette = 8, // three items each: list, scroll bar, title
        kNothing = 23,
        kTitle = 24,
        kPreview = 25,
        kShow = 28
    };

    // --- Drawing

    void DrawItem(int16_t item) override
    {
        if (item == kBar)
            return m_bar->Draw();
        if (item == kPreview)
            return m_preview->Draw();
        if (item == kTitle)
            return DrawTitle(item, 19);
        const int palette = (item - kFirstPalette) / 3;
        const VintrelPalette& list = PaletteAt(palette);
        switch ((item - kFirstPalette) % 3) {
        case 0:
            return list.Draw();
        case 1:
            return list.DrawScrollBar();
        default: {
            constexpr int16_t titles[] = {15, 16, 17, 18, 20};
            return DrawTitle(item, titles[palette]);
        }
        }
    }

    void DrawTitle(int16_t item, int16_t text) const
    {
        Rect place = {};
        GetDialogItem(Dialog(), item, nullptr, nullptr, &place);
        const PascalName title(indexed_text(vintrel_messages, text));
        use_ui_font();
        MoveTo(to_short((place.left + place.right - StringWidth(title.text)) / 2), to_short(place.bottom - 2));
        DrawString(title.text);
    }

    VintrelPalette& PaletteAt(int index) { return *std::next(m_palettes.begin(), index); }

    // --- The mouse

    Request ItemHit(int16_t item, const EventRecord& event) override
    {
        Point place = event.where;
        GlobalToLocal(&place);
        switch (item) {
        case kHelp:
            ShowHelp();
            return Request::GoOn;
        case kSave:
            Save();
            return Request::GoOn;
        case kLoad:
            Load();
            return Request::GoOn;
        case kApply:
            return Apply();
        case kShow:
            ShowProgram();
            return Request::GoOn;
        case kBar:
            ClickBar(place, event);
            return Request::GoOn;
        case kPreview:
            m_preview->HandleMouseDown(event);
            return Request::GoOn;
        default:
            ClickPalette(item, place, event);
            return Request::GoOn;
        }
    }

    void ClickPalette(int16_t item, Point place, const EventRecord& event)
    {
        const int index = (item - kFirstPalette) / 3, part = (item - kFirstPalette) % 3;
        if (item < kFirstPalette || item >= kNothing || part == 2)
            return;
        VintrelPalette& clicked = PaletteAt(index);
        if (part == 1)
            return clicked.ClickScrollBar(place);
        const VintrelToken* const token = clicked.TokenAt(place);
        for (VintrelPalette& palette : m_palettes)
            palette.Select(token);
        m_current = token ? std::optional(*token) : std::nullopt;
        const bool twice = IsSecondClick(event, token);
        if (!token)
            return;
        if (twice)
            return ShowHelp();
        if (event.modifiers & optionKey)
            return m_bar->Insert(m_bar->Tokens().size(), *token);
        if (const std::optional<size_t> insertion = DragToBar(place, clicked.Place(), *token)) {
            m_bar->Insert(*insertion, *token);
            ShowHint();
        }
    }

    bool IsSecondClick(const EventRecord& event, const VintrelToken* token)
    {
        const bool is_second = token && token == m_last_token && is_double_click(m_last_click, event);
        m_last_click = event;
        m_last_token = token;
        return is_second;
    }

    // An outline follows the mouse outside of the place where it began; over the bar, a caret shows where the token
    // goes.
    std::optional<size_t> DragToBar(Point place, const Rect& start, const VintrelToken& token)
    {
        const CurrentPort port(Dialog());
        const int width = vintrel_token_width(Dialog(), token.name);
        std::optional<size_t> insertion;
        bool is_outlined = false;
        Point outlined = place;
        const auto invert = [&] {
            if (insertion)
                m_bar->InvertCaret(*insertion);
            if (is_outlined)
                InvertOutline(outlined, width);
        };
        while (wait_click_or_drag(place) == MouseWait::Moved) {
            invert();
            insertion.reset();
            if (MacPtInRect(place, &m_bar->Place()))
                insertion = m_bar->InsertionAt(place);
            is_outlined = !insertion && !MacPtInRect(place, &start);
            outlined = place;
            invert();
        }
        invert();
        return insertion;
    }

    static void InvertOutline(Point centre, int width)
    {
        constexpr int above = 8, below = 8;
        const Rect outline = {to_short(centre.v - above), to_short(centre.h - width / 2), to_short(centre.v + below),
                              to_short(centre.h + width - width / 2)};
        PenNormal();
        PenMode(patXor);
        PenPat(&qd.gray);
        FrameRect(&outline);
        PenNormal();
    }

    void ClickBar(Point place, const EventRecord& event)
    {
        const std::optional<size_t> token = m_bar->TokenAt(place);
        if (!token) {
            if (!(event.modifiers & shiftKey))
                m_bar->SelectNone();
            return;
        }
        m_bar->Select(*token, event.modifiers & shiftKey);
        if (event.modifiers & shiftKey)
            return;
        const VintrelToken dragged = m_bar->Tokens()[*token];
        const std::optional<size_t> insertion = DragToBar(place, m_bar->Place(), dragged);
        if (insertion && event.modifiers & optionKey)
            m_bar->Insert(*insertion, dragged);
        else if (insertion && *insertion != *token && *insertion != *token + 1)
            m_bar->Move(*token, *insertion);
        ShowHint();
    }

    bool FilterKey(uint8_t character, const EventRecord&) override
    {
        switch (character) {
        case kBackspaceCharacter:
        case kDeleteCharacter:
            m_bar->DeleteSelected();
            return true;
        case kTabCharacter:
            if (VintrelTokens program = m_bar->Tokens(); history().StepBack(program))
                m_bar->Show(std::move(program));
            return true;
        default:
            return false;
        }
    }

    // --- The program

    void ShowNotes(std::span<const VintrelMessage> messages)
    {
        std::vector<VintrelBar::Note> notes;
        for (const VintrelMessage& message : messages)
            notes.push_back({indexed_text(vintrel_messages, message.text), message.token, message.behind});
        m_bar->ShowNotes(std::move(notes));
    }

    void ShowHint()
    {
        if (const std::optional<VintrelMessage> hint = vintrel_hint(m_bar->Tokens()))
            ShowNotes({&*hint, 1});
    }

    // Nothing: the painter has been told why not.
    std::optional<VintrelProgram> Compiled()
    {
        VintrelCompilation compiled = vintrel_compile(m_bar->Tokens());
        const int16_t obstacle = vintrel_obstacle(compiled.program, m_targets.second.has_value());
        const bool is_empty = m_bar->Tokens().empty(); // shows the picture as it is
        if (compiled.messages.empty() && obstacle && !is_empty)
            compiled.messages.push_back({obstacle, 0});
        ShowNotes(compiled.messages);
        if (!compiled.messages.empty())
            return {};
        history().Remember(m_bar->Tokens());
        return std::move(compiled.program);
    }

    void ShowProgram()
    {
        const std::optional<VintrelProgram> program = Compiled();
        if (!program)
            return;
        m_preview->Run(*program, m_noise);
        m_preview->Draw();
    }

    Request Apply()
    {
        const std::optional<VintrelProgram> program = Compiled();
        if (!program)
            return Request::GoOn;
        m_preview->Run(*program, m_noise);
        m_preview->Draw();
        run_vintrel(*program, m_targets, m_noise);
        if (progress_was_cancelled())
            return Request::Cancel;
        // A layer may have another size now. The picture itself shows what the program made of it.
        std::optional<VintrelTargets> targets = m_find();
        if (!targets)
            return Request::Cancel;
        m_targets = std::move(*targets);
        m_preview->Run({}, m_noise = new_noise());
        m_preview->Draw();
        return Request::GoOn;
    }

    void ShowHelp()
    {
        if (m_current)
            HelpDialog(vintrel_text_of(*m_current)).RunModal();
    }

    void Save()
    {
        constexpr int16_t name_dialog = 187, question = 188;
        m_programs.Save(store_vintrel_tokens(m_bar->Tokens()), name_dialog, question);
    }

    void Load()
    {
        constexpr int16_t list_dialog = 189, question = 190;
        m_programs.Names();
        const std::optional<std::string> name = PresetChooser(m_programs, list_dialog, question).Choose();
        std::optional<VintrelTokens> program = name ? read_vintrel_tokens(m_programs.Read(*name)) : std::nullopt;
        if (!program)
            return;
        history().Remember(m_bar->Tokens());
        for (VintrelToken& token : *program)
            token.selected = false;
        m_bar->Show(std::move(*program));
    }

    std::optional<VintrelTargets> (*const m_find)();
    VintrelTargets m_targets;
    EffectPresets m_programs{'DIDU'};
    std::list<VintrelPalette> m_palettes;
    std::optional<VintrelBar> m_bar;
    std::optional<CVintrelPreviewCtrl> m_preview;
    std::optional<VintrelToken> m_current; // of the lists, chosen last
    EventRecord m_last_click = {};
    const VintrelToken* m_last_token = nullptr;
    uint32_t m_noise = new_noise();
};

} // namespace

std::optional<VintrelChoice> vintrel_dialog(std::optional<VintrelTargets> (*find)())
{
    const std::optional<VintrelTargets> targets = find();
    if (!targets)
        return {};
    VintrelDialog dialog(*targets, find);
    if (!dialog.IsOpen() || !dialog.RunModal())
        return {};
    return dialog.Choice();
}

void vintrel_remember(const VintrelTokens& program)
{
    history().Remember(program);
}
