// Finds the file servers, stays connected to the best one, and requests and receives files. It calls the functions at
// the end of this header without holding its lock.
#pragma once

#include "Base/rtl/Prop.h"
#include "Net/File/FcApi.h"
#include "Net/File/FcConnection.h"

void FcSrvStart(uint32_t flags, PropContext* timerContext);
void FcSrvStop();

// The current server. Every connection gets a new number, even if it leads to the same server. Requests and files of an
// older connection are dropped.
struct FcSrvCurrent {
    uint32_t connection;  // 0: there is no server
    uint32_t clientProgramId;
    uint32_t dependencyListId;
};
FcSrvCurrent FcSrvGetCurrent();
void FcSrvDropCurrent();
FcStatus FcSrvGetStatus();

void FcSrvSendRequests(uint32_t connection, std::span<const FcFileRequest> files);
void FcSrvSendCancelMarker(uint32_t connection);
void FcSrvSetBusy(bool isBusy);  // whether requests are still unanswered
void FcSrvSetMode(bool sparesLine);

struct FcSrvTransfer {
    uint32_t bytes;          // the received part of the current file
    uint32_t size;           // the size of the current file
    uint64_t totalReceived;  // since the start
};
FcSrvTransfer FcSrvGetTransfer();

// Functions of FcApi.cpp that are called from here.
void FcServerChanged();                                           // called when FcSrvGetCurrent has a new result
bool FcFileReceived(uint32_t connection, FcDownload&& download);  // false: the file wasn't requested
// Called when the server has dropped all requests after this file.
void FcCancelReply(uint32_t connection, uint32_t fileId);
