#include "ostro/downloads/download_job.h"
#include "ostro/exchange/extractor.h"
#include "ostro/exchange/message_policy.h"
#include "ostro/store/message_store.h"
#include "ostro/store/workflow_store.h"
#include "ostro/util/utilities.h"
#include "platform/toolbox/paths.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace
{

// All of it lies in memory: an answer is written out before it is read again.
const std::string folder = "/dev/shm/message-answers-" + std::to_string(getpid());

constexpr const char* sound = R"(<?xml version="1.0"?><multipart><response type="messages" version="3" status="ok">
<messagelist ids="1,2"/><messages><message id="1" type="Update" title="A &amp; B" priority="3" modified-timestamp="5"
validity="/systeminfo[@online='true'] AND /registry/regkey[@name='hkcu/maker/x']/regval[@name='a'] OR /*"
visibility="/ProductManifest | //varninfo[@productid='&lt;License&gt;']" valid-from="1000000000" valid-to="9999999999"
pushdisplaytype="Popup" pushdisplayscheduleinterval="1"><contexts><context id="a"/></contexts><contents>
<content type="body" localpath="m/page.htm" width="300" height="200">text</content>
<content type="detail" localpath="m\..\x">&lt;dim_params title="t"&gt;&lt;/dim_params&gt;</content></contents></message>
<downloads><download name="container" url="https://127.0.0.1/a" localpath="a/b"/></downloads></messages>
<wm:workflowmessages xmlns:wm="urn:ostro:workflow-messages"><downloads/></wm:workflowmessages></response>
<response type="message_policy" status="ok"><messagepolicies><policy type="auto_update" value="disable"/>
</messagepolicies></response></multipart>)";

class Names : public WTokenValueProvider
{
public:
    std::optional<std::wstring> GetTokenValue(const std::wstring& name) override { return name + L"<x>"; }
};

} // namespace

extern "C" int LLVMFuzzerInitialize(int*, char***)
{
    for (const char* name : {"XDG_CONFIG_HOME", "XDG_CONFIG_DIRS", "XDG_DATA_HOME"})
        setenv(name, folder.c_str(), 1);
    std::filesystem::create_directories(folder);
    std::atexit([] { std::filesystem::remove_all(folder); });
    std::ofstream("build/fuzz/corpus/message_answers/sound") << sound;
    return 0;
}

// What a server may answer, from its text to the messages that are shown.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size)
{
    const std::string text(reinterpret_cast<const char*>(bytes), size);
    pugi::xml_document answer;
    if (!LoadXmlText(answer, text))
        return 0;
    Names names;
    WTokenReplacer tokens;
    tokens.SetProvider(&names);
    CMessageStorageInfo storage;
    storage.Init(L"Maker", tokens);
    const std::string about = "<systeminfo online='true'/>";
    const MVXHESK::ReadingRules rules{.storages = {storage},
                                      .tokens = {{L"Version", L"1"}},
                                      .product_manifest =
                                          "<ProductManifest><varninfo productid='P'/></ProductManifest>",
                                      .system_info = about,
                                      .auto_update = true};
    const HttpClient nobody({}, {.size = 0, .all = 0});
    const Permit permit = *may_contact(Purpose::clicked_update, {}, "https://127.0.0.1/");
    MVXHESK::CMsgExtractor extractor(rules, nobody, permit);
    extractor.Process(answer);

    MVXHESK::CMsgXMLHandler store;
    store.GetFilter().SetSystemInfo(about);
    store.SetFolder(storage.MessagesPath(false));
    for (const pugi::xml_node message : store.GetMessages("", true, "a")) {
        const std::string path = MVXHESK::CMsgXMLHandler::GetMainContentAttribute(message, "localpath").value_or("");
        std::ifstream(to_path(store.MakeContentPath(path))).get();
    }
    store.GetPushMessages(MVXHESK::PushKind::popup, true, L"Maker");
    MVXHESK::CStaticAssetLocator assets;
    assets.LoadFromDocument(answer);
    assets.AllAssetsPresent(storage.WorkflowFolder());
    MVXHESK::CMsgPolicy(nullptr).ApplyPolicies(text);

    MVXHESK::CDimParamHandler writer;
    if (writer.ProcessDIMElement(L"Maker", nullptr, tokens, nullptr, text, L"a/b/c", true) &&
        writer.WriteParamsFile()) {
        DimJob job;
        if (job.Load(writer.BuildCommandLine()[0].substr(6)))
            job.ShouldInstall();
    }
    return 0;
}
