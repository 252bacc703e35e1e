#pragma once

#include "tavolin/base/files/file_types.h"

#include <functional>
#include <string>

struct canvas;

// Pictures for the user's mail program.

struct EmailAttachment {
    std::wstring name; // without an extension
    file_type_id type = file_type_id::png;
    int16_t quality = 5; // of JPEG pictures; the best is 1
};

// Hands a copy of a document over as the attachment of a new message. The document itself stays as it is, and so do its
// name and type. False: the copy could not be made or handed over. `failed` is called when that turns out later.
bool save_copy_and_mail(canvas& document, const EmailAttachment& attachment, const std::function<void()>& failed);

// The current document, after a dialog. The user is told when it fails.
void send_current_picture_by_email();
