#pragma once

#include "ostro/store/xml_files.h"

#include <string>

// For a distributor who looks for faults of a server: holds answers against a schema. Off unless "ValidateSchema" of
// the machine's settings begins with "Enabled". Nothing is loaded from the net.

enum class SchemaKind { response = 0, workflow = 1 };

bool IsSchemaValidationEnabled(const std::wstring& product_key);
// As the settings name it, or else a file in the folder of the service's texts.
std::wstring GetSchemaLocation(const std::wstring& product_key, SchemaKind kind, const std::wstring& data_folder);

bool IsVersion3Response(const std::string& file);
MsgResult ValidateXml(const std::string& file, const std::wstring& schema);
