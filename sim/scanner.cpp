/*
 * Plays a scanner that takes SCSI commands or raw bytes. Run waits for a command's turn, lets
 * Handle check it and call the profile's handler, and turns a thrown Sense into a check condition.
 * Raw bytes go through Listen to Hear, and answers wait in said_ until Tell hands them out.
 * Handlers get sheets from Feed and send pixels through GiveImage, which also bring up troubles
 * that tests have arranged. One mutex guards the shared state; it isn't recursive, so code that
 * runs under it must not call methods that lock it.
 */
#include "sim/scanner.h"

#include <algorithm>
#include <thread>
#include <utility>

#include "platform/scsi/aspi.h"
#include "platform/scsi/scanners.h"
#include "platform/system/debug.h"
#include "platform/system/ini.h"

namespace sim {

namespace {

constexpr int testUnitReady = 0x00, requestSense = 0x03, inquiry = 0x12;
constexpr char usualPaper[] = "letter*10";

// Fixed format, 18 bytes.
Reply SenseReply(const Sense& sense) {
    // A wrong length makes the information valid even when it is 0.
    const int valid = sense.incorrectLength || sense.information != 0 ? 0x80 : 0;
    return Reply(18)
        .Byte(0, 0x70 | valid)
        .Byte(2, sense.key | (sense.incorrectLength ? 0x20 : 0) | (sense.endOfMedium ? 0x40 : 0))
        .Dword(3, sense.information)
        .Byte(7, 10)
        .Byte(12, sense.code)
        .Byte(13, sense.qualifier);
}

std::string Hexadecimal(int byte) {
    constexpr char digits[] = "0123456789ABCDEF";
    return {digits[byte >> 4 & 15], digits[byte & 15]};
}

std::string UsualReason(int code) {
    switch (code) {
        case sense::ParameterListLength.code: return "the data has another length than it should have";
        case sense::InvalidOperation.code: return "there is no such command";
        case sense::InvalidCommandField.code: return "a field of the command is wrong";
        case sense::NoSuchUnit.code: return "there is one logical unit only";
        case sense::InvalidParameter.code: return "a field of the data is wrong";
        case sense::WrongOrder.code: return "this isn't the time for it";
        default: return "sense code " + Hexadecimal(code);
    }
}

}  // namespace

Scanner::Scanner(const std::string& name)
    : name_(name), refillAfter_(std::atoi(Setting("Refill", "0").c_str())) {
    LayOnGlass(Setting("Glass", "letter"));
    PutPaper(Setting("Paper", usualPaper));
    On(requestSense, &Scanner::RequestSense);
}

std::string Scanner::Setting(const char* key, const std::string& fallback) const {
    return ReadIniText(name_.c_str(), key, fallback, scannersFile);
}

void Scanner::Keep(const char* key, const std::string& value) const {
    WritePrivateProfileString(name_.c_str(), key, value.c_str(), scannersFile);
}

void Scanner::Behave(const Manners& manners) {
    const std::lock_guard lock(lock_);
    manners_ = manners;
    warm_ = std::chrono::steady_clock::now() + manners.warmUp;
}

// The stack is read before the lock is taken, so commands don't wait for that. Until the sensor
// settles HasPaper says no, but Feed doesn't ask it.
void Scanner::PutPaper(const std::string& stack) {
    std::vector<Sheet> sheets = ReadStack(stack);
    const std::lock_guard lock(lock_);
    for (Sheet& sheet : sheets) stack_.push_back(std::move(sheet));
    sensorSettles_ = std::chrono::steady_clock::now() + manners_.bounce;
}

void Scanner::TakePaperOut() {
    const std::lock_guard lock(lock_);
    stack_.clear();
    // Without this, SheetsLeft would take 1 from an empty stack and wrap round to a huge number.
    arrives_.reset();
}

void Scanner::LayOnGlass(const std::string& sheet) {
    const std::vector<Sheet> sheets = ReadStack(sheet);
    const std::lock_guard lock(lock_);
    glass_ = sheets.empty() ? Sheet{} : sheets.front();
}

std::size_t Scanner::SheetsLeft() const {
    const std::lock_guard lock(lock_);
    // A sheet on its way is still at the front of stack_ but no longer counts: 3 sheets with one
    // under way give 2.
    return stack_.size() - arrives_.has_value();
}

void Scanner::FailPage(int page, Trouble trouble) {
    const std::lock_guard lock(lock_);
    // After 4 sheets, page 2 marks the 6th. Feed raises the count before it looks here, so page 1
    // is the very next sheet.
    troubles_[pagesFed_ + page] = trouble;
}

void Scanner::OpenCover(bool open) {
    const std::lock_guard lock(lock_);
    coverOpen_ = open;
}

void Scanner::PowerCycle() {
    const std::lock_guard lock(lock_);
    loaded_.reset();
    arrives_.reset();
    warm_ = std::chrono::steady_clock::now() + manners_.warmUp;
    // The next command other than INQUIRY and REQUEST SENSE fails with PowerOn and clears this.
    // Paper on the stack stays.
    attention_ = true;
    heard_.clear();
    said_.clear();
    Start();
}

void Scanner::WhenPlugged(std::function<void()> tell) {
    const std::lock_guard lock(lock_);
    tellOfPlug_ = std::move(tell);
}

// Speaks up only when the state differs from the one last told. The callback is copied and called
// without the lock, so it may call the scanner again. Afterwards the lock may be gone, so callers
// must touch nothing shared.
void Scanner::TellOfPlug(std::unique_lock<std::mutex>& lock) {
    if (std::exchange(wasUnplugged_, unplugged_) == unplugged_) return;
    const auto tell = tellOfPlug_;
    lock.unlock();
    tell();
}

void Scanner::Unplug() {
    std::unique_lock lock(lock_);
    unplugged_ = true;
    changed_.notify_all();
    TellOfPlug(lock);
}

void Scanner::PlugIn() {
    std::unique_lock lock(lock_);
    // deaf_ may stay set, since it counts only while silent_ is. Without an Unplug before it, this
    // still ends a silence, and TellOfPlug stays quiet.
    unplugged_ = silent_ = neverEnds_ = false;
    skipped_.clear();
    changed_.notify_all();
    TellOfPlug(lock);
}

void Scanner::GiveAtMost(std::size_t imageBytes) {
    const std::lock_guard lock(lock_);
    mostAtOnce_ = imageBytes;
}

void Scanner::PowerCycleAfter(std::size_t imageBytes) {
    const std::lock_guard lock(lock_);
    bytesUntilPowerCycle_ = imageBytes;
}

void Scanner::UnplugAfter(std::size_t imageBytes) {
    const std::lock_guard lock(lock_);
    bytesUntilUnplugged_ = imageBytes;
}

void Scanner::NeverEnd() {
    const std::lock_guard lock(lock_);
    neverEnds_ = true;
}

bool Scanner::IsPluggedIn() const {
    const std::lock_guard lock(lock_);
    return !unplugged_;
}

void Scanner::AnswerLate(std::chrono::milliseconds delay, std::optional<int> operationCode) {
    const std::lock_guard lock(lock_);
    delay_ = delay;
    delayed_ = operationCode;
}

void Scanner::AnswerWith(int operationCode, const Sense& sense, int times, int behind) {
    const std::lock_guard lock(lock_);
    // With times = 2 and behind = 1 the first command runs, the second and third fail, and the
    // fourth runs again. A count of 0 withdraws the order.
    if (times > 0)
        answers_[operationCode] = {sense, times, behind};
    else
        answers_.erase(operationCode);
}

void Scanner::SkipAnswer(int operationCode, int behind) {
    const std::lock_guard lock(lock_);
    skipped_[operationCode] = behind;
}

void Scanner::LoseAnswer(int behind) {
    const std::lock_guard lock(lock_);
    answersUntilLoss_ = behind;
}

void Scanner::StopAnswering(bool evenWhenAborted) {
    const std::lock_guard lock(lock_);
    silent_ = true;
    deaf_ = evenWhenAborted;
}

std::vector<int> Scanner::Received() const {
    const std::lock_guard lock(lock_);
    return {received_.begin(), received_.end()};
}

int Scanner::CommandCount() const {
    const std::lock_guard lock(lock_);
    return commandCount_;
}

int Scanner::CountOf(int operationCode) const {
    const std::lock_guard lock(lock_);
    return static_cast<int>(std::ranges::count(received_, operationCode));
}

std::vector<std::string> Scanner::Complaints() const {
    const std::lock_guard lock(lock_);
    return {complaints_.begin(), complaints_.end()};
}

void Scanner::Refuse(const Sense& sense, const std::string& why) {
    // Run and Listen look at why_ after catching the sense, so it must be set before the throw.
    why_ = why;
    throw sense;
}

void Scanner::Require(bool holds, const std::string& otherwise) {
    if (!holds) Refuse(sense::InvalidParameter, otherwise);
}

void Scanner::InRange(const char* what, std::int64_t value, std::int64_t lowest, std::int64_t highest) {
    if (value < lowest || value > highest)
        Refuse(sense::InvalidParameter, std::string(what) + " is " + std::to_string(value) + ", not " +
                                            std::to_string(lowest) + " to " + std::to_string(highest));
}

void Scanner::OneOf(const char* what, int value, std::initializer_list<int> allowed) {
    if (std::ranges::find(allowed, value) != allowed.end()) return;
    std::string list;
    for (const int one : allowed) list += (list.empty() ? "" : ", ") + std::to_string(one);
    Refuse(sense::InvalidParameter,
           std::string(what) + " is " + std::to_string(value) + ", not one of " + list);
}

// A mask of 0x1F and a byte of 0x23 leave 0x20, which is refused. Without masks nothing is
// checked.
void Scanner::CheckBits(const Fields& block, std::span<const std::uint8_t> masks, const Sense& sense,
                        const char* what) {
    for (std::size_t i = 0; i < masks.size(); ++i)
        if (const int wrong = block.Byte(i) & ~masks[i])
            Refuse(sense, std::string(what) + ": byte " + std::to_string(i) + " has the reserved bits " +
                              Hexadecimal(wrong));
}

Sense Scanner::SenseOf(Trouble trouble) const {
    switch (trouble) {
        case Trouble::NoPaper: return {3, 0x3A, 0};
        case Trouble::Jam: return {3, 0x80, 1};
        case Trouble::DoubleFeed: return {3, 0x80, 7};
        case Trouble::CoverOpen: return {2, 0x80, 1};
    }
    return {};
}

// The returned sheet lives in loaded_, so the reference holds until Eject, the next Feed or a
// power cycle.
const Sheet& Scanner::Feed() {
    if (coverOpen_) throw SenseOf(Trouble::CoverOpen);
    if (stack_.empty()) throw SenseOf(Trouble::NoPaper);
    // Does nothing when the sheet has already set out, so only the rest of its way is waited for:
    // 400 ms into a way of 1000, it sleeps 600.
    SetOut();
    if (const auto arrives = std::exchange(arrives_, {})) std::this_thread::sleep_until(*arrives);
    loaded_ = std::move(stack_.front());
    stack_.pop_front();
    emptySince_ = std::chrono::steady_clock::now();
    sensorSettles_ = emptySince_ + manners_.bounce;
    const auto trouble = troubles_.find(++pagesFed_);
    // A sheet that fails has already left the stack, so the next Feed goes on with the one behind
    // it.
    if (trouble != troubles_.end() && StopsFor(trouble->second)) {
        loaded_.reset();
        throw SenseOf(trouble->second);
    }
    return *loaded_;
}

void Scanner::SetOut() {
    if (manners_.sheet.count() == 0 || arrives_ || stack_.empty()) return;
    arrives_ = std::chrono::steady_clock::now() + manners_.sheet;
}

void Scanner::GiveImage(Command& command, std::span<const std::uint8_t>& data, std::size_t asked) {
    // Ends the side early. With 100 missing, 250 left and 200 asked for, 150 are given and the
    // short read reports 50. `data` is emptied before the throw, so the side is over for the
    // caller.
    if (const std::size_t missing = manners_.missing; missing > 0 && data.size() < missing + asked) {
        const std::size_t last = data.size() - std::min(missing, data.size());
        command.Give(std::exchange(data, {}), last);
        throw Sense::Short(asked - last);
    }
    if (neverEnds_) return command.Give(std::vector<std::uint8_t>(asked), asked);
    // With 1000 bytes to go and reads of 400, two pass and the third fails with nothing given.
    // This command reports PowerOn itself, so attention_ isn't set as in PowerCycle.
    if (bytesUntilPowerCycle_ && *bytesUntilPowerCycle_ < asked) {
        bytesUntilPowerCycle_.reset();
        loaded_.reset();
        Start();
        throw sense::PowerOn;
    }
    if (bytesUntilPowerCycle_) *bytesUntilPowerCycle_ -= asked;
    const std::size_t before = command.Given();
    // Setting the flag is enough: Run then replaces the whole result with a selection time-out and
    // calls TellOfPlug.
    if (bytesUntilUnplugged_ && *bytesUntilUnplugged_ < std::min(asked, data.size())) {
        command.Give(data, *bytesUntilUnplugged_);
        bytesUntilUnplugged_.reset();
        unplugged_ = true;
        return;
    }
    // A read cut down to mostAtOnce_ is good; giving less than that makes it short. Asked for 500
    // with 200 at once and 120 left, it gives 120 and reports 380.
    const std::size_t atOnce = std::min(asked, mostAtOnce_);
    command.Give(data, atOnce);
    const std::size_t given = command.Given() - before;
    if (bytesUntilUnplugged_) *bytesUntilUnplugged_ -= given;
    data = data.subspan(given);
    if (given < atOnce) throw Sense::Short(asked - given);
}

ScsiResult Scanner::Run(const ScsiCommand& command) {
    ScsiResult result;
    std::unique_lock lock(lock_);
    received_.push_back(command.bytes.empty() ? -1 : command.bytes[0]);
    ++commandCount_;
    if (received_.size() > 1000) received_.pop_front();
    if (!WaitForTurn(lock, command, result)) return result;

    const bool sends = command.transfer == ScsiTransfer::ToScanner;
    why_.clear();
    isWanted_ = false;
    const std::span<std::uint8_t> none;
    Command parsed(command.bytes, sends ? command.data : none, sends ? none : command.data);
    try {
        Handle(parsed);
        // This also follows a REQUEST SENSE, whose handler has handed the sense out by then, so a
        // sense can be fetched once.
        sense_ = {};
        if (!parsed.HasRoom()) {
            why_ = "it asks for more bytes than the computer takes";
            Complain(command.bytes);
        }
    } catch (const Sense& sense) {
        // Complain may take the code from here, so this comes first.
        sense_ = sense;
        // Without a reason, code 0 (no paper where the window is) and the makers' own codes are reports.
        const bool isReport = sense.code == 0 || (sense.code >= 0x80 && why_.empty());
        // Key 5 is an illegal request, a mistake of the driver. What AnswerWith arranged isn't the
        // driver's doing.
        if (sense.key == 5 && !isReport && !isWanted_) Complain(command.bytes);
        result.targetStatus = aspi::CheckCondition;
        const Reply reply = SenseReply(sense);
        result.senseLength = reply.Bytes().size();
        std::ranges::copy(reply.Bytes(), result.sense.begin());
    }
    result.transferred = sends ? command.data.size() : parsed.Given();
    // With 1 to come before, the first answer passes and the second comes back as zeros with
    // nothing transferred. Then the entry is gone; the status isn't touched.
    if (const auto skipped = skipped_.find(parsed.Byte(0));
        skipped != skipped_.end() && --skipped->second < 0) {
        skipped_.erase(skipped);
        result.transferred = 0;
        std::ranges::fill(command.data, std::uint8_t{0});
    }
    if (unplugged_) result = {.adapterStatus = aspi::SelectionTimeout};
    TellOfPlug(lock);
    return result;
}

// --- Scanners that speak bytes ---

// Late and unplugged as with commands; one that is silent never has anything to say.
bool Scanner::IsThere(std::unique_lock<std::mutex>& lock) {
    changed_.wait_for(lock, std::max(manners_.command, std::exchange(delay_, {})), [&] { return unplugged_; });
    return !unplugged_ && !silent_;
}

std::size_t Scanner::WriteRaw(std::span<const std::uint8_t> data, const Patience&) {
    std::unique_lock lock(lock_);
    if (!IsThere(lock)) return 0;
    Listen(data);
    return data.size();
}

void Scanner::Listen(std::span<const std::uint8_t> data) {
    heard_.insert(heard_.end(), data.begin(), data.end());
    why_.clear();
    try {
        Refill();
        // One delivery may hold several messages: of 10 bytes Hear may take 4, then 6. At 0 the
        // loop ends, and what is left waits in heard_ for more.
        while (const std::size_t understood = heard_.empty() ? 0 : Hear(heard_))
            heard_.erase(heard_.begin(), heard_.begin() + static_cast<std::ptrdiff_t>(understood));
    } catch (const Sense& sense) {
        // This quotes heard_, so it must come before the clearing. sense_ isn't set here, so only
        // refusals with a reason of their own are noted.
        if (!why_.empty()) Complain(std::span(heard_).first(std::min<std::size_t>(heard_.size(), 16)));
        heard_.clear();
        SayNo(sense);
    }
}

std::optional<std::size_t> Scanner::ReadRaw(std::span<std::uint8_t> data, const Patience&) {
    std::unique_lock lock(lock_);
    if (!IsThere(lock) || said_.empty()) return {};
    const std::size_t told = Tell(data);
    TellOfPlug(lock);
    return told;
}

std::size_t Scanner::Tell(std::span<std::uint8_t> data) {
    std::size_t length = std::min(data.size(), said_.size());
    // With 100 bytes to go and 300 to read, 100 come out and the plug is pulled. ReadRaw still
    // returns them, unlike Run, which drops its result.
    if (bytesUntilUnplugged_ && *bytesUntilUnplugged_ < length) {
        length = *bytesUntilUnplugged_;
        bytesUntilUnplugged_.reset();
        unplugged_ = true;
    } else if (bytesUntilUnplugged_) {
        *bytesUntilUnplugged_ -= length;
    }
    const auto end = said_.begin() + static_cast<std::ptrdiff_t>(length);
    std::copy(said_.begin(), end, data.begin());
    said_.erase(said_.begin(), end);
    return length;
}

void Scanner::Reset() {
    const std::lock_guard lock(lock_);
    heard_.clear();
    said_.clear();
}

// False when the command ended before the scanner came to it.
bool Scanner::WaitForTurn(std::unique_lock<std::mutex>& lock, const ScsiCommand& command,
                          ScsiResult& result) {
    constexpr std::chrono::hours forever(10000);
    // Taken once, so a StopAnswering during the wait counts only from the next command. A PlugIn
    // ends the wait of a silent one, which is then carried out unless it was aborted.
    const bool isSilent = silent_;
    const auto hasChanged = [&] { return unplugged_ || (isSilent && !silent_); };
    const bool isMeant = !delayed_ || (!command.bytes.empty() && command.bytes[0] == *delayed_);
    const std::chrono::milliseconds delay =
        isSilent ? forever : std::max(manners_.command, isMeant ? std::exchange(delay_, {}) : manners_.command);
    // Neither the stop token nor the time-out is looked at here; only Unplug or PlugIn frees the
    // caller.
    if (isSilent && deaf_) {
        changed_.wait(lock, hasChanged);
    } else if (delay.count() > 0) {
        // A time-out of 0 is no limit. With 300 ms against a delay of 500, the command waits 300
        // and then fails.
        const bool tooLate = command.timeout.count() > 0 && command.timeout < delay;
        const bool changed =
            changed_.wait_for(lock, command.stop, tooLate ? command.timeout : delay, hasChanged);
        if (tooLate && !changed) result.adapterStatus = aspi::CommandTimeout;
    }
    result.aborted = command.stop.stop_requested();
    if (unplugged_) result.adapterStatus = aspi::SelectionTimeout;
    return !result.aborted && result.adapterStatus == 0;
}

// Somebody puts the same paper in again.
void Scanner::Refill() {
    // There is no timer: Handle and Listen call this first, so paper comes back with the first
    // command or bytes after the time is up.
    if (refillAfter_.count() == 0 || !stack_.empty()) return;
    if (std::chrono::steady_clock::now() - emptySince_ < refillAfter_) return;
    // PutPaper would take the lock that is already held, so the sheets are added here.
    for (Sheet& sheet : ReadStack(Setting("Paper", usualPaper))) stack_.push_back(std::move(sheet));
}

void Scanner::Handle(Command& command) {
    Refill();
    const int operation = command.Byte(0);
    const bool answersAnyway = operation == inquiry || operation == requestSense;
    if (!answersAnyway && std::exchange(attention_, false)) throw sense::PowerOn;
    // Only TEST UNIT READY tells of the warm-up; other commands run meanwhile.
    if (operation == testUnitReady && std::chrono::steady_clock::now() < warm_) throw sense::BecomingReady;

    const auto known = operations_.find(operation);
    if (known == operations_.end()) throw sense::InvalidOperation;
    // On takes the length from the number of masks, so after this check each mask has its byte.
    if (command.size() != known->second.length)
        Refuse(sense::InvalidCommandField, "it has " + std::to_string(known->second.length) + " bytes, not " +
                                               std::to_string(command.size()));
    // The upper three bits of byte 1 name the logical unit: 0x20 would be unit 1.
    if (command.Byte(1) & 0xE0) throw sense::NoSuchUnit;
    CheckBits(command, known->second.bits, sense::InvalidCommandField, "the command");
    // Commands refused above don't count towards `behind`. The sense is copied because erasing the
    // entry destroys it.
    if (const auto answer = answers_.find(operation);
        answer != answers_.end() && --answer->second.behind < 0) {
        const Sense wanted = answer->second.sense;
        isWanted_ = true;
        if (--answer->second.times <= 0) answers_.erase(answer);
        throw wanted;
    }
    known->second.handle(command);
}

void Scanner::Complain(std::span<const std::uint8_t> command) {
    std::string text;
    for (const std::uint8_t byte : command) text += (text.empty() ? "" : " ") + Hexadecimal(byte);
    complaints_.push_back(text + ": " + (why_.empty() ? UsualReason(sense_.code) : why_));
    if (complaints_.size() > 100) complaints_.pop_front();
    OutputDebugString((name_ + " refuses " + complaints_.back() + "\n").c_str());
}

void Scanner::RequestSense(Command& command) {
    command.Give(SenseReply(sense_), command.Byte(4));
}

}  // namespace sim
