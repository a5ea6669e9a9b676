/*
 * Lists the methods and properties of both interfaces with a number and a name each, for callers
 * that reach them through IDispatch. The numbers are part of the interface: programs may have them
 * built in, so a new member needs a new one.
 */
#include "scanengine/interfaces.h"

// Properties with two functions can be read and set.
const MemberTable IWkEngine::members = {
    Method(1, "Scan", &IWkEngine::Scan),
    Method(2, "LoadSettings", &IWkEngine::LoadSettings),
    Method(3, "SaveSettings", &IWkEngine::SaveSettings),
    Method(4, "GetConfigurations", &IWkEngine::GetConfigurations),
    Method(5, "ShowSetup", &IWkEngine::ShowSetup),
    Method(6, "AlwaysTrue", &IWkEngine::AlwaysTrue),
    Method(7, "GetProperty", &IWkEngine::GetProperty),
    Method(8, "SetProperty", &IWkEngine::SetProperty),
    Method(9, "Stop", &IWkEngine::Stop),
    Property(10, "OutputDirectory", &IWkEngine::get_OutputDirectory, &IWkEngine::put_OutputDirectory),
    Property(11, "SinglePage", &IWkEngine::get_SinglePage, &IWkEngine::put_SinglePage),
};

// Token alone can be set; the others come from the loaded file.
const MemberTable IWkPage::members = {
    Property(1, "FileName", &IWkPage::get_FileName),
    Property(2, "BitsPerPixel", &IWkPage::get_BitsPerPixel),
    Method(3, "Load", &IWkPage::Load),
    Property(4, "Width", &IWkPage::get_Width),
    Property(5, "Height", &IWkPage::get_Height),
    Property(6, "Resolution", &IWkPage::get_Resolution),
    Property(7, "Token", &IWkPage::get_Token, &IWkPage::put_Token),
};
