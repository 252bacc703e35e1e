#pragma once

#include "platform/toolbox/controls.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/textedit.h"

// Dialogs and alerts built from item lists. Items count from 1.

using DialogPtr = WindowPtr;
using DialogRef = DialogPtr;
using ModalFilter = bool (*)(DialogPtr dialog, EventRecord* event, int16_t* item); // true: `item` was hit
using UserItem = void (*)(DialogPtr dialog, int16_t item);

enum DialogItemKind : int16_t {
    userItem = 0,
    ctrlItem = 4, // + one of the next four
    btnCtrl = 0,
    chkCtrl = 1,
    radCtrl = 2,
    resCtrl = 3,
    statText = 8,
    editText = 16,
    iconItem = 32,
    picItem = 64,
    itemDisable = 128
};

struct DialogItems;

// Every dialog is one of these.
struct DialogRecord : WindowRecord {
    DialogItems* items;
    TEHandle textH;     // of the active edit field; null without one
    int16_t editField;  // its item - 1; -1 without one
    int16_t aDefItem;   // the button that Return presses
    int16_t cancelItem; // the button that Escape presses
};

void InitDialogs(void*);

// From the resources 'DLOG' and 'DITL'; null when missing. The dialog brings its own storage.
DialogPtr GetNewDialog(int16_t id, void* storage, WindowPtr behind);
void DisposeDialog(DialogPtr dialog);

void DrawDialog(DialogPtr dialog);
void UpdateDialog(DialogPtr dialog, RgnHandle region);

// Runs the front dialog until an enabled item is hit.
void ModalDialog(ModalFilter filter, int16_t* item);
bool IsDialogEvent(const EventRecord* event);
bool DialogSelect(const EventRecord* event, DialogPtr* dialog, int16_t* item);
Err GetStdFilterProc(ModalFilter* filter); // Return and Enter answer the default button, Escape the cancel button

// The handle is the control of kinds 4 to 7, the text of 8 and 16. Outputs may be null.
void GetDialogItem(DialogPtr dialog, int16_t item, int16_t* kind, Handle* handle, Rect* rect);
void SetDialogItem(DialogPtr dialog, int16_t item, int16_t kind, Handle handle, const Rect* rect);
void SetDialogItem(DialogPtr dialog, int16_t item, int16_t kind, UserItem draw, const Rect* rect);
void GetDialogItemText(Handle item, PascalBuffer text); // as much as fits
std::wstring GetDialogItemText(Handle item);
void SetDialogItemText(Handle item, ConstPascal text);
void SetDialogItemText(Handle item, const std::wstring& text);
void SelectDialogItemText(DialogPtr dialog, int16_t item, int16_t from, int16_t to); // 0, 32767: all
int16_t CountDialogItems(DialogPtr dialog);
int16_t FindDialogItem(DialogPtr dialog, Point point); // item - 1; -1 for none

// Hidden items stand 16384 pixels further down and right.
void HideDialogItem(DialogPtr dialog, int16_t item);
void ShowDialogItem(DialogPtr dialog, int16_t item);

void SetDialogDefaultItem(DialogPtr dialog, int16_t item);
void SetDialogCancelItem(DialogPtr dialog, int16_t item);

// Texts for "^0" to "^3" in static texts; null leaves one empty.
void ParamText(ConstPascal text0, ConstPascal text1, ConstPascal text2, ConstPascal text3);

// From the resources 'ALRT' and 'DITL'. The button that was pressed; -1 when the alert is missing.
int16_t Alert(int16_t id, ModalFilter filter);
int16_t NoteAlert(int16_t id, ModalFilter filter);
int16_t StopAlert(int16_t id, ModalFilter filter);
int16_t CautionAlert(int16_t id, ModalFilter filter);

// A colour chosen by the user; `out` stays untouched on Cancel.
bool GetColor(Point where, ConstPascal prompt, const RGBColor* in, RGBColor* out);
