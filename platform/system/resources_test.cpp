#include "platform/system/resources.h"

#include <gmock/gmock.h>

#include <cstring>
#include <fstream>

#include "platform/system/errors.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/testing/sample.h"
#include "platform/system/version.h"
#include "platform/window/window.h"

namespace {

using testing::ElementsAre;

class Resources : public testing::Test {
  protected:
    ~Resources() override { FreeLibrary(module_); }
    const HMODULE module_ = LoadLibrary("sample.qxn");
};

TEST_F(Resources, TextsComeByNumberAndLanguage) {
    EXPECT_EQ(FindString(module_, SAMPLE_TITLE), "Sample scanner");
    EXPECT_EQ(FindString(module_, 4701), "Paper jam.\nOpen the \"cover\" and try again – ½ page is left.");
    EXPECT_EQ(FindString(module_, SAMPLE_EMPTY), "");
    EXPECT_EQ(FindString(module_, 130), std::nullopt);
    EXPECT_EQ(FindString(0, SAMPLE_TITLE), "Texts alone");  // the running program's

    char buffer[8] = "?";
    EXPECT_EQ(LoadString(module_, SAMPLE_TITLE, buffer, sizeof(buffer)), 7);
    EXPECT_STREQ(buffer, "Sample ");
    EXPECT_EQ(LoadString(module_, 130, buffer, sizeof(buffer)), 0);

    const auto german = FindResourceData(module_, RT_STRING, MAKEINTRESOURCE(SAMPLE_TITLE), 0x407);
    ASSERT_TRUE(german);
    EXPECT_EQ(german->size(), std::strlen("Beispielscanner"));
}

TEST_F(Resources, DialogKeepsWhatTheScriptSays) {
    const auto dialog = FindDialog(module_, "SETDIALOG");
    ASSERT_TRUE(dialog);
    EXPECT_EQ(dialog->caption, "Settings");
    EXPECT_EQ(dialog->fontName, "MS Shell Dlg");
    EXPECT_EQ(dialog->helpId, 77u);
    EXPECT_EQ(dialog->style & (WS_POPUP | WS_CAPTION | WS_CHILD), WS_POPUP | WS_CAPTION);
    ASSERT_EQ(dialog->items.size(), 5u);

    const DialogItem& label = dialog->items[0];
    EXPECT_EQ(label.className, "STATIC");
    EXPECT_EQ(label.style, WS_CHILD | WS_VISIBLE);
    EXPECT_EQ(label.id, IDC_STATIC);
    const DialogItem& gamma = dialog->items[1];
    EXPECT_EQ(gamma.className, "SDKComboBox");
    EXPECT_EQ(gamma.text, "[Gamma],v");
    EXPECT_EQ(gamma.id, SAMPLE_GAMMA);
    EXPECT_EQ(gamma.exStyle, 2u);
    EXPECT_THAT((std::vector{gamma.x, gamma.y, gamma.width, gamma.height}), ElementsAre(50, 7, 80, 60));
    EXPECT_EQ(dialog->items[2].id, SAMPLE_LIST);
    EXPECT_EQ(dialog->items[3].picture, 103);

    EXPECT_FALSE(FindDialog(module_, "MOREDIALOG"));
    EXPECT_EQ(GetLastError(), ERROR_RESOURCE_NAME_NOT_FOUND);
    EXPECT_TRUE(FindResourceData(module_, RT_DIALOG, "SetDialog", 1033));
    EXPECT_FALSE(FindResourceData(module_, RT_DIALOG, "SetDialog", 1041));
}

TEST_F(Resources, PicturesAndData) {
    const auto flag = FindPicture(module_, RT_BITMAP, MAKEINTRESOURCE(102));
    ASSERT_TRUE(flag);
    EXPECT_EQ(flag->width, 3);
    EXPECT_THAT(flag->pixels,
                ElementsAre(0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0xFFFFFFFF, 0xFF000000, 0xFF808080));
    const auto dot = FindPicture(module_, RT_ICON, MAKEINTRESOURCE(103));
    ASSERT_TRUE(dot);
    EXPECT_THAT(dot->pixels, ElementsAre(0xFFFF8000, 0x00000000));

    const auto table = FindResourceData(module_, RT_RCDATA, "TABLE");
    ASSERT_TRUE(table && table->size() == 9);
    EXPECT_EQ(std::memcmp(table->data(), "\1\0\3\0\2\0end", 9), 0);
    EXPECT_TRUE(FindResourceData(module_, "script", "start"));
}

TEST_F(Resources, ModuleOfTextsAlone) {
    const HMODULE texts = LoadLibrary("SAMPLE.l07");
    ASSERT_NE(texts, 0u);
    EXPECT_EQ(FindString(texts, SAMPLE_TITLE), "Texts alone");
    FreeLibrary(texts);
}

std::string VersionText(const std::vector<std::byte>& record, const char* path) {
    void* value = nullptr;
    UINT size = 0;
    if (!VerQueryValue(record.data(), path, &value, &size)) return "none";
    return {static_cast<const char*>(value), size - 1};
}

std::vector<std::byte> VersionRecord(const char* fileName) {
    std::vector<std::byte> record(GetFileVersionInfoSize(fileName, nullptr));
    EXPECT_EQ(GetFileVersionInfo(fileName, 0, static_cast<DWORD>(record.size()), record.data()),
              !record.empty());
    return record;
}

TEST(Version, OfAModuleIsReadWithoutLoadingIt) {
    const auto record = VersionRecord("sample.qxn");
    ASSERT_FALSE(record.empty());
    EXPECT_EQ(GetModuleHandle("sample.qxn"), 0u);
    EXPECT_EQ(VersionText(record, "\\StringFileInfo\\040904B0\\FileVersion"), "4.71 beta");
    EXPECT_EQ(VersionText(record, "\\StringFileInfo\\040904B0\\Comments"), "none");
    EXPECT_EQ(FindFileVersion("sample.qxn"), (FileVersion{4, 71, 0, 9}));
    EXPECT_EQ(FindVersionText("sample.qxn", "companyname"), "Lindqvist & Daughters");
    EXPECT_GE(FindFileVersion("comctl32.dll"), (FileVersion{4, 71, 0, 0}));
}

void Put(std::string& file, std::size_t offset, std::initializer_list<unsigned> words) {
    for (const unsigned word : words) {
        file[offset++] = static_cast<char>(word);
        file[offset++] = static_cast<char>(word >> 8);
    }
}

// The smallest program for Windows that has a version: one section, from 0x200 in the file and 0x1000 in
// memory.
std::string WindowsProgram() {
    std::string file(0x400, '\0');
    Put(file, 0, {0x5A4D});
    Put(file, 0x3C, {0x40});
    Put(file, 0x40, {0x4550, 0, 0x14C, 1});
    Put(file, 0x40 + 20, {0xE0, 0, 0x10B});
    Put(file, 0x40 + 24 + 96 + 16, {0x1000, 0, 0x200});
    Put(file, 0x40 + 24 + 0xE0 + 8, {0x200, 0, 0x1000, 0, 0x200, 0, 0x200});
    Put(file, 0x200 + 14, {1, 16, 0, 0x18, 0x8000});  // type 16 -> name -> language -> data
    Put(file, 0x218 + 14, {1, 1, 0, 0x30, 0x8000});
    Put(file, 0x230 + 14, {1, 1033, 0, 0x48, 0});
    Put(file, 0x248, {0x1060, 0, 92});

    Put(file, 0x260, {92, 52, 0});
    const std::u16string name = u"VS_VERSION_INFO";
    for (std::size_t i = 0; i < name.size(); ++i) Put(file, 0x266 + i * 2, {name[i]});
    Put(file, 0x260 + 40, {0x04BD, 0xFEEF, 0, 1, 2, 3, 4, 5});
    return file;
}

TEST(Version, OfFilesFromElsewhere) {
    std::ofstream(LinuxPath("C:\\old.exe"), std::ios::binary) << WindowsProgram();
    std::ofstream(LinuxPath("C:\\cut.exe"), std::ios::binary) << WindowsProgram().substr(0, 0x245);
    std::ofstream(LinuxPath("C:\\read.me")) << "no program";
    EXPECT_EQ(FindFileVersion("C:\\OLD.EXE"), (FileVersion{3, 2, 5, 4}));
    for (const char* name : {"C:\\cut.exe", "C:\\read.me", "C:\\missing.exe"})
        EXPECT_EQ(GetFileVersionInfoSize(name, nullptr), 0u) << name;
}

}  // namespace
