// The way from ExtOpt to what a library does. Each request is told in the log, before and after.
//
//     LONG ExtOpt(LONG selector, const ExtOptRequest* request) { return provider.Handle(selector, request); }
#pragma once

#include <utility>
#include <vector>

#include "options/option_library.h"
#include "options/shared/log.h"

class OptionProvider {
  public:
    static constexpr LONG notOffered = -1;

    virtual ~OptionProvider() = default;
    LONG Handle(LONG selector, const ExtOptRequest* request);

    virtual void SetLanguage(LONG language) = 0;
    virtual void SetDisplaySize(LONG size) { displaySize_ = size; }
    void SetParentWindow(HWND window) { parent_ = window; }

    virtual LONG QuerySupport() { return notOffered; }
    virtual LONG DialogShow() { return notOffered; }
    virtual LONG ReadProfile(const char* /*file*/, const char* /*section*/) { return notOffered; }
    virtual LONG WriteProfile(const char* /*file*/, const char* /*section*/) { return notOffered; }
    virtual LONG SetParams() { return notOffered; }
    virtual LONG MfcAddPages(const ExtOptRequest& /*request*/) { return notOffered; }
    virtual LONG W32AddPages(AddOptionPage* /*addPage*/, INT_PTR /*context*/) { return notOffered; }
    virtual LONG ReadParams(INT_PTR /*block*/) { return notOffered; }
    virtual LONG WriteParams(INT_PTR /*block*/) { return notOffered; }
    virtual LONG ReadRegistry(const char* /*place*/) { return notOffered; }
    virtual LONG WriteRegistry(const char* /*place*/) { return notOffered; }
    virtual LONG ReadDialog(INT_PTR /*block*/) { return notOffered; }
    virtual LONG WriteDialog(INT_PTR /*block*/) { return notOffered; }
    virtual LONG DiagStat(const OptionReport& /*report*/) { return notOffered; }
    virtual LONG PrescanConfig(INT_PTR /*mode*/, LONG /*language*/) { return notOffered; }
    virtual LONG SetMeasureCb(INT_PTR /*callback*/) { return notOffered; }
    virtual LONG CleanRoller(INT_PTR /*mode*/, LONG /*language*/) { return notOffered; }
    virtual LONG WhiteCalibr(INT_PTR /*mode*/, LONG /*language*/) { return notOffered; }
    virtual LONG ChkColVector(INT_PTR /*vector*/) { return notOffered; }
    virtual LONG W32PagesRemoved() { return notOffered; }

  protected:
    // What differs between the libraries' logs.
    struct Habits {
        bool tellsTime = false;            // that each request took
        const char* unknownFunction = "";  // "called with an unknown function %ld"
        std::vector<LONG> unknown = {};    // functions that the others have
    };
    OptionProvider(ebvLog& log, Habits habits) : log_(log), habits_(std::move(habits)) {}

    ebvLog& log_;
    HWND parent_ = 0;
    LONG displaySize_ = 0;

  private:
    const Habits habits_;
};
