// The user's own JPEG quality tables, from a text file: two lines of titles, the counts of columns and rows,
// and a line for each row. Numbers may be written as 0x10 too.
#include <charconv>
#include <string_view>
#include <vector>

#include "drivers/ruvudaz/device.h"
#include "drivers/ruvudaz/driver.h"
#include "drivers/ruvudaz/settings_tone.h"
#include "kit/dialogs/button_functions.h"
#include "kit/driver/errors.h"
#include "kit/driver/table_dialogs.h"
#include "kit/settings/table_files.h"
#include "platform/window/dialog.h"

namespace {

constexpr std::size_t mostValues = 128;  // 64 for the brightness, 64 for the colours

class Lines {
  public:
    explicit Lines(std::string_view text) : rest_(text) {}

    std::string_view Next() {
        constexpr std::size_t longest = 80;
        const std::size_t end = std::min(rest_.find('\n'), rest_.size());
        const std::string_view line = rest_.substr(0, std::min(end, longest));
        // A longer line is cut, and its rest comes as the next one: 100 characters give 80 and
        // then 20. A last line without a line feed is taken whole, and after it Next() gives empty
        // lines.
        rest_.remove_prefix(end > longest ? longest : std::min(end + 1, rest_.size()));
        return line;
    }

  private:
    std::string_view rest_;
};

// Whatever stands before it is skipped.
int TakeNumber(std::string_view& line) {
    const std::size_t begin = line.find_first_of("0123456789");
    if (begin == std::string_view::npos) throw error::NothingThere;
    line.remove_prefix(begin);
    const bool isHexadecimal = line.starts_with("0x") || line.starts_with("0X");
    if (isHexadecimal) line.remove_prefix(2);
    int number = 0;
    // A number too large for an int, or 0x without digits, is refused below. Otherwise the line is
    // left behind the number: "0x60, 97" gives 96 and leaves ", 97" for the next call.
    const auto [end, problem] =
        std::from_chars(line.data(), line.data() + line.size(), number, isHexadecimal ? 16 : 10);
    if (problem != std::errc()) throw error::NothingThere;
    line.remove_prefix(static_cast<std::size_t>(end - line.data()));
    return number;
}

std::vector<int> ReadTables(const std::string& path) {
    const std::string text = ReadTableText(path);
    Lines lines(text);
    lines.Next();
    lines.Next();
    std::string_view line = lines.Next();
    const auto columns = static_cast<std::size_t>(TakeNumber(line));
    const auto rows = static_cast<std::size_t>(TakeNumber(line));
    // Each count is checked by itself first, so the product is at most 128 * 128 and can't
    // overflow.
    if (columns == 0 || rows == 0 || columns > mostValues || rows > mostValues || columns * rows > mostValues)
        throw error::NothingThere;
    std::vector<int> values;
    for (std::size_t row = 0; row < rows; ++row) {
        // Every row takes a line of its own: numbers left over on the line before are dropped, and
        // too few of them are an error.
        line = lines.Next();
        for (std::size_t column = 0; column < columns; ++column) {
            values.push_back(TakeNumber(line));
            if (values.back() < 1 || values.back() > 255) throw error::NothingThere;
        }
    }
    return values;
}

}  // namespace

static LRESULT DownloadQTable(SDKDriverBaseC* driver, LPARAM dialog) {
    const auto window = static_cast<HWND>(dialog);
    try {
        // The whole file is read and checked before the first tag is set, so a bad file leaves the
        // old tables as they were.
        const std::vector<int> values =
            ReadTables(AskForTableFile(window, "JPEG Quality Table (*.QTB)", "*.qtb"));
        SDKTagBaseC& tables = driver->GetTagByName("JpegCustom");
        // ReadTables() gives at least one value, so the remainder is defined. With 64 values,
        // number 64 gets value 0 again; with 128 each number has its own.
        for (std::size_t i = 0; i < mostValues; ++i)  // a single table serves both
            tables.SetLong(static_cast<int>(i), values[i % values.size()]);
    } catch (int code) {
        if (code == error::Cancelled) return 0;
        const SDKContextGuardC context;
        // A file that ends early or holds a wrong number is, to the user, a file of the wrong
        // kind; other codes keep their own text.
        const int failure = code == error::NothingThere ? error::WrongTableFile : code;
        const std::string text = SDKFormatErrorText(driver, driver->ToResult(failure));
        MessageBox(window, text.c_str(), Localised("JPEG Quality").c_str(), MB_OK | MB_ICONINFORMATION);
    }
    return 0;
}

ExportTable JpegDialogs() {
    return {
        {"DLG_JPEG_exit", InnerExit},
        {"DLG_JPEG_exitcancel", InnerCancel},
        {"DownloadQTable", DownloadQTable},
    };
}
