// What the scanners report, and what the connection does, as errors. Their texts stand in device.rc.
#include "drivers/wendrel/device.h"

using sense::any;

// The rows are grouped by sense key, then by the two additional codes. One pair can be split
// finely: under 0x3, 0x80 the code 0x04 has a number of its own, while 0x03 and 0x06 on either
// side of it are paper jams.
static constexpr SenseRow<WendrelDeviceC> familySense[] = {
    {0x0, any, any, error::NoSense},

    {0x2, 0x00, 0x00, -4702},         {0x2, 0x04, 0x01, -4703},
    {0x2, 0x04, {0x80, 0x85}, -4704}, {0x2, 0x80, 0x01, -4705},
    {0x2, 0x80, 0x02, error::NoPage},

    {0x3, 0x3A, 0x00, error::NoPage}, {0x3, 0x80, {0x01, 0x03}, error::PaperJam},
    {0x3, 0x80, 0x04, -4758},         {0x3, 0x80, {0x06, 0x09}, error::PaperJam},
    {0x3, 0x80, 0x0A, -4709},         {0x3, 0x80, 0x0B, -4710},
    {0x3, 0x80, 0x0C, -4711},         {0x3, 0x80, 0x0D, -4712},
    {0x3, 0x80, 0x0E, -4713},

    {0x4, 0x08, 0x80, -4714},         {0x4, 0x08, 0x81, -4715},
    {0x4, 0x08, 0x82, -4716},         {0x4, 0x08, 0x83, -4717},
    {0x4, 0x44, 0x80, -4718},         {0x4, 0x44, 0x81, -4719},
    {0x4, 0x47, 0x00, -4720},         {0x4, 0x80, 0x01, -4721},
    {0x4, 0x80, 0x02, -4722},         {0x4, 0x80, 0x03, -4723},
    {0x4, 0x80, 0x04, -4724},         {0x4, 0x80, 0x05, -4725},
    {0x4, 0x80, 0x06, -4726},

    {0x5, 0x1A, 0x00, -4727},         {0x5, 0x20, 0x00, -4728},
    {0x5, 0x24, 0x00, -4729},         {0x5, 0x25, 0x00, -4730},
    {0x5, 0x26, 0x00, -4731},         {0x5, 0x2C, 0x01, -4732},
    {0x5, 0x2C, 0x02, -4733},         {0x5, 0x2C, 0x80, -4734},
    {0x5, 0x2C, 0x81, -4735},         {0x5, 0x2C, 0x82, -4736},
    {0x5, 0x2C, 0x83, -4737},         {0x5, 0x3D, 0x00, -4738},

    {0x6, 0x29, 0x00, -4739},

    {0xB, 0x1B, 0x00, -4740},         {0xB, 0x43, 0x00, -4741},
    {0xB, 0x49, 0x00, -4742},         {0xB, 0x80, 0x01, -4743},
};

std::span<const SenseRow<WendrelDeviceC>> WendrelSense() {
    return familySense;
}

// Turns a sense report into an error and leaves in residue_ how much of the transfer was missing.
// The table is asked only when neither ILI nor EOM is set; with either flag the result comes from
// the flags and habits_ alone.
int WendrelDeviceC::OnSense(const scsi::SenseData& sense) {
    // Cleared first, because not every path below sets it and a value from an earlier report must
    // not survive.
    residue_ = 0;
    if (!sense.ILI && !sense.EOM) return FindSenseError<WendrelDeviceC>(habits_.sense, sense, *this);
    // With ILI set and 512 information bytes, residue_ becomes 512. EOM alone counts only for
    // scanners that tell the end of the medium; for others residue_ stays 0 and the result is
    // ShortRead.
    if (sense.ILI || habits_.tellsEndOfMedium) residue_ = sense.InformationBytes;
    if (!sense.EOM || !habits_.tellsEndOfMedium) return error::ShortRead;
    return sense.ILI ? error::ShortAtEndOfMedium : error::EndOfMedium;
}

// ---- The connection itself

static constexpr struct {
    int error;
    int own;
} transportErrors[] = {
    {error::CheckCondition, error::ConnectionLost},  // without a report: the scanner has gone
    {error::NoConfiguration, error::ConnectionLost},
    {error::NoAspi, -4760},
    {error::AspiFailed, -4761},
    {error::NoHostAdapter, -4762},
    {error::AspiVersion, -4763},
    {error::CommandPending, -4759},
    {error::CommandAborted, -4766},
    {error::InvalidCommand, -4764},
    {error::InvalidAdapter, -4767},
    {error::InvalidTarget, -4769},
    {error::TransferTooLarge, -4770},
    {error::TransportFailed, -4768},
};

// Decides whether CheckStatus translates. A habit that is neither of the two named cases means
// yes, on every connection.
bool WendrelDeviceC::HasOwnErrors() const {
    switch (habits_.ownErrors) {
        case OwnTransportErrors::NotOverNetwork: return !isNetwork_;
        case OwnTransportErrors::OverStillImage: return IsStillImage();
        default: return true;
    }
}

// Translates only what the base class throws; a code that it returns passes through unchanged.
int WendrelDeviceC::CheckStatus(int code, const CommandStatus* status) {
    try {
        return SDKSTIPassthroughC::CheckStatus(code, status);
    } catch (int thrown) {
        if (HasOwnErrors()) {
            // The throw inside the loop leaves the handler at once, so the first matching row
            // decides. An error without a row goes on as it came.
            for (const auto& [error, own] : transportErrors)
                if (error == thrown) throw own;
        }
        throw;
    }
}
