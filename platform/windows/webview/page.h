#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

// The elements of a page as a tree. A text has no tag; tags and names of attributes are lower case.
struct PageNode {
    std::wstring tag;
    std::wstring text;
    std::map<std::wstring, std::wstring> attributes;
    std::vector<std::unique_ptr<PageNode>> children;
    PageNode* parent = nullptr;

    std::wstring Attribute(const wchar_t* name) const;
    bool Is(const wchar_t* name) const { return tag == name; }
    bool Hidden() const;
    std::wstring InnerText() const;
    const PageNode* Around(const wchar_t* tag_name) const; // itself or the nearest one that holds it
};

// Never fails: what makes no sense is left out.
std::unique_ptr<PageNode> parse_page(std::wstring_view html);

// What stands in an inner frame goes by the frame's name, a slash and its own: "Content/title".
PageNode* find_element(PageNode& root, const std::wstring& id_or_name);
const PageNode* find_tag(const PageNode& root, const wchar_t* tag);
