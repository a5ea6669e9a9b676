#include "drivers/brisca/device.h"

#include <algorithm>

using namespace brisca;

ScannerName BriscaDeviceC::ReadName() {
    const auto trimmed = [](std::string_view text) {
        return std::string(text.substr(0, text.find_last_not_of(' ') + 1));
    };
    scsi::InquiryStandardData inquiry;
    Inquire(inquiry);
    return {trimmed(inquiry.Vendor.Text()) + " " + trimmed(inquiry.Product.Text()),
            trimmed(inquiry.Revision.Text())};
}

VendorPage& BriscaDeviceC::Identify(VendorPage& page, int length) {
    SendCmdRead(scsi::InquiryCDB(length, VendorPage::number),
                page.Span().first(static_cast<std::size_t>(length)));
    return page;
}

void BriscaDeviceC::SelectUnits() {
    SendCmdWriteBlock(ModeSelectCDB(), ModeSelectUnitsPage());
}

void BriscaDeviceC::DefineScanMode(const ScanModePage& page) {
    SendCmdWriteBlock(DefineScanModeCDB(page.GetLength()), page);
}

void BriscaDeviceC::ReadService(ServiceRecord& record) {
    ReadData(ServiceData, record);
}

void BriscaDeviceC::WriteService(ServiceRecord& record) {
    record.FrontBackOffset = 0;  // can't be set, nor what is reserved
    std::ranges::fill(record.reserved16.Span(), 0);
    SendData(ServiceData, record);
}

ToneTable BriscaDeviceC::ReadTable(DataType type, int which) {
    ToneTable table;
    const scsi::ReadCDB read(type, table.size(), which);
    SendCmdRead(read, table);
    if (MissingBytes() > 0) SendCmdRead(read, table);  // pages go by it until the program ends
    if (MissingBytes() > 0) throw error::TransportFailed;
    return table;
}

void BriscaDeviceC::SendTones(int whose, const ToneTable& tones) {
    SendData(GammaTable, tones, whose);
}

bool BriscaDeviceC::HasPaper() {
    PaperCheckData check;
    try {
        ReadData(PaperCheck, check);
    } catch (int code) {
        if (code != error::NoPage) throw;
        return false;  // some say it so
    }
    if (MissingBytes() >= check.GetLength()) throw error::TransportFailed;  // no answer isn't "no paper"
    return check.DocDetected;
}

bool BriscaDeviceC::IsPaperReady() {
    try {
        return HasPaper();
    } catch (int code) {
        if (code != error::NotReady) throw;
        return HasPaper();  // it says so once
    }
}

std::size_t BriscaDeviceC::GetReadLength(std::size_t lineBytes) const {
    const std::size_t enough = mostBytes ? mostBytes : 0x100000;
    return std::max(std::min(GetMaxTransferLength(), enough) / lineBytes, std::size_t{1}) * lineBytes;
}
