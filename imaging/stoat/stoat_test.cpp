// The image-quality database as its clients see it.
#include "imaging/stoat.h"

#include <gmock/gmock.h>

#include <cmath>
#include <functional>
#include <future>
#include <memory>

#include "platform/com/error_info.h"
#include "platform/com/objects.h"
#include "platform/system/debug.h"
#include "platform/system/files.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/registry.h"
#include "platform/system/text.h"
#include "platform/system/waitable.h"
#include "platform/window/message.h"

namespace {

using testing::MatchesRegex;

constexpr char dataFile[] = "C:\\Tonra\\idtonra.bin";

// The server hands out task memory, which has to go back through CoTaskMemFree.
struct FreeTaskMemory {
    void operator()(void* block) const { CoTaskMemFree(block); }
};
template <typename T>
auto Own(T* entries) {
    return std::unique_ptr<T[], FreeTaskMemory>(entries);
}

std::string DeliveredFile() {
    return ReadWholeFile(FolderOf(ModulePath(LoadLibrary("stoat"))) + "idtonra.bin").value();
}

// Before each test, registers the server and lays a fresh copy of the delivered data file where it
// looks. Tests damage copies of content_, not content_ itself, and write them through CreateOver.
class Stoat : public testing::Test {
  protected:
    void SetUp() override {
        ASSERT_EQ(FindExport<HRESULT()>(LoadLibrary("stoat"), "DllRegisterServer")(), S_OK);
        WriteRegistryText(HKEY_LOCAL_MACHINE, tonraSettings, "InstallLocation", "C:\\Tonra");
        ASSERT_TRUE(WriteWholeFile(dataFile, content_));
    }
    HRESULT Create() {
        // The server has one object at a time, so the old one has to go before the next is asked
        // for.
        database_.Reset();
        return CreateObject("stoat.LumevanceImpl", database_);
    }
    HRESULT CreateOver(const std::string& content) {
        database_.Reset();
        WriteWholeFile(dataFile, content);
        return Create();
    }
    // The file with another number at a place.
    std::string Changed(std::size_t place, DWORD number) const {
        std::string content = content_;
        // Little-endian, as the file keeps its numbers: 0x17FFF becomes FF 7F 01 00.
        for (int i = 0; i < 4; ++i)
            content.at(place + static_cast<std::size_t>(i)) = static_cast<char>(number >> 8 * i);
        return content;
    }
    // The reverse of Changed: puts four bytes together, the highest first. On a directory's slot
    // it gives the place of the record.
    std::size_t NumberAt(std::size_t place) const {
        std::size_t number = 0;
        for (std::size_t i = 4; i-- > 0;) number = number << 8 | static_cast<BYTE>(content_.at(place + i));
        return number;
    }

    const std::string content_ = DeliveredFile();
    // Declared before database_, so that the interface is released while the apartment still
    // exists.
    const ApartmentScope apartment_;
    ComPtr<ILumevance> database_;
};

TEST_F(Stoat, ServesOneObjectAtATime) {
    ASSERT_EQ(Create(), S_OK);
    // While the first object lives, a second can't open the data file; after Reset it can.
    ComPtr<ILumevance> second;
    EXPECT_EQ(CreateObject("stoat.LumevanceImpl", second), IQ_E_FILENOTOPEN);
    database_.Reset();
    EXPECT_EQ(CreateObject("stoat.LumevanceImpl", second), S_OK);
    const auto errors = second.As<ISupportErrorInfo>();
    EXPECT_EQ(errors->InterfaceSupportsErrorInfo(ILumevance::iid), S_OK);
    EXPECT_EQ(errors->InterfaceSupportsErrorInfo(IUnknown::iid), S_FALSE);
}

// A client in the multithreaded apartment uses an object that lives on another thread, so its
// calls have to be carried across. The main thread handles messages until the client is done; if
// it merely blocked, the client's calls would wait for it and neither would get further.
TEST_F(Stoat, ServesOtherApartments) {
    const auto client = std::async(std::launch::async, [] {
        const ApartmentScope free(COINIT_MULTITHREADED);
        ComPtr<ILumevance> database;
        ASSERT_EQ(CreateObject("stoat.LumevanceImpl", database), S_OK);
        tag_IQFilter filter;
        ASSERT_EQ(database->GetFilter(IQ_MODE_PHOTO, IQ_ADJUST_NORMAL, 50, 50, 1, &filter), S_OK);
        const auto entries = Own(filter.pEntries);
        int sum = 0;
        for (int i = 0; i < filter.dimension * filter.dimension; ++i)
            sum += entries[static_cast<std::size_t>(i)];
        EXPECT_GT(filter.dimension, 1);
        // The weights add up to the divisor, so a plain area keeps its brightness.
        EXPECT_EQ(sum, filter.divisor);
        INT count = 0;
        WCHAR* names = nullptr;
        ASSERT_EQ(database->GetMarkingEngines(&count, &names), S_OK);
        const auto block = Own(names);
        EXPECT_EQ(count, 4);
        EXPECT_EQ(Narrow(names + 3 * ILumevance::engineNameLength), "Wenlow Fine");
    });
    while (client.wait_for(std::chrono::seconds(0)) !=
           std::future_status::ready) {  // calls come in meanwhile
        MSG message;
        while (PeekMessage(&message, 0, 0, 0, PM_REMOVE)) DispatchMessage(&message);
        // Waits at most 10 milliseconds, since the end of the client needn't bring a message.
        MsgWaitForMultipleObjects(0, nullptr, FALSE, 10, QS_ALLINPUT);
    }
}

TEST_F(Stoat, RefusesDamagedFiles) {
    // Places of directory slots. The filters' directory starts at 28 with four bytes a slot, and
    // one bit, Normal, Sharpen and scale 100 make slot 227: 2 * 76 + 100 - 25.
    constexpr std::size_t reference = 16668, firstFilter = 28 + 4 * 227, parameters = 16672;
    // These fail at creation. The name takes 20 bytes, the version follows at 20, and the
    // directories end at 76068, so a cut at 76000 falls inside them.
    const struct {
        const char* what;
        std::string content;
        HRESULT result;
    } files[] = {
        {"nothing", "", IQ_E_FILEREADERROR},
        {"cut in its name", content_.substr(0, 10), IQ_E_FILEREADERROR},
        {"another kind of file", Changed(4, 0x410041), IQ_E_INVALIDFILE},
        {"another version", Changed(20, 2), IQ_E_INVALIDFILE},
        {"cut in its directories", content_.substr(0, 76000), IQ_E_FILEREADERROR},
    };
    for (const auto& file : files) EXPECT_EQ(CreateOver(file.content), file.result) << file.what;

    // The larger scaling, 100, leads to slot 227. A refused query must leave no entries behind.
    const auto askFilter = [&] {
        tag_IQFilter filter{7, 7, nullptr};
        const HRESULT result = database_->GetFilter(IQ_MODE_NORMAL, IQ_ADJUST_SHARPEN, 100, 1, 1, &filter);
        EXPECT_FALSE(Own(filter.pEntries));
        return result;
    };
    // GetGammaTable asks for the reference response first, so a short one is reported before
    // anything of the engine is read.
    const auto askGamma = [&] {
        tag_IQGammaTable table;
        const HRESULT result =
            database_->GetGammaTable(IQ_MODE_PHOTO, IQ_SCREEN_LOW, 3, 3, 1, u"hadley 40", &table);
        EXPECT_FALSE(Own(table.pEntries));
        return result;
    };
    const auto askParameters = [&] {
        tag_IQAutoExParams area;
        return database_->GetAutoExposureParams(&area);
    };
    // This damage shows when the record is asked for, so creation has to succeed.
    // Changed(firstFilter) alters the slot in the directory, Changed(NumberAt(firstFilter)) the
    // start of the record it leads to.
    const struct {
        const char* what;
        std::string content;
        std::function<HRESULT()> ask;
        HRESULT result;
    } records[] = {
        {"no such filter", Changed(firstFilter, 0), askFilter, IQ_E_MISSINGDATA},
        {"filter past the end", Changed(firstFilter, 0xFFFFFFF0), askFilter, IQ_E_FILEREADERROR},
        {"filter without a divisor", Changed(NumberAt(firstFilter), 3), askFilter, IQ_E_INVALIDFILE},
        {"filter larger than the file", Changed(NumberAt(firstFilter), 0x17FFF), askFilter,
         IQ_E_FILEREADERROR},
        {"short response", Changed(NumberAt(reference), 16), askGamma, IQ_E_INVALIDFILE},
        {"no parameters", Changed(parameters, 0), askParameters, IQ_E_MISSINGDATA},
    };
    for (const auto& record : records) {
        ASSERT_EQ(CreateOver(record.content), S_OK) << record.what;
        EXPECT_EQ(record.ask(), record.result) << record.what;
    }

    database_.Reset();
    DeleteFile(dataFile);
    EXPECT_EQ(Create(), IQ_E_FILENOTOPEN);
    // A number where text belongs counts as no folder. The data file is already gone, so the
    // result also shows that the registry is judged first.
    WriteRegistryNumber(HKEY_LOCAL_MACHINE, tonraSettings, "InstallLocation", 1);
    EXPECT_EQ(Create(), IQ_E_BADREGISTRY);
}

TEST_F(Stoat, ChecksWhatIsAsked) {
    ASSERT_EQ(Create(), S_OK);
    // The mode is an int so that values outside the enumeration can be sent. Entries have to come
    // with S_OK and with no other result.
    const auto filter = [&](float x, float y, LONG bits, int mode = IQ_MODE_PHOTO) {
        tag_IQFilter answer;
        const HRESULT result =
            database_->GetFilter(static_cast<tag_IQMode>(mode), IQ_ADJUST_SOFTEN, x, y, bits, &answer);
        EXPECT_EQ(Own(answer.pEntries) != nullptr, result == S_OK);
        return result;
    };
    EXPECT_EQ(filter(80, 120, 1), S_OK);
    EXPECT_EQ(filter(30, 20, 4), S_OK);
    EXPECT_EQ(filter(10, 24.9F, 1), E_INVALIDARG);
    // The server's larger-of-two and its limit of 100 let NaN through, and the range check then
    // refuses it.
    EXPECT_EQ(filter(NAN, NAN, 1), E_INVALIDARG);
    EXPECT_EQ(filter(0, 0, 8, 9), S_OK) << "of 8 bits there is one for all";
    EXPECT_EQ(filter(100, 100, 3), E_INVALIDARG);
    EXPECT_EQ(filter(100, 100, 1, 4), E_INVALIDARG);

    const auto gamma = [&](tag_IQMode mode, LONG contrast, LONG darkness, LONG bits, const WCHAR* engine,
                           std::string* entries = nullptr) {
        tag_IQGammaTable table;
        const HRESULT result =
            database_->GetGammaTable(mode, IQ_SCREEN_MEDIUM, contrast, darkness, bits, engine, &table);
        const auto owner = Own(table.pEntries);
        // Null and size 0 make an empty string, so a failed query also clears entries from an
        // earlier one.
        if (entries) entries->assign(owner.get(), owner.get() + table.size);
        return result;
    };
    EXPECT_EQ(gamma(IQ_MODE_PHOTO, 0, 6, 8, u"none"), IQ_S_NODATA);
    EXPECT_EQ(gamma(IQ_MODE_PHOTO, 7, 0, 1, u"Hadley 40"), E_INVALIDARG);
    EXPECT_EQ(gamma(IQ_MODE_PHOTO, 0, -1, 1, u"Hadley 40"), E_INVALIDARG);
    EXPECT_EQ(gamma(IQ_MODE_PHOTO, 0, 0, 1, u""), E_INVALIDARG);
    EXPECT_EQ(gamma(IQ_MODE_PHOTO, 0, 0, 1, nullptr), E_INVALIDARG);
    std::string soft, hard, dark;
    gamma(IQ_MODE_TEXT, 0, 3, 1, u"Hadley 40", &soft);
    gamma(IQ_MODE_TEXT, 6, 3, 1, u"Hadley 40", &hard);
    EXPECT_EQ(soft, hard) << "texts have one contrast";
    gamma(IQ_MODE_TEXT, 0, 6, 1, u"Hadley 40", &dark);
    EXPECT_EQ(dark[0], 0) << "and white paper";
    EXPECT_EQ(static_cast<BYTE>(soft[255]), 255) << "and solid letters";
    gamma(IQ_MODE_PHOTO, 0, 3, 1, u"Hadley 40", &soft);
    gamma(IQ_MODE_PHOTO, 6, 3, 1, u"Hadley 40", &hard);
    gamma(IQ_MODE_PHOTO, 0, 6, 1, u"Hadley 40", &dark);
    ASSERT_EQ(soft.size(), 256U);
    const auto at = [](const std::string& table, std::size_t i) { return static_cast<BYTE>(table[i]); };
    // In Photo mode contrast counts: more of it prints light tones lighter and dark ones darker,
    // while more darkness deepens the middle.
    EXPECT_LT(at(hard, 30), at(soft, 30));
    EXPECT_GT(at(hard, 200), at(soft, 200));
    EXPECT_GT(at(dark, 100), at(soft, 100));

    tag_IQDitherMask mask;
    EXPECT_EQ(database_->GetDitherMask(IQ_MODE_NORMAL, IQ_SCREEN_LOW, 1, &mask), IQ_S_NODATA);
    EXPECT_EQ(mask.pEntries, nullptr);
    EXPECT_EQ(database_->GetDitherMask(IQ_MODE_PHOTO, IQ_SCREEN_LOW, 1, nullptr), E_POINTER);

    tag_IQGammaTables tables;
    tag_IQGammaTable usual, choice;
    ASSERT_EQ(database_->GetAutoExposureTables(IQ_MODE_TEXT, 1, u"Orsett Jet", &tables, &usual, &choice),
              S_OK);
    // The array and the entries of each of its tables are separate blocks, so each is freed by
    // itself.
    const auto all = Own(tables.pTables);
    const auto usualEntries = Own(usual.pEntries), choices = Own(choice.pEntries);
    EXPECT_EQ(tables.nTables, 12);
    for (int i = 0; i < tables.nTables; ++i) {
        const auto entries = Own(all[static_cast<std::size_t>(i)].pEntries);
        EXPECT_EQ(entries[0], 0);
    }
    EXPECT_EQ(choices[0], 11);
}

TEST_F(Stoat, WritesALogWhenAsked) {
    const std::string log = TempFolder() + "\\iqsvr.log";
    const auto use = [&] {
        ASSERT_EQ(Create(), S_OK);
        WCHAR* version = nullptr;
        EXPECT_EQ(database_->GetVersion(&version), S_OK);
        EXPECT_EQ(Narrow(Own(version).get()), "05.01.01.0001");
        database_.Reset();
    };
    use();
    EXPECT_FALSE(ReadWholeFile(log));

    // The level is read when an object is made, so it takes effect with the next Create.
    WriteRegistryNumber(HKEY_LOCAL_MACHINE, tonraSettings, "LogLevel", 1);
    const DebugCapture trace;
    use();
    // The constructor writes its result as a bare hexadecimal number, hence 0, while queries put
    // theirs through NameOf, hence S_OK.
    constexpr char lines[] = R"(>> IQ: CLumevanceImpl::FinalConstruct, this is 0x[0-9a-f]+
>> IQ: CLumevanceImpl::FinalConstruct returning 0
>> IQ: GetVersion entered
>> IQ: GetVersion returning S_OK
>> IQ: CLumevanceImpl::FinalRelease, this is 0x[0-9a-f]+
)";
    EXPECT_THAT(ReadWholeFile(log).value_or(""), MatchesRegex(lines));
    EXPECT_EQ(trace.Text(), ReadWholeFile(log));

    WriteRegistryNumber(HKEY_LOCAL_MACHINE, tonraSettings, "InstallLocation", 1);
    // The constructor fails after trace_ is made, so the lines for the object's beginning and end
    // are written all the same.
    EXPECT_EQ(Create(), IQ_E_BADREGISTRY);
    EXPECT_THAT(ReadWholeFile(log).value_or(""),
                testing::ContainsRegex("!! IQ: GetDataFileName: bad registry configuration\n"
                                       ">> IQ: CLumevanceImpl::FinalConstruct returning 80040305\n"
                                       ">> IQ: CLumevanceImpl::FinalRelease"));
    // SetUp doesn't reset this value, so the test takes it back itself for those that follow.
    WriteRegistryNumber(HKEY_LOCAL_MACHINE, tonraSettings, "LogLevel", 0);
}

}  // namespace
