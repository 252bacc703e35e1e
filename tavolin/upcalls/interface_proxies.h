#pragma once

#include <string>

// Names that layouts give to interface objects and menu commands, which know nothing of named values.
namespace DataBinding
{

class EventResponder;
class IDataSource;

// "proxy <TYPE> update-category='OBJECT' function='COMMAND' default=VALUE;" makes a source that shows and sets the
// value of an interface object, and runs a command when it changes. The type is bool, short, Fixed or pascal_string.
// Null for other names; throws BadConversion for a default that is no value.
IDataSource* find_proxy_source(const std::string& name);

// "proxy: function='COMMAND';" makes a responder that runs the command when it is clicked. Null for other names.
EventResponder* find_event_proxy(const std::string& name);

} // namespace DataBinding
