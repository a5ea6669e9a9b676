// A simulated scanner: commands come in as bytes and are checked as a device would, data and sense data go
// out.
//
// A family's profile derives from it and lists what it answers (profiles/basic.cpp is one to copy):
//
//     BasicScanner::BasicScanner(const std::string& name) : Scanner(name) {
//         On(0x12, &BasicScanner::Inquiry);
//         On(0x24, &BasicScanner::SetWindow);
//         ...
//     }
//     void BasicScanner::SetWindow(Command& command) {
//         command.ExpectData(command.ThreeBytes(6), 72);
//         window_.xResolution = command.sent.Word(10);
//     }
//
// Length and unit of a command are checked before its handler runs, unknown operations refused and REQUEST
// SENSE answered here. Handlers throw a Sense for what goes wrong.
//
// Tests ask for trouble from any thread: scanner.FailPage(2, Trouble::Jam), scanner.AnswerLate(500ms) ...
// What a driver did wrong stands in scanner.Complaints(), in words.
#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <functional>
#include <initializer_list>
#include <map>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/scsi/scsi_unit.h"
#include "sim/command.h"
#include "sim/paper.h"
#include "sim/picture.h"

namespace sim {

enum class Trouble { NoPaper, Jam, DoubleFeed, CoverOpen };

// How real scanners are. These ones are faster and surer, until a test wants it otherwise.
struct Manners {
    std::chrono::milliseconds command{0};  // that each one takes
    std::chrono::milliseconds sheet{0};    // that one is on its way from the stack
    std::chrono::milliseconds bounce{0};   // that the sensor says "no paper" behind each sheet and when some is put in
    std::chrono::milliseconds warmUp{0};   // from now on, and when it is switched on
    std::size_t missing = 0;               // bytes at the end of each side, which ends as a short read
};

class Scanner : public ScsiUnit {
  public:
    explicit Scanner(const std::string& name);  // its section in scanners.ini

    // --- What happens around a scanner ---

    void Behave(const Manners& manners);
    void PutPaper(const std::string& stack);  // behind what is left (paper.h)
    void TakePaperOut();
    void LayOnGlass(const std::string& sheet);  // for scanners with a flatbed
    std::size_t SheetsLeft() const;
    void FailPage(int page, Trouble trouble);  // the page-th one that is fed from now on
    void OpenCover(bool open);
    void PowerCycle();                             // forgets its settings and says so at the next command
    void PowerCycleAfter(std::size_t imageBytes);  // in the middle of a page
    void Unplug();
    void UnplugAfter(std::size_t imageBytes);  // in the middle of a page
    void GiveAtMost(std::size_t imageBytes);   // a read, whatever was asked for; it is good all the same
    void NeverEnd();  // each side brings blank rows until PlugIn, or says that it will
    void PlugIn();
    bool IsPluggedIn() const;
    void WhenPlugged(std::function<void()> tell);  // in or out, by somebody

    // The next command, or the next of this kind; one that is longer than its time-out fails.
    void AnswerLate(std::chrono::milliseconds delay, std::optional<int> operationCode = {});
    // When this command comes next, or once so many of them have gone well.
    void AnswerWith(int operationCode, const Sense& sense, int times = 1, int behind = 0);
    // Nothing comes, and that is called good: the next time until PlugIn, or once so many of these commands have gone well.
    void SkipAnswer(int operationCode, int behind = 0);
    // Of those that it gives in bytes, the one behind so many others.
    void LoseAnswer(int behind);
    // From the next command on, until PlugIn. Commands end at their time-out or when they are aborted, if at all.
    void StopAnswering(bool evenWhenAborted = false);

    // Operation codes in the order in which they came, the latest thousand.
    std::vector<int> Received() const;
    int CountOf(int operationCode) const;  // among these
    int CommandCount() const;              // in all

    // By the scanner's imprinter, if it has one: a line for each sheet.
    virtual std::vector<std::string> Printed() const { return {}; }

    // Why commands were refused, the latest hundred: "24 00 .. 48 00: the horizontal resolution is 1200, not
    // 50 to 600".
    std::vector<std::string> Complaints() const;

    std::size_t WriteRaw(std::span<const std::uint8_t> data, const Patience& patience) override;
    std::optional<std::size_t> ReadRaw(std::span<std::uint8_t> data, const Patience& patience) override;
    void Reset() override;  // of the pipes

  protected:
    // --- For profiles. Handlers run one at a time, under the scanner's lock ---

    // A maker's own commands may be longer or shorter than their operation code tells.
    template <typename Profile>
    void On(int operationCode, void (Profile::*handler)(Command&), std::size_t commandLength = 0) {
        constexpr std::size_t byGroup[] = {6, 10, 10, 0, 0, 12, 6, 10};
        operations_[operationCode] = {
            commandLength ? commandLength : byGroup[operationCode >> 5],
            {},
            [this, handler](Command& command) { (static_cast<Profile*>(this)->*handler)(command); }};
    }

    // The same for a command of which only some bits may be set; there is a mask for each of its bytes.
    template <typename Profile>
    void On(int operationCode, void (Profile::*handler)(Command&), std::initializer_list<std::uint8_t> bits) {
        On(operationCode, handler, bits.size());
        operations_[operationCode].bits = bits;
    }

    // Ends the command with this sense and notes why.
    [[noreturn]] void Refuse(const Sense& sense, const std::string& why);
    // Refuses a block with bits that its masks don't allow. Bytes behind the masks may hold anything.
    void CheckBits(const Fields& block, std::span<const std::uint8_t> masks, const Sense& sense,
                   const char* what);

    // Refuse what a field of the data must not hold: InRange("the year", data.Byte(1), 0, 99).
    void Require(bool holds, const std::string& otherwise);
    void InRange(const char* what, std::int64_t value, std::int64_t lowest, std::int64_t highest);
    void OneOf(const char* what, int value, std::initializer_list<int> allowed);

    // Scanners that speak a protocol of their own over two pipes have no handlers but override Hear. It gets all that
    // has come and wasn't understood yet, and tells how many bytes of it are done with; 0 waits for more. Say puts the
    // answer where the driver reads it. What Hear throws ends in SayNo, and all that has come is forgotten.
    virtual std::size_t Hear(std::span<const std::uint8_t>) { return 0; }
    virtual void SayNo(const Sense&) {}
    void Say(std::span<const std::uint8_t> bytes) {
        if (answersUntilLoss_ && (*answersUntilLoss_)-- == 0) return answersUntilLoss_.reset();
        said_.insert(said_.end(), bytes.begin(), bytes.end());
    }
    // What goes through the pipes, for handlers of a scanner that has them in SCSI commands, too.
    void Listen(std::span<const std::uint8_t> data);
    std::size_t Tell(std::span<std::uint8_t> data);  // as much as has been said

    // The family's own way to say it.
    virtual Sense SenseOf(Trouble trouble) const;
    // False when the sheet goes through all the same, as with a double feed that nobody wants to know of.
    virtual bool StopsFor(Trouble) { return true; }
    // Back to how it is after being switched on.
    virtual void Start() {}

    std::string Setting(const char* key, const std::string& fallback) const;  // from scanners.ini
    void Keep(const char* key, const std::string& value) const;  // what outlives the power switch

    // The feeder. Feed moves the next sheet in and throws what keeps it from doing so.
    bool HasPaper() const { return !stack_.empty() && std::chrono::steady_clock::now() >= sensorSettles_; }
    bool CoverIsOpen() const { return coverOpen_; }
    const Sheet& Feed();
    // Scanners that answer while a sheet is on its way let it set out, and Feed it when it is there.
    void SetOut();
    bool IsOnItsWay() const { return arrives_.has_value(); }
    bool HasArrived() const { return !arrives_ || std::chrono::steady_clock::now() >= *arrives_; }
    const Sheet& NextSheet() const { return stack_.front(); }  // while there is paper
    const Sheet* Loaded() const { return loaded_ ? &*loaded_ : nullptr; }
    void Eject() { loaded_.reset(); }
    const Sheet& OnGlass() const { return glass_; }

    // Image data on its way out. `data` is what is left of the side; it shrinks by what was read. Ends a side
    // with less than `asked` as a short read.
    void GiveImage(Command& command, std::span<const std::uint8_t>& data, std::size_t asked);
    bool NeverEnds() const { return neverEnds_; }  // for scanners that tell how much will come

    std::unique_lock<std::mutex> Lock() const { return std::unique_lock(lock_); }

  private:
    void TellOfPlug(std::unique_lock<std::mutex>& lock);  // when it was
    ScsiResult Run(const ScsiCommand& command) override;
    bool WaitForTurn(std::unique_lock<std::mutex>& lock, const ScsiCommand& command, ScsiResult& result);
    void Handle(Command& command);
    void Refill();
    void RequestSense(Command& command);
    bool IsThere(std::unique_lock<std::mutex>& lock);
    void Complain(std::span<const std::uint8_t> command);

    struct Operation {
        std::size_t length = 0;
        std::vector<std::uint8_t> bits;
        std::function<void(Command&)> handle;
    };

    const std::string name_;
    std::map<int, Operation> operations_;

    mutable std::mutex lock_;  // everything below
    std::condition_variable_any changed_;
    Manners manners_;
    std::chrono::steady_clock::time_point warm_, sensorSettles_;
    std::optional<std::chrono::steady_clock::time_point> arrives_;  // the sheet that has set out
    std::deque<Sheet> stack_;
    const std::chrono::seconds refillAfter_;  // 0: never
    std::chrono::steady_clock::time_point emptySince_;
    std::optional<Sheet> loaded_;
    Sheet glass_;
    int pagesFed_ = 0;
    std::map<int, Trouble> troubles_;  // by page
    bool coverOpen_ = false;
    bool unplugged_ = false, wasUnplugged_ = false;
    std::function<void()> tellOfPlug_ = [] {};
    bool silent_ = false;
    bool deaf_ = false;
    std::optional<std::size_t> bytesUntilUnplugged_, bytesUntilPowerCycle_;
    std::size_t mostAtOnce_ = SIZE_MAX;
    bool neverEnds_ = false;
    std::chrono::milliseconds delay_{0};
    std::optional<int> delayed_;  // the command that is meant; none: any
    struct Answer {
        Sense sense;
        int times = 0, behind = 0;
    };
    std::map<int, Answer> answers_;  // by operation code
    std::map<int, int> skipped_;     // answers to come before, by operation code
    std::optional<int> answersUntilLoss_;
    bool attention_ = false;
    Sense sense_;
    std::deque<int> received_;
    int commandCount_ = 0;
    std::vector<std::uint8_t> heard_;  // and not understood yet
    std::deque<std::uint8_t> said_;    // and not read yet
    std::string why_;                  // the command at hand was refused
    bool isWanted_ = false;            // by AnswerWith
    std::deque<std::string> complaints_;
};

}  // namespace sim
