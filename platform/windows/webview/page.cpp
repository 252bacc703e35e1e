#include "platform/windows/webview/page.h"

#include "platform/toolbox/text.h"

#include <algorithm>
#include <cwchar>

namespace
{
using View = std::wstring_view;

constexpr View void_tags[] = {L"br", L"img", L"input", L"hr", L"meta", L"link", L"base", L"col"};
constexpr size_t deepest = 200; // levels; deeper elements become neighbours

constexpr std::pair<View, wchar_t> named_characters[] = {
    {L"amp", L'&'},        {L"lt", L'<'},         {L"gt", L'>'},        {L"quot", L'"'},       {L"apos", L'\''},
    {L"nbsp", L'\u00A0'},  {L"copy", L'\u00A9'},  {L"reg", L'\u00AE'},  {L"trade", L'\u2122'}, {L"hellip", L'\u2026'},
    {L"ndash", L'\u2013'}, {L"mdash", L'\u2014'}, {L"bull", L'\u2022'}, {L"rarr", L'\u2192'},  {L"larr", L'\u2190'}};

bool is_blank(wchar_t c)
{
    return c == L' ' || c == L'\t' || c == L'\n' || c == L'\r' || c == L'\f';
}

std::wstring lower(View text)
{
    std::wstring result(text);
    std::transform(result.begin(), result.end(), result.begin(), lower_case);
    return result;
}

wchar_t character_of(View name)
{
    if (name.starts_with(L'#')) {
        const bool hex = name.size() > 1 && lower_case(name[1]) == L'x';
        const long code = std::wcstol(std::wstring(name.substr(hex ? 2 : 1)).c_str(), nullptr, hex ? 16 : 10);
        return code > 0 && code <= 0x10FFFF ? wchar_t(code) : 0;
    }
    for (const auto& [known, character] : named_characters)
        if (name == known)
            return character;
    return 0;
}

std::wstring with_characters(View text)
{
    constexpr size_t longest_name = 12;
    std::wstring result;
    for (size_t i = 0; i < text.size(); ++i) {
        const size_t length = text[i] == L'&' ? text.substr(i, longest_name).find(L';') : View::npos;
        const wchar_t character = length != View::npos ? character_of(text.substr(i + 1, length - 1)) : wchar_t(0);
        result += character ? character : text[i];
        if (character)
            i += length;
    }
    return result;
}

// Whether an open element ends where another one of this tag begins.
bool ends_before(const std::wstring& open, const std::wstring& next)
{
    constexpr View blocks[] = {L"p", L"div", L"ul", L"ol", L"table", L"h1", L"h2", L"h3", L"h4", L"hr"};
    if (open == L"p")
        return std::find(std::begin(blocks), std::end(blocks), next) != std::end(blocks);
    if (open == L"td" || open == L"th")
        return next == L"td" || next == L"th" || next == L"tr";
    return (open == L"li" || open == L"option" || open == L"tr") && open == next;
}

class Parser
{
public:
    explicit Parser(View html) : m_rest(html), m_root(std::make_unique<PageNode>()), m_open(m_root.get()) {}

    std::unique_ptr<PageNode> Run()
    {
        while (!m_rest.empty()) {
            if (m_rest.starts_with(L"<!--"))
                Skip(L"-->");
            else if (m_rest.starts_with(L"<!") || m_rest.starts_with(L"<?"))
                Skip(L">");
            else if (m_rest.starts_with(L"</"))
                CloseElement();
            else if (m_rest.size() > 1 && m_rest[0] == L'<' && std::iswalpha(wint_t(m_rest[1])))
                OpenElement();
            else
                TakeText();
        }
        return std::move(m_root);
    }

private:
    void Skip(View end)
    {
        const size_t at = m_rest.find(end);
        m_rest.remove_prefix(at == View::npos ? m_rest.size() : at + end.size());
    }

    PageNode& Add(std::unique_ptr<PageNode> node)
    {
        node->parent = m_open;
        m_open->children.push_back(std::move(node));
        return *m_open->children.back();
    }

    void TakeText()
    {
        const size_t end = std::min(m_rest.find(L'<', 1), m_rest.size());
        auto node = std::make_unique<PageNode>();
        node->text = with_characters(m_rest.substr(0, end));
        Add(std::move(node));
        m_rest.remove_prefix(end);
    }

    void CloseElement()
    {
        const size_t end = std::min(m_rest.find(L'>'), m_rest.size());
        std::wstring tag = lower(m_rest.substr(2, end - 2));
        while (!tag.empty() && is_blank(tag.back()))
            tag.pop_back();
        m_rest.remove_prefix(std::min(end + 1, m_rest.size()));
        const PageNode* node = m_open;
        while (node->parent && node->tag != tag)
            node = node->parent;
        for (; node->parent && m_open != node->parent; --m_depth) // the root stays open
            m_open = m_open->parent;
    }

    View Word(View ends)
    {
        const size_t end = std::min(m_rest.find_first_of(ends), m_rest.size());
        const View word = m_rest.substr(0, end);
        m_rest.remove_prefix(end);
        return word;
    }

    void SkipBlanks()
    {
        while (!m_rest.empty() && is_blank(m_rest[0]))
            m_rest.remove_prefix(1);
    }

    void TakeAttributes(PageNode& node)
    {
        for (SkipBlanks(); !m_rest.empty() && m_rest[0] != L'>'; SkipBlanks()) {
            const std::wstring name = lower(Word(L" \t\r\n=>/"));
            SkipBlanks();
            View value;
            if (m_rest.starts_with(L'=')) {
                m_rest.remove_prefix(1);
                SkipBlanks();
                const wchar_t quote = m_rest.empty() ? wchar_t(0) : m_rest[0];
                if (quote == L'"' || quote == L'\'') {
                    m_rest.remove_prefix(1);
                    value = Word(View(&quote, 1));
                    m_rest.remove_prefix(std::min<size_t>(1, m_rest.size()));
                } else {
                    value = Word(L" \t\r\n>");
                }
            } else if (name.empty()) {
                m_rest.remove_prefix(1);
            }
            if (!name.empty())
                node.attributes.emplace(name, with_characters(value));
        }
        m_rest.remove_prefix(std::min<size_t>(1, m_rest.size()));
    }

    void OpenElement()
    {
        m_rest.remove_prefix(1);
        auto made = std::make_unique<PageNode>();
        made->tag = lower(Word(L" \t\r\n/>"));
        while (m_open->parent && ends_before(m_open->tag, made->tag)) {
            m_open = m_open->parent;
            --m_depth;
        }
        PageNode& node = Add(std::move(made));
        TakeAttributes(node);
        if (node.Is(L"script") || node.Is(L"style")) {
            Skip(L"</" + node.tag);
            Skip(L">");
        } else if (std::find(std::begin(void_tags), std::end(void_tags), node.tag) == std::end(void_tags) &&
                   m_depth < deepest) {
            m_open = &node;
            ++m_depth;
        }
    }

    View m_rest;
    std::unique_ptr<PageNode> m_root;
    PageNode* m_open;
    size_t m_depth = 0;
};

PageNode* find_outside_frames(PageNode& node, const std::wstring& name)
{
    if (!name.empty() && (node.Attribute(L"id") == name || node.Attribute(L"name") == name))
        return &node;
    if (!node.Is(L"iframe"))
        for (const auto& child : node.children)
            if (PageNode* const found = find_outside_frames(*child, name))
                return found;
    return nullptr;
}
} // namespace

std::wstring PageNode::Attribute(const wchar_t* name) const
{
    const auto found = attributes.find(name);
    return found == attributes.end() ? std::wstring() : found->second;
}

bool PageNode::Hidden() const
{
    std::wstring style = Attribute(L"style");
    std::erase_if(style, is_blank);
    return Is(L"head") || Is(L"script") || Is(L"style") || attributes.contains(L"hidden") ||
           style.find(L"display:none") != std::wstring::npos;
}

std::wstring PageNode::InnerText() const
{
    std::wstring all = text;
    for (const auto& child : children)
        all += child->InnerText();
    return all;
}

const PageNode* PageNode::Around(const wchar_t* tag_name) const
{
    const PageNode* node = this;
    while (node && !node->Is(tag_name))
        node = node->parent;
    return node;
}

std::unique_ptr<PageNode> parse_page(std::wstring_view html)
{
    return Parser(html).Run();
}

PageNode* find_element(PageNode& root, const std::wstring& name)
{
    if (PageNode* const found = find_outside_frames(root, name))
        return found;
    const size_t slash = name.find(L'/');
    const PageNode* const frame = slash == name.npos ? nullptr : find_outside_frames(root, name.substr(0, slash));
    if (frame && frame->Is(L"iframe"))
        for (const auto& child : frame->children)
            if (PageNode* const found = find_element(*child, name.substr(slash + 1)))
                return found;
    return nullptr;
}

const PageNode* find_tag(const PageNode& root, const wchar_t* tag)
{
    if (root.Is(tag))
        return &root;
    for (const auto& child : root.children)
        if (const PageNode* found = find_tag(*child, tag))
            return found;
    return nullptr;
}
