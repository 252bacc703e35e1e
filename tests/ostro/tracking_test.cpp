#include "ostro/tracking/message_tracker.h"
#include "ostro/util/utilities.h"
#include "scratch_settings.h"

#include <regex>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

using MVXHESK::WMsgTracker;

class Tracking : public ScratchSettings
{
protected:
    void SetUp() override
    {
        ScratchSettings::SetUp();
        tracker.SetBaseKey(L"Maker\\Program");
    }

    // The request with a time that is always the same.
    std::wstring Request()
    {
        return std::regex_replace(tracker.BuildRequest(), std::wregex(L"timestamp=\"[0-9]+\""), L"timestamp=\"T\"");
    }

    const std::wstring empty =
        L"<request version=\"2\" type=\"message_tracking\">\n<messagetracking></messagetracking>\n"
        L"</request>\n";
    WMsgTracker tracker;
};

TEST_F(Tracking, ReportsEachEventOnce)
{
    EXPECT_EQ(Request(), empty);
    tracker.TrackEvent(L"7", L"Center", L"View");
    tracker.TrackEvent(L"7", L"Center", L"View");
    tracker.TrackEvent(L"7", L"Popup", L"Click");
    tracker.TrackEvent(L"8", L"Center", L"View");
    tracker.SetCustomData(L"7", L"colour", L"red");
    EXPECT_EQ(Request(),
              L"<request version=\"2\" type=\"message_tracking\">\n<messagetracking><trackingdatalist>"
              L"<trackingdata id=\"7\" timestamp=\"T\" ><item name=\"colour\" value=\"red\" /></trackingdata>"
              L"<trackingdata id=\"8\" timestamp=\"T\" ></trackingdata></trackingdatalist>"
              L"<trackingactivitylist>"
              L"<trackingactivity source=\"Center\" type=\"View\" ><![CDATA[ 7-2;8-1; ]]></trackingactivity>"
              L"<trackingactivity source=\"Popup\" type=\"Click\" ><![CDATA[ 7-1; ]]></trackingactivity>"
              L"</trackingactivitylist></messagetracking>\n</request>\n");
    tracker.OnResponse(L"error");
    EXPECT_NE(Request(), empty);
    tracker.TrackEvent(L"8", L"Center", L"View"); // while the server answers
    tracker.OnResponse(L"OK");
    EXPECT_NE(Request().find(L"CDATA[ 8-1; ]"), std::wstring::npos);
    tracker.OnResponse(L"ok");
    EXPECT_EQ(Request(), empty);
    EXPECT_TRUE(tracker.HasActivity(L"7", L"", L"Click"));
    EXPECT_FALSE(tracker.HasActivity(L"8", L"", L"Click"));
}

TEST_F(Tracking, CountsOfAnOlderLayoutGoOnce)
{
    tracker.TrackEvent(L"7", L"Center", L"View");
    WriteDword(HKEY_CURRENT_USER, L"Maker\\Program\\msgtracking", L"Version", 1);
    tracker.SetBaseKey(L"Maker\\Program");
    EXPECT_EQ(Request(), empty);
    tracker.TrackEvent(L"7", L"Center", L"View");
    tracker.SetBaseKey(L"Maker\\Program");
    EXPECT_NE(Request(), empty);
}

TEST_F(Tracking, OnlyTheExactFlagHidesAMessage)
{
    WriteString(HKEY_CURRENT_USER, L"Maker\\Program\\msg\\7", L"DNDFlag", L"1 ");
    EXPECT_FALSE(tracker.IsDoNotDisplay(L"7"));
    tracker.SetDoNotDisplay(L"7");
    EXPECT_TRUE(tracker.IsDoNotDisplay(L"7"));
}

TEST_F(Tracking, ThreadsAndProgramsLoseNoCount)
{
    const auto count = [] {
        for (int event = 0; event < 50; ++event)
            raise_count(L"Maker", L"Events");
    };
    const pid_t other = fork();
    if (other == 0) {
        count();
        _exit(0);
    }
    {
        std::jthread one(count), two(count);
    }
    int status = 0;
    waitpid(other, &status, 0);
    EXPECT_EQ(ReadDword(HKEY_CURRENT_USER, L"Maker", L"Events"), 150u);
}
