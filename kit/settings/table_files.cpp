/*
 * Reads tone curves and dither patterns from text files into settings. The whole file is loaded
 * first, then a reader hands out its numbers line by line, and the values are collected in a
 * vector. Only when the last number has been read and the size is accepted does the table go into
 * the data setting, so a damaged file throws before the data is touched. Sizes are checked against
 * what the size settings offer, and a missing size setting accepts any.
 */
#include "kit/settings/table_files.h"

#include <charconv>
#include <vector>

#include "runtime/lw1.h"

namespace {

// Limits width times height, so 32 by 32 just fits.
constexpr int mostDitherValues = 1024;
constexpr std::size_t longestFile = 1 << 20;

class OpenFile {
  public:
    explicit OpenFile(const std::string& path) : file_(LW1_OpenFile(path.c_str())) {
        // Throwing from the constructor means the destructor doesn't run, so a handle that was
        // never opened isn't closed.
        if (file_ < 0) throw error::OpenFailed;
    }
    ~OpenFile() { LW1_CloseFile(file_); }
    OpenFile(const OpenFile&) = delete;
    OpenFile& operator=(const OpenFile&) = delete;

    std::string ReadAll() const {
        std::string text;
        char buffer[4096];
        while (const LONG count = LW1_ReadFile(file_, buffer, sizeof buffer)) {
            // A negative count is an error number and is thrown on as such; a count of 0 ends the
            // loop.
            if (count < 0) throw ErrorNumber(count);
            if (text.size() > longestFile) throw error::NothingThere;
            text.append(buffer, count);
        }
        return text;
    }

  private:
    const LONG file_;
};

}  // namespace

std::string ReadTableText(const std::string& path) {
    return OpenFile(path).ReadAll();
}

namespace {

// Gives the numbers of a table file line by line.
class TableReader {
  public:
    // Both views point into text_, so text_ has to be declared before rest_, and a copy of the
    // reader would look into the text of the original.
    explicit TableReader(const std::string& path) : text_(ReadTableText(path)), rest_(text_) {
        NextLine();  // the title
        NextLine();
    }
    TableReader(const TableReader&) = delete;
    TableReader& operator=(const TableReader&) = delete;

    void NextLine() {
        // Cuts at the line feed only. A carriage return stays at the end of the line, where it is
        // skipped as a separator or never looked at.
        line_ = rest_.substr(0, rest_.find('\n'));
        // The last line may lack its line feed, hence the limit. After the end, every further line
        // is empty and Number() throws.
        rest_.remove_prefix(std::min(line_.size() + 1, rest_.size()));
    }

    // The next number of the line. It must be there, without blanks before it.
    int Number() {
        // Unsigned, so that from_chars refuses a minus sign: "-4" throws.
        unsigned number = 0;
        const auto [end, problem] = std::from_chars(line_.data(), line_.data() + line_.size(), number);
        if (problem != std::errc()) throw error::NothingThere;
        const std::size_t length = end - line_.data() + 1;  // with the separator
        // From "3x2" the first call takes "3x" and leaves "2"; the second takes the rest, with no
        // separator to skip.
        line_.remove_prefix(std::min(length, line_.size()));
        // Values above the largest int are cut to it, so callers never see a negative number.
        return static_cast<int>(std::min(number, 0x7FFFFFFFu));
    }

  private:
    const std::string text_;
    std::string_view rest_;
    std::string_view line_;
};

bool Accepts(SDKTagBaseC* size, int value) {
    return !size || size->GetChoice().Snap(TagLong{value}) == value;
}

void SetSize(SDKTagBaseC* size, int value) {
    if (size) size->SetLong(0, value);
}

void SetTable(SDKTagBaseC& data, const std::vector<WORD>& values) {
    data.SetCount(static_cast<int>(values.size()));
    for (std::size_t i = 0; i < values.size(); ++i) data.SetLong(static_cast<int>(i), values[i]);
}

// Which sizes go together may depend on the one that is set first.
bool SetBoth(SDKTagBaseC& first, int firstValue, SDKTagBaseC& second, int secondValue) {
    if (!Accepts(&first, firstValue)) return false;
    const TagLong before = first.GetLong();
    first.SetLong(0, firstValue);
    if (Accepts(&second, secondValue)) {
        second.SetLong(0, secondValue);
        return true;
    }
    first.SetLong(0, before);
    return false;
}

}  // namespace

void ReadGammaFile(const std::string& path, SDKTagBaseC& data, SDKTagBaseC* length) {
    TableReader reader(path);
    const int count = reader.Number();
    if (count == 0 || !Accepts(length, count)) throw error::NothingThere;

    std::vector<WORD> values;
    // The list grows only with lines that were really read: a count larger than the file ends in a
    // throw at the first missing line.
    for (int entry = 0; entry < count; ++entry) {
        reader.NextLine();
        // Keeps the low 16 bits, so 65537 becomes 1. Whatever follows the number on its line is
        // ignored.
        values.push_back(static_cast<WORD>(reader.Number()));
    }
    SetSize(length, count);
    SetTable(data, values);
}

void ReadDitherFile(const std::string& path, SDKTagBaseC& data, SDKTagBaseC* length, SDKTagBaseC* width) {
    TableReader reader(path);
    const int columns = reader.Number();
    const int rows = reader.Number();
    // Divides instead of multiplying, as 999999 times 999999 would overflow an int. The test for 0
    // rows has to come first. With 2 rows up to 512 columns pass; with more than 1024 rows the
    // quotient is 0 and none do.
    if (columns == 0 || rows == 0 || columns > mostDitherValues / rows) throw error::NothingThere;

    std::vector<WORD> values;
    for (int row = 0; row < rows; ++row) {
        reader.NextLine();
        for (int column = 0; column < columns; ++column) values.push_back(static_cast<WORD>(reader.Number()));
    }

    if (length && width) {
        // If the width can't go first, for instance because the present length doesn't allow it,
        // the length is tried first.
        if (!SetBoth(*width, columns, *length, rows) && !SetBoth(*length, rows, *width, columns))
            throw error::NothingThere;
    } else {
        // With a size setting missing, nothing could tell the width from the height, so only
        // square patterns are taken.
        if (columns != rows || !Accepts(width, columns) || !Accepts(length, rows)) throw error::NothingThere;
        SetSize(width, columns);
        SetSize(length, rows);
    }
    SetTable(data, values);
}

void ResetTones(SDKTagBaseC& data) {
    constexpr int levels = 256;
    data.SetCount(levels);
    // Each of the 256 levels maps to itself: 0 to 0, 255 to 255.
    for (int level = 0; level < levels; ++level) data.SetCellLong(level, level);
}
