// Writes the colour tables that come with Ostrel's scanners, while everything is built:
//
//     make_colour_tables FAMILY PREFIX USUAL      PREFIX-text.TVRLUT, PREFIX-photo.TVRLUT, PREFIX-mixed.TVRLUT
//
// The one that drivers choose by themselves, USUAL, leaves colours as they are.
// How the files are made is told in drivers/ostrel/colour_tables.cpp.
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <iterator>
#include <string>

#include "makers/ostrel/table_checksum.h"
#include "platform/system/text.h"

namespace {

// Builds three files in memory and writes each in one go: a leading byte, a header of 256 bytes,
// room for 127 entries of 256 bytes, then the data. Main makes the zeroed front part; Append fills
// in an entry there and puts its data at the end, so the data lies in the order of the calls. Each
// file gets two entries, the tone curves and the names in ten languages.
constexpr std::size_t headerSize = 256, entrySize = 256, mostEntries = 127;
constexpr std::size_t dataStart = 1 + headerSize + mostEntries * entrySize;

struct Language {
    const char* name;
    UINT codePage;
};
constexpr Language languages[] = {{"English", 1252},
                                  {"Spanish", 1252},
                                  {"German", 1252},
                                  {"French", 1252},
                                  {"Italian", 1252},
                                  {"Dutch", 1252},
                                  {"PortugueseBrazilian", 1252},
                                  {"Japanese", 932},
                                  {"ChineseTraditional", 950},
                                  {"ChineseSimplified", 936}};

// Bent upwards it makes pages lighter; steeper in the middle it clears the paper and darkens letters.
struct Table {
    const char* file;
    double gamma;
    double steepness;
    // In the order of the languages above, since Names pairs the two by index.
    const char16_t* names[std::size(languages)];
};

constexpr Table tables[] = {
    {"text",
     0.95,
     0.5,
     {u"Text with Pictures", u"Texto con imágenes", u"Text mit Bildern", u"Texte avec images",
      u"Testo con immagini", u"Tekst met afbeeldingen", u"Texto com imagens", u"写真付き文書", u"圖文",
      u"图文"}},
    {"photo",
     1.1,
     0,
     {u"Photo", u"Foto", u"Foto", u"Photo", u"Foto", u"Foto", u"Foto", u"写真", u"相片", u"照片"}},
    {"mixed",
     1.05,
     0.25,
     {u"Mixed 1", u"Mixto 1", u"Gemischt 1", u"Mixte 1", u"Misto 1", u"Gemengd 1", u"Misto 1", u"混在 1",
      u"混合 1", u"混合 1"}},
};

// Black and white stay at 0 and 255 whatever the gamma. With gamma 0.95 and steepness 0.5, level
// 64 is bent to about 0.233, the S-curve makes 0.138 of that, and halfway between them lies 0.186,
// stored as 47. The same 256 bytes follow three times, 768 in all.
std::string Curves(double gamma, double steepness) {
    constexpr int colours = 3;
    std::string curve;
    for (int level = 0; level < 256; ++level) {
        const double bent = std::pow(level / 255.0, 1 / gamma);
        const double steep = bent * bent * (3 - 2 * bent);
        curve += static_cast<char>(std::lround(255 * (bent + steepness * (steep - bent))));
    }
    std::string curves;
    for (int i = 0; i < colours; ++i) curves += curve;
    return curves;
}

std::string Names(const Table& table) {
    std::string lines;
    for (std::size_t i = 0; i < std::size(languages); ++i)
        lines +=
            std::string(languages[i].name) + "=" + Narrow(table.names[i], languages[i].codePage) + "\r\n";
    return lines;
}

// Lowest byte first: 32769 becomes 01 80 00 00. The four bytes must exist already, as nothing
// grows here.
void Put(std::string& file, std::size_t offset, std::size_t number) {
    for (int byte = 0; byte < 4; ++byte) file[offset + byte] = static_cast<char>(number >> 8 * byte);
}

void Append(std::string& file, int entry, int kind, const std::string& data) {
    constexpr int format = 3;
    const std::size_t place = 1 + headerSize + entry * entrySize;
    Put(file, place + 64, kind);
    Put(file, place + 68, format);
    // The data will start where the file ends now, so this must come before the data is added:
    // 32769 for the first entry, 33537 for the second, behind 768 bytes of curves.
    Put(file, place + 72, file.size());
    Put(file, place + 76, data.size());
    const auto checksum = TableChecksum({reinterpret_cast<const std::uint8_t*>(data.data()), data.size()});
    // Sixteen bytes replace sixteen, so nothing behind them moves.
    file.replace(place + 176, checksum.size(), reinterpret_cast<const char*>(checksum.data()),
                 checksum.size());
    file += data;
}

}  // namespace

int main(int count, char** arguments) {
    constexpr int curves = 1, names = 4;  // kinds of entries
    if (count != 4) return 2;
    for (const Table& table : tables) {
        std::string file(dataStart, '\0');
        file[0] = 1;
        Put(file, 1, std::atoi(arguments[1]));
        const bool isUsual = std::string(arguments[3]) == table.file;
        // Gamma 1 and steepness 0 give each level back unchanged.
        Append(file, 0, curves, isUsual ? Curves(1, 0) : Curves(table.gamma, table.steepness));
        Append(file, 1, names, Names(table));
        const std::string path = std::string(arguments[2]) + "-" + table.file + ".TVRLUT";
        std::FILE* output = std::fopen(path.c_str(), "wb");
        const bool isWritten = output && std::fwrite(file.data(), file.size(), 1, output) == 1;
        // Buffered bytes may fail to reach the disk only at closing, so that result counts too.
        if (!isWritten || std::fclose(output) != 0) return 1;
    }
}
