#include "ostro/store/conditions.h"

#include <algorithm>
#include <libxml/parser.h>
#include <libxml/xpath.h>
#include <memory>
#include <sstream>

namespace
{

constexpr uint64_t kStepsToBegin = 100;

template <auto free>
struct Freed {
    void operator()(auto* object) const { free(object); }
};

} // namespace

bool ConditionSteps::Take(uint64_t count)
{
    const bool enough = count <= m_left;
    m_left -= std::min(count, m_left);
    return enough;
}

bool selects_anything(const pugi::xml_document& document, const std::string& path, ConditionSteps& steps)
{
    if (path.size() > kLongestCondition || !steps.Take(kStepsToBegin) || steps.Left() == 0)
        return false;
    std::ostringstream text;
    document.print(text, "", pugi::format_raw);
    const std::string bytes = text.str();
    const int options = XML_PARSE_NONET | XML_PARSE_NOERROR | XML_PARSE_NOWARNING | XML_PARSE_RECOVER;
    const std::unique_ptr<xmlDoc, Freed<xmlFreeDoc>> copy(
        xmlReadMemory(bytes.data(), int(bytes.size()), nullptr, "UTF-8", options));
    const std::unique_ptr<xmlXPathContext, Freed<xmlXPathFreeContext>> context(copy ? xmlXPathNewContext(copy.get())
                                                                                    : nullptr);
    if (!context)
        return false;
    context->error = [](void*, xmlErrorPtr) {}; // a path that cannot be read selects nothing, without a word
    context->opLimit = steps.Left();
    const std::unique_ptr<xmlXPathObject, Freed<xmlXPathFreeObject>> found(
        xmlXPathEvalExpression(reinterpret_cast<const xmlChar*>(path.c_str()), context.get()));
    steps.Take(context->opCount);
    return found && found->type == XPATH_NODESET && !xmlXPathNodeSetIsEmpty(found->nodesetval);
}
