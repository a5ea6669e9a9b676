/*
 * Reads one queue until the scan ends and turns its messages into calls of the virtual hooks; a
 * local flag tells whether a window is open. Messages without a hook go straight to the output.
 */
#include "kit/scan/page_filter.h"

void PageFilter::Run(SDKQueueC& input, SDKQueueC& output) {
    output_ = &output;
    for (bool inPage = false;;) {
        SDKMsgPtr message = input.Get();
        // The page lacks its end, which a plain scan done would hide. As an error it still ends
        // the loop, but by way of OnPageBroken.
        if (inPage && message->GetType() == SDK_MSG_SCAN_DONE)
            message = std::make_unique<SDKMsgErrorC>(error::General);
        const SDKMsgTypeE type = message->GetType();
        if (EndsScan(*message)) {
            if (inPage) OnPageBroken();
            OnScanEnd();
            return Put(std::move(message));
        }
        const bool begins = type == SDK_MSG_WINDOW_START;
        const bool belongsToPage = type == SDK_MSG_DATA || type == SDK_MSG_WINDOW_DONE;
        // Throws for a start inside a page (both true) and for data or a page end outside one
        // (both false).
        if (begins == inPage && (begins || belongsToPage)) throw error::General;
        switch (type) {
            case SDK_MSG_WINDOW_START:
                inPage = true;
                OnPageStart();
                break;
            case SDK_MSG_DATA: OnData(Take<SDKMsgDataC>(message)); break;
            case SDK_MSG_WINDOW_DONE:
                inPage = false;
                OnPageEnd();
                break;
            case SDK_MSG_ERROR:
                // Only ScanStopped gets here; EndsScan has caught other errors above.
                if (inPage) OnPageDropped();
                inPage = false;
                Put(std::move(message));
                break;
            case SDK_MSG_TAG_LONG:
            case SDK_MSG_TAG_RAT:
            case SDK_MSG_TAG_ASCII:
            case SDK_MSG_NOTE:
            case SDK_MSG_BARDATAREADY: OnTag(std::move(message)); break;
            default: Put(std::move(message));
        }
    }
}
