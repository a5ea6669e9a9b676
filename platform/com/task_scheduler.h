// The task scheduler: programs that are to run at set times. systemd runs them.
//
//     ComPtr<ITaskScheduler> scheduler;
//     CreateObject(CLSID_CTaskScheduler, scheduler);
#pragma once

#include "platform/com/objects.h"

inline constexpr CLSID CLSID_CTaskScheduler{"148BD52A-A2AB-11CE-B11F-00AA00530503"};
inline constexpr CLSID CLSID_CTask{"148BD520-A2AB-11CE-B11F-00AA00530503"};

inline constexpr DWORD TASK_FLAG_INTERACTIVE = 0x1;
inline constexpr DWORD TASK_FLAG_DISABLED = 0x4;
inline constexpr DWORD TASK_FLAG_RUN_IF_CONNECTED_TO_INTERNET = 0x400;
inline constexpr DWORD TASK_FLAG_RUN_ONLY_IF_LOGGED_ON = 0x2000;

enum TASK_TRIGGER_TYPE : DWORD {
    TASK_TIME_TRIGGER_ONCE = 0,
    TASK_TIME_TRIGGER_DAILY = 1,
    TASK_TIME_TRIGGER_WEEKLY = 2,
    TASK_EVENT_TRIGGER_AT_SYSTEMSTART = 6,
    TASK_EVENT_TRIGGER_AT_LOGON = 7,
};

struct TASK_TRIGGER {
    WORD cbTriggerSize = sizeof(TASK_TRIGGER);
    WORD Reserved1 = 0;
    WORD wBeginYear = 0;
    WORD wBeginMonth = 0;
    WORD wBeginDay = 0;
    WORD wEndYear = 0;
    WORD wEndMonth = 0;
    WORD wEndDay = 0;
    WORD wStartHour = 0;
    WORD wStartMinute = 0;
    DWORD MinutesDuration = 0;
    DWORD MinutesInterval = 0;
    DWORD rgfFlags = 0;
    TASK_TRIGGER_TYPE TriggerType = TASK_TIME_TRIGGER_ONCE;
    struct {
        WORD Interval = 0;          // days or weeks
        WORD rgfDaysOfTheWeek = 0;  // Sunday 1, Monday 2 ... Saturday 0x40
        DWORD Reserved = 0;
    } Type = {};
    WORD Reserved2 = 0;
    WORD wRandomMinutesInterval = 0;
};
static_assert(sizeof(TASK_TRIGGER) == 48);

struct ITaskTrigger : Interface<"148BD52B-A2AB-11CE-B11F-00AA00530503"> {
    virtual HRESULT SetTrigger(const TASK_TRIGGER* trigger) = 0;
    virtual HRESULT GetTrigger(TASK_TRIGGER* trigger) = 0;
};

// Texts that come back are freed with CoTaskMemFree. A job is written by its IPersistFile: Save(nullptr,
// TRUE).
struct ITask : Interface<"148BD524-A2AB-11CE-B11F-00AA00530503"> {
    virtual HRESULT CreateTrigger(WORD* index, ITaskTrigger** trigger) = 0;
    virtual HRESULT DeleteTrigger(WORD index) = 0;
    virtual HRESULT GetTriggerCount(WORD* count) = 0;
    virtual HRESULT GetTrigger(WORD index, ITaskTrigger** trigger) = 0;
    virtual HRESULT SetFlags(DWORD flags) = 0;
    virtual HRESULT GetFlags(DWORD* flags) = 0;
    virtual HRESULT SetAccountInformation(const WCHAR* account,
                                          const WCHAR* password) = 0;  // the password isn't kept
    virtual HRESULT GetAccountInformation(WCHAR** account) = 0;
    virtual HRESULT SetApplicationName(const WCHAR* program) = 0;
    virtual HRESULT GetApplicationName(WCHAR** program) = 0;
    virtual HRESULT SetParameters(const WCHAR* parameters) = 0;
    virtual HRESULT GetParameters(WCHAR** parameters) = 0;
    virtual HRESULT SetWorkingDirectory(const WCHAR* folder) = 0;
    virtual HRESULT GetWorkingDirectory(WCHAR** folder) = 0;
};

struct IEnumWorkItems : Interface<"148BD528-A2AB-11CE-B11F-00AA00530503"> {
    // One block of names; each name and the block are freed with CoTaskMemFree. S_FALSE when fewer came.
    virtual HRESULT Next(DWORD count, WCHAR*** names, DWORD* fetched) = 0;
    virtual HRESULT Skip(DWORD count) = 0;
    virtual HRESULT Reset() = 0;
};

// Job names carry the extension ".job".
struct ITaskScheduler : Interface<"148BD527-A2AB-11CE-B11F-00AA00530503"> {
    virtual HRESULT SetTargetComputer(
        const WCHAR* computer) = 0;  // null: this one, the only one that can be reached
    virtual HRESULT GetTargetComputer(WCHAR** computer) = 0;  // "\\NAME"
    virtual HRESULT Enum(IEnumWorkItems** items) = 0;
    virtual HRESULT Activate(const WCHAR* name, REFIID id, IUnknown** job) = 0;
    virtual HRESULT Delete(const WCHAR* name) = 0;
    virtual HRESULT NewWorkItem(const WCHAR* name, REFCLSID classId, REFIID id, IUnknown** job) = 0;
};
