// The near end of a link: ssh, and behind it serve_scanner at another computer.
#pragma once

#include <memory>
#include <string>

#include "platform/scsi/scanner_link.h"
#include "platform/scsi/shared_scanners.h"
#include "platform/system/descriptor.h"

class LinkToComputer {
  public:
    explicit LinkToComputer(const std::string& computer);  // throws a LinkFailure
    ~LinkToComputer();
    LinkToComputer(const LinkToComputer&) = delete;
    LinkToComputer& operator=(const LinkToComputer&) = delete;

    bool IsAlive() const;

    // Nothing: the link is broken. What comes is never longer than `received`.
    std::optional<scannerlink::Answer> Ask(const scannerlink::Question& question,
                                           std::span<const std::uint8_t> sent,
                                           std::span<std::uint8_t> received,
                                           const std::stop_token& stop = {});
    void Tell(scannerlink::Ask what) { Send(scannerlink::Pack(scannerlink::Question{.ask = what})); }

  private:
    void Start(const std::string& computer);
    void AwaitGreeting();
    LinkFailure WhyNot();
    int End();  // answers how it ended
    bool Send(std::span<const std::uint8_t> data) const;
    bool Receive(std::span<std::uint8_t> data, int patience) const;  // false at the end of the link

    Descriptor link_;   // its standard input and output
    Descriptor words_;  // what it has to say
    int process_ = -1;
};

// To one of its scanners; throws a LinkFailure.
std::unique_ptr<LinkToComputer> OpenSharedScanner(const std::string& computer, const std::string& name);

// What LastLinkFailure tells from now on.
void NoteLink(const std::string& computer, LinkFailure failure);

std::string InquiryOfCopy(const std::string& computer, const std::string& name);
