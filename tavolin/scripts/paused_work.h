#pragma once

#include "nxcore/strings/wide_string.h"
#include "tavolin/document/channels.h"
#include "tavolin/undo/chosen_layers.h"

#include <map>
#include <memory>
#include <string>

struct ScriptSession;

// What a script goes on with after a pause, in which the painter may do anything: its picture, layers and channel, and
// for a recording also its brush, colours and materials. Written scripts take those that the painter has by then.
class PausedWork
{
public:
    PausedWork(); // none
    explicit PausedWork(bool of_recording);
    ~PausedWork();
    PausedWork(PausedWork&&) noexcept;
    PausedWork& operator=(PausedWork&&) noexcept;

    void Forget(const canvas* closed);
    bool LostPicture() const { return !m_picture && !m_picture_name.empty(); }
    const std::string& PictureName() const { return m_picture_name; }

    // Also to the frame of a movie; a page of the sketchbook may have been turned and turned back. False: the tool in
    // hand refuses to leave the painter's picture.
    bool ReturnToPicture();

    // A script that takes up again what the recording had in hand, and the pictures by the names that it knows; null:
    // it is none.
    std::unique_ptr<ScriptSession> TakeHand();
    const std::map<std::string, canvas*>& Pictures() const { return m_pictures; }

private:
    void FindPage();
    void ReturnToLayers();

    canvas* m_picture = nullptr;
    std::string m_picture_name;
    TNxStringUTF8 m_page, m_page_name; // empty: it is none
    int m_frame = 0;
    ChosenLayers m_layers;
    RememberedChannel m_channel;
    std::unique_ptr<ScriptSession> m_hand;
    std::map<std::string, canvas*> m_pictures;
};
