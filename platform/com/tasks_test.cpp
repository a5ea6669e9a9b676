/*
 * Takes one scheduled job through its life: create it, refuse bad input, save it, fail to save it,
 * find it again and delete it. A small script stands in the way of the real systemctl, and its
 * exit code comes from the SYSTEMD variable, so setenv switches between a machine with and without
 * a working systemd. The steps build on one another: the job saved in the middle is the one that
 * the later checks for a duplicate, for activation and for deletion rely on.
 */
#include <gmock/gmock.h>

#include <cstdlib>
#include <filesystem>

#include "platform/com/task_scheduler.h"
#include "platform/system/errors.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

namespace {

using testing::HasSubstr;

struct FreeText {
    void operator()(void* block) const { CoTaskMemFree(block); }
};

// The result is built before owner frees the block, so the copy is complete by then. A null text
// gives an empty string.
std::u16string Taken(WCHAR* text) {
    const std::unique_ptr<WCHAR, FreeText> owner(text);
    return text ? text : u"";
}

TEST(TaskScheduler, KeepsJobs) {
    const std::string folder = RootFolder() + "/bin/";
    // While SYSTEMD is unset the script exits with 1, so the first Save of a valid job below meets
    // a systemctl that fails.
    WriteWholeFile(folder + "systemctl",
                   "#!/bin/sh\nexit ${SYSTEMD:-1}\n");  // stands in for the machine's own
    std::filesystem::permissions(folder + "systemctl", std::filesystem::perms::owner_all);
    // The folder goes in front, so that a search of PATH meets this systemctl first.
    setenv("PATH", (folder + ":" + std::getenv("PATH")).c_str(), 1);
    setenv("HOME", RootFolder().c_str(), 1);

    const ApartmentScope apartment;
    ComPtr<ITaskScheduler> scheduler;
    ASSERT_EQ(CreateObject(CLSID_CTaskScheduler, scheduler), S_OK);
    WCHAR* text = nullptr;
    ASSERT_EQ(scheduler->GetTargetComputer(&text), S_OK);
    EXPECT_EQ(scheduler->SetTargetComputer(Taken(text).c_str()), S_OK);

    const auto open = [&](auto call) {
        ComPtr<IUnknown> job;
        const HRESULT result = call(job.Out());
        // A call that fails must leave the pointer null, and one that succeeds must fill it.
        EXPECT_EQ(FAILED(result), !job);
        return job.As<ITask>();
    };
    const auto create = [&](IUnknown** job) {
        return scheduler->NewWorkItem(u"Nightly", CLSID_CTask, ITask::iid, job);
    };
    // Written in other letter case and with the ending of a job file, yet it has to find the job
    // made as "Nightly".
    const auto activate = [&](IUnknown** job) {
        return scheduler->Activate(u"nightly.JOB", ITask::iid, job);
    };
    EXPECT_FALSE(open(activate));
    // A line break in the name could otherwise begin a section of its own in the unit file.
    EXPECT_FALSE(open([&](IUnknown** job) {
        return scheduler->NewWorkItem(u"Nightly\n[Service]", CLSID_CTask, ITask::iid, job);
    }));
    ComPtr<ITask> job = open(create);
    ASSERT_TRUE(job);
    WORD index = 9;
    ComPtr<ITaskTrigger> trigger;
    ASSERT_EQ(job->CreateTrigger(&index, trigger.Out()), S_OK);
    TASK_TRIGGER weekly{.wBeginYear = 2026, .wStartHour = 19, .TriggerType = TASK_TIME_TRIGGER_WEEKLY};
    // Sunday is bit 0 of the days, so 0x40, bit 6, has to come out as "Sat".
    weekly.Type = {.Interval = 1, .rgfDaysOfTheWeek = 0x40};
    EXPECT_EQ(trigger->SetTrigger(&weekly), S_OK);
    job->SetParameters(u"\"C:\\My Scans\" /all");
    job->SetFlags(TASK_FLAG_INTERACTIVE);
    EXPECT_EQ(job->SetApplicationName(u"a.exe\r\nFlags=4"), E_INVALIDARG);
    job->SetApplicationName(u"+/usr/bin/scan");  // to systemd: as root, whoever was named
    EXPECT_EQ(job.As<IPersistFile>()->Save(nullptr, TRUE), E_INVALIDARG);
    job->SetApplicationName(u"/usr/bin/scan");
    job->SetAccountInformation(u"somebody else", nullptr);
    EXPECT_EQ(job.As<IPersistFile>()->Save(nullptr, TRUE), HRESULT_FROM_WIN32(ERROR_ACCESS_DENIED));
    job->SetAccountInformation(u"", nullptr);
    const std::string units = RootFolder() + "/.config/systemd/user/scanning-nightly";
    // 1062 is ERROR_SERVICE_NOT_ACTIVE. The check comes before anything is written, hence no timer
    // file afterwards.
    EXPECT_EQ(job.As<IPersistFile>()->Save(nullptr, TRUE), HRESULT_FROM_WIN32(1062)) << "no systemd";
    EXPECT_FALSE(ReadWholeFile(units + ".timer"));
    setenv("SYSTEMD", "0", 1);
    ASSERT_EQ(job.As<IPersistFile>()->Save(nullptr, TRUE), S_OK);
    EXPECT_THAT(ReadWholeFile(units + ".timer").value(), HasSubstr("OnCalendar=Sat *-*-* 19:00\n"));
    EXPECT_THAT(ReadWholeFile(units + ".service").value(),
                HasSubstr("ExecStart=:\"/usr/bin/scan\" \"C:\\\\My Scans\" \"/all\"\n"));
    setenv("SYSTEMD", "1", 1);
    // ScheduleJob asks systemctl before it removes the earlier units, so a refusal at that point
    // leaves them in place.
    EXPECT_NE(job.As<IPersistFile>()->Save(nullptr, TRUE), S_OK);
    EXPECT_TRUE(ReadWholeFile(units + ".timer")) << "the earlier job stays";

    EXPECT_FALSE(open(create)) << "there is one of that name";
    job = open(activate);
    ASSERT_TRUE(job);
    ASSERT_EQ(job->GetParameters(&text), S_OK);
    EXPECT_EQ(Taken(text), u"\"C:\\My Scans\" /all");
    ASSERT_EQ(job->GetTrigger(0, trigger.Out()), S_OK);
    TASK_TRIGGER found;
    EXPECT_EQ(trigger->GetTrigger(&found), S_OK);
    EXPECT_EQ(found.wStartHour, 19);
    EXPECT_EQ(found.Type.rgfDaysOfTheWeek, 0x40);

    // A name that leads out of the folder of jobs is refused as such, not looked up.
    EXPECT_EQ(scheduler->Delete(u"..\\win.ini"), E_INVALIDARG);
    EXPECT_EQ(scheduler->Delete(u"Nightly.job"), S_OK);
    // The script still exits with 1 here, and the unit file has to go all the same.
    EXPECT_FALSE(ReadWholeFile(units + ".service"));
    EXPECT_FALSE(open(activate));
}

}  // namespace
