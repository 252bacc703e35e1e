#include "platform/toolbox/events.h"
#include "platform/toolbox/session.h"

void GetAppParms(int16_t* kind, int16_t* count, std::vector<std::wstring>* files)
{
    const SessionInit& session = current_session();
    *files = session.arguments;
    std::erase(*files, std::wstring());
    for (std::wstring& file : *files)
        if (file.front() != L'/' && !session.start_folder.empty())
            file = session.start_folder + L"/" + file;
    *kind = 0;
    *count = int16_t(files->size());
}
