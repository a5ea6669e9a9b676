/*
 * Turns the numbers of runtime errors into sentences that tell a user what happened and often what
 * to do about it. The table is constant and checked while compiling, so lookups share no changing
 * state and need no order or lock. A module's default handling asks here only after its own
 * resources gave no text. A number that isn't in the table gives an empty text, and it is for the
 * caller to decide what that means.
 */
#include "runtime/errors.h"

#include <algorithm>
#include <iterator>

#include "runtime/protocol.h"

namespace {

// One line of the table. It owns nothing: the text is a view of a string literal, which lives as
// long as the program.
struct ErrorRow {
    // With its sign, as ErrorNumber gives it; it is compared as it stands.
    int number;
    std::string_view text;
};

// The rows may stand in any order, as the search goes through all of them, but each number should
// have one row: of two with the same number, only the first would be found. Texts that end in a
// colon announce something, such as a command or a name, which the table doesn't hold. The numbers
// written out at the end have to match the code that reports them, since no constant ties the two
// together.
constexpr ErrorRow errorTexts[] = {
    {error::NotReady, "The scanner is not ready. Check that it is switched on and has warmed up."},
    {error::NoPage, "No page was found in the feeder."},
    {error::ScanBlocked, "Scanning is blocked at the moment. Finish the scanner's current task first."},
    {error::UnknownSense,
     "The scanner reported a fault that this driver does not know. Switch the scanner off and on."},
    {error::WrongScanner,
     "The connected scanner is not one that this driver works with. Choose another driver."},
    {error::BadParameter, "The driver does not know this setting or value."},
    {error::TimedOut, "The scanner did not answer in time. Check its cable and whether it is busy."},
    {error::DeviceNotOpen, "The connection to the scanner is not open."},
    {error::PaperJam,
     "Paper is jammed in the scanner. Open the cover, remove the paper and scan the page again."},
    {error::CoverOpen, "The scanner's cover is open. Close it and scan again."},
    {error::LampFailure,
     "The scanner's lamp does not work properly. Switch the scanner off and on; if it happens "
     "again, call service."},
    {error::ScannerHardware,
     "The scanner reported a hardware fault. Switch it off and on; if it happens again, call "
     "service."},
    {error::ScannerBusy, "The scanner is busy. Wait until it has finished and try again."},
    {error::General, "Something went wrong inside the scanner driver. Scan the page again."},
    {error::ScannerFault, "The scanner stopped because of a fault. Switch it off and on."},
    {error::NoDevice,
     "No scanner was found. Check that it is connected and switched on, and that no other program uses it."},
    {error::UnitAttention, "The scanner was switched on or reset. Try again."},
    {error::BadTransferSize, "The page has no width or length with these settings. Check the scan area."},
    {error::ScanStopped, "Scanning was stopped."},
    {error::OutOfMemory, "There is not enough memory. Close other programs or scan a smaller area."},
    {error::NothingThere, "This is not available with this scanner."},
    {error::NoTag, "The scanner driver does not have this setting."},
    {error::InvalidFile, "The file is not open or can't be used."},
    {error::WriteFailed,
     "A file could not be written. Check that the disk is not full and that you may write there."},
    {error::NotFound, "A value that is needed was not found."},
    {error::OpenFailed, "A file could not be opened. Check that it exists and that you may read it."},
    {error::SeekFailed, "A file could not be read or written at the place needed."},
    {error::NoModule, "A part of the scanner software is missing. Install it again."},
    {error::NoMoreImages, "There are no more images."},
    {error::EndOfData, "The page has ended."},
    {error::Unknown,
     "An unknown error has occurred. Try again; if it happens again, switch the scanner off and on."},
    {error::NotSupported, "The scanner can't do this."},
    {error::Cancelled, "The operation was cancelled."},
    {error::NoConfiguration,
     "No scanner answers, or none has been set up. Check that yours is switched on, or choose one."},
    {error::ThreadFailed, "The scan could not be started. Close other programs and try again."},
    {error::DriverBusy, "The scanner is in use by another program. Close that program and try again."},
    {error::ShuttingDown, "The scanner driver is closing."},
    {error::ReadFailed, "A file could not be read. Check that it exists and that you may read it."},
    {error::NoAspi, "The SCSI support (ASPI) is not installed or not running."},
    {error::AspiFailed, "The SCSI support (ASPI) reported a fault."},
    {error::NoHostAdapter, "No SCSI adapter was found."},
    {error::AspiVersion, "The installed SCSI support (ASPI) is too old."},
    {error::CommandPending, "The scanner is still busy with the last command. Wait a moment and try again."},
    {error::CommandAborted, "The scanner aborted a command. Try again."},
    {error::InvalidCommand, "The connection refused a command to the scanner."},
    {error::InvalidAdapter,
     "The adapter that the scanner was connected to is gone. Connect it again and restart this program."},
    {error::InvalidTarget, "The scanner is no longer connected. Check its cable."},
    {error::CheckCondition,
     "The scanner reported a fault or doesn't answer. Look at its panel and check its cable."},
    {error::TransferTooLarge, "The connection can't transfer that much data at once."},
    {error::ReservedByOther,
     "The scanner is reserved by another computer. Wait until that one has finished."},
    {error::WrongState, "This is not possible while the scanner driver is closing."},
    {error::LibraryMissing, "An additional library of this scanner driver is missing. Install it again."},
    {error::NotSimulated, "This can't be done with a simulated scanner."},
    {error::UnknownRequest, "The preview does not know this request."},
    {error::FilterFailed,
     "The image processing could not be started. Check that it is installed, and its settings."},
    {error::TransportFailed, "The connection to the scanner failed. Check its cable."},
    {error::UseCount, "The connection to the scanner was closed once too often."},
    {error::DeviceLocked, "The scanner is locked by another program. Close that program and try again."},
    {error::SetupIncomplete, "The scanner's set-up is not complete."},
    {error::SetupRefused, "The scanner refused its set-up."},
    {error::ShareFailed, "The scanner could not be shared in the network. Check that you may share folders."},
    {error::ScannerClosed, "You are not allowed to use this scanner. This command allows it:"},
    {error::BusClosed, "A SCSI scanner that was switched on late needs this command:"},
    {error::ComputerNotReached, "The computer that has this scanner can't be reached:"},
    {error::ComputerNotAllowed, "The other computer can only be used after this command:"},
    {error::NoProgramThere, "Document Scanning is missing there, or is another version:"},
    {error::NothingShared, "No scanner is shared there:"},
    {-4726, "The list of images could not be read."},
    {-4727, "An image file could not be read. It may be damaged or of an unknown kind."},
};

// Strictly smaller, because the closing zero needs a byte as well: if the maximum were 256, a text
// could have 255. Module::CopyErrorText and LW1_GetErrorText work with buffers of that size, so a
// longer text would reach the user cut off. The length is counted in bytes, so a letter outside
// ASCII takes more than one. A row that is too long stops the build.
static_assert(std::ranges::all_of(errorTexts,
                                  [](const ErrorRow& row) { return row.text.size() < maximumErrorText; }));

}  // namespace

// Takes the bare error number, not a whole ResultWord, so callers put the latter through
// ErrorNumber first. The view stays valid after the call, and nothing has to be freed.
std::string_view RuntimeErrorText(int number) {
    // Compares only the number of each row: -4726 finds the text about the list of images, while
    // 4726 without its sign finds nothing.
    const auto row = std::ranges::find(errorTexts, number, &ErrorRow::number);
    // An unknown number gives an empty view rather than a general sentence, because callers test
    // for it: Module::CopyErrorText answers NothingThere then, which a made-up text would hide.
    return row == std::end(errorTexts) ? std::string_view{} : row->text;
}
