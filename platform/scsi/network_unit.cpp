/*
 * Makes a scanner at another computer look like a local unit, by turning each call into a question
 * over a LinkToComputer. The link is opened by the first call that needs it, kept for the next
 * ones, and opened anew when it has died. Failures go to NoteLink, and the callers read them back
 * through LastLinkFailure to tell a scanner that is taken from one that can't be reached. An
 * inquiry without a link is answered from a stored copy. One lock guards the link, the pause and
 * isAtWork_, so calls of several threads go one after the other.
 */
#include "platform/scsi/network_unit.h"

#include <algorithm>
#include <charconv>
#include <utility>

#include "platform/scsi/aspi.h"
#include "platform/scsi/link_to_computer.h"
#include "platform/system/time.h"

using namespace scannerlink;

namespace {

class NetworkUnit final : public ScsiUnit, public std::enable_shared_from_this<NetworkUnit> {
  public:
    NetworkUnit(std::string computer, std::string name)
        : computer_(std::move(computer)), name_(std::move(name)) {}

    // Its own computer keeps others away from the first command on.
    std::shared_ptr<const void> Hold() override {
        // Nothing is asked of the other computer, so this never fails with null. The pointer keeps
        // the unit alive, and Rest() follows when its last copy goes.
        return {this, [unit = shared_from_this()](const void*) { unit->Rest(); }};
    }

    bool IsThere() override {
        const auto answer = Exchange(Ask::Look, {}, {}, {});
        // A scanner that somebody else is using is there all the same.
        return answer ? answer->result.adapterStatus == 0 : LastLinkFailure() == LinkFailure::Taken;
    }

    std::optional<std::size_t> ReadRaw(std::span<std::uint8_t> data, const Patience& patience) override {
        const auto answer = Exchange(Ask::Read, {}, data, patience);
        // Nothing means that the read failed; 0 bytes is a read that went well.
        return answer && answer->verdict == Verdict::Good ? std::optional(answer->result.transferred)
                                                          : std::nullopt;
    }
    std::size_t WriteRaw(std::span<const std::uint8_t> data, const Patience& patience) override {
        const auto answer = Exchange(Ask::Write, data, {}, patience);
        // The other side's count is cut to what was sent, so a caller can't step beyond his data.
        return answer ? std::min(answer->result.transferred, data.size()) : 0;
    }
    void Reset() override { Exchange(Ask::Reset, {}, {}, {}); }

  protected:
    ScsiResult Run(const ScsiCommand& command) override {
        Question question{.ask = Ask::Command,
                          .transfer = command.transfer,
                          .commandLength = static_cast<std::uint8_t>(command.bytes.size())};
        // The question has a field of fixed size for the command, and the copy below would run
        // over its end.
        if (command.bytes.size() > question.command.size()) return {.adapterStatus = aspi::BusFailure};
        std::ranges::copy(command.bytes, question.command.begin());
        const bool sends = command.transfer == ScsiTransfer::ToScanner,
                   receives = command.transfer == ScsiTransfer::FromScanner;
        const std::lock_guard lock(lock_);
        if (!link_ && IsWhoAreYou(command)) return Introduce(command.data);
        const auto answer =
            Exchange(question, sends ? command.data : std::span<std::uint8_t>(),
                     receives ? command.data : std::span<std::uint8_t>(), {command.timeout, command.stop});
        if (answer) return answer->result;
        if (LastLinkFailure() == LinkFailure::Taken) return {.targetStatus = aspi::ReservationConflict};
        return {.aborted = command.stop.stop_requested(), .adapterStatus = aspi::SelectionTimeout};
    }

    void LetGo() override {
        const std::lock_guard lock(lock_);
        // Only sent, with no answer awaited: one that came later would make IsAlive() take the
        // link for ended.
        if (link_) link_->Tell(Ask::Rest);
        isAtWork_ = false;
    }

  private:
    static bool IsWhoAreYou(const ScsiCommand& command) {
        constexpr std::uint8_t inquiry = 0x12, ofVendorPage = 1;
        // With the lowest bit of byte 1, INQUIRY asks for a vendor page, which the stored copy
        // can't answer.
        return command.bytes.size() > 1 && command.bytes[0] == inquiry && !(command.bytes[1] & ofVendorPage);
    }

    // Who only looks what there is doesn't wait for other computers: it is as it was when it was seen last.
    ScsiResult Introduce(std::span<std::uint8_t> data) const {
        ScsiResult result;
        const std::string inquiry = InquiryOfCopy(computer_, name_);
        if (inquiry.empty()) return {.adapterStatus = aspi::SelectionTimeout};
        // The copy has two hexadecimal digits for each byte: "0680" fills in 0x06 and 0x80, and
        // transferred is 2. The shorter of buffer and copy sets the end.
        for (; result.transferred < std::min(data.size(), inquiry.size() / 2); ++result.transferred) {
            const char* const digits = inquiry.data() + 2 * result.transferred;
            std::from_chars(digits, digits + 2, data[result.transferred], 16);
        }
        return result;
    }

    std::optional<scannerlink::Answer> Exchange(Ask ask, std::span<const std::uint8_t> sent,
                                                std::span<std::uint8_t> received, const Patience& patience) {
        const std::lock_guard lock(lock_);
        return Exchange(Question{.ask = ask}, sent, received, patience);
    }

    // The caller holds the lock already; the variant above takes it for those that don't.
    std::optional<scannerlink::Answer> Exchange(Question question, std::span<const std::uint8_t> sent,
                                                std::span<std::uint8_t> received, const Patience& patience) {
        // At most one of the two has data, so the larger size is the length.
        question.dataLength = static_cast<std::uint32_t>(std::max(sent.size(), received.size()));
        question.timeout = static_cast<std::uint32_t>(patience.timeout.count());
        if (question.dataLength > mostData || !Connect()) return {};
        // Set before the question goes out, so that a link that dies during it counts as broken at
        // work.
        isAtWork_ = true;
        auto answer = link_->Ask(question, sent, received, patience.stop);
        if (!answer) Break();
        if (answer && answer->verdict == Verdict::Taken) NoteLink(computer_, LinkFailure::Taken);
        if (answer && answer->verdict == Verdict::NotShared) NoteLink(computer_, LinkFailure::NotShared);
        return answer;
    }

    // The scan that was running must not go on: nobody knows where the scanner is by now.
    void Break() {
        constexpr DWORD untilItHasEnded = 1000;  // milliseconds
        link_.reset();
        isAtWork_ = false;
        // For 1 s Connect() refuses at once, which gives the far side time to notice the end and
        // stop the scanner.
        pause_.emplace(untilItHasEnded);
    }

    bool Connect() {
        // A link that died while idle is replaced at once; one that died since the last Rest()
        // goes through Break() and its pause.
        if (link_ && !link_->IsAlive()) isAtWork_ ? Break() : link_.reset();
        if (!link_ && pause_ && !pause_->Passed()) return false;
        try {
            if (!link_) link_ = OpenSharedScanner(computer_, name_);
            // Clears the last failure before the question, so that what is noted afterwards
            // belongs to this exchange.
            NoteLink(computer_, LinkFailure::None);
        } catch (LinkFailure failure) {
            NoteLink(computer_, failure);
        }
        return link_ != nullptr;
    }

    const std::string computer_, name_;
    std::recursive_mutex lock_;
    std::unique_ptr<LinkToComputer> link_;
    bool isAtWork_ = false;  // since others could have the scanner last
    std::optional<Deadline> pause_;
};

}  // namespace

std::shared_ptr<ScsiUnit> MakeNetworkUnit(const std::string& computer, const std::string& shareName) {
    return std::make_shared<NetworkUnit>(computer, shareName);
}
