// A scanner of another computer, as if it stood here.
#pragma once

#include <memory>
#include <string>

#include "platform/scsi/scsi_unit.h"

std::shared_ptr<ScsiUnit> MakeNetworkUnit(const std::string& computer, const std::string& shareName);
