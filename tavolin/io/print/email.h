#pragma once

struct canvas;

// Hands a copy of a document to the user's mail program, as a picture in a new message. A dialog asks for its name and
// type. The document itself stays as it is.
void send_picture_by_email(canvas& document);
void send_current_picture_by_email();
