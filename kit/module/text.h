// Texts in the user's language.
//
// Every text that the kit or a driver shows is an English literal; the runtime knows its translation from the
// localisation file of the driver that asks.
#pragma once

#include <cstddef>
#include <string>

#include "platform/system/fill_in.h"

// While one lives, the runtime looks texts up for this driver. Guards nest, and each thread has its own.
class SDKContextGuardC {
  public:
    SDKContextGuardC();
    ~SDKContextGuardC();
    SDKContextGuardC(const SDKContextGuardC&) = delete;
    SDKContextGuardC& operator=(const SDKContextGuardC&) = delete;
};

// The translation, or the text itself where there is none.
std::string Localised(const std::string& text);

// The translation with values in the places of its "%d" and so on: Localised("Front Window %d", {2}).
std::string Localised(const std::string& text, std::initializer_list<TextValue> values);

// A text of the driver's string table; "" when there is none.
std::string LocalisedText(int number, std::initializer_list<TextValue> values = {});

inline constexpr std::size_t stringBufferSize = 132;  // of callers who don't tell how much room they have

// Copies what fits and always ends the text, never inside a character.
void SDKSafeStrCopy(char* destination, const char* source, std::size_t size);
