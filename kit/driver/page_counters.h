// The endorser's and the scanner's page counters, read and set by applications as "12,40,0,0".
#pragma once

#include <string>

class PageReader;
class SDKDriverBaseC;

std::string GetPageCounters(SDKDriverBaseC& driver, const PageReader& pages);
void SetPageCounters(SDKDriverBaseC& driver, const std::string& text);
