// The line to the file servers: finds them, keeps the connection to the best one, asks it for files and takes them in.
// It never calls back with its lock held.
#pragma once

#include "Base/rtl/Prop.h"
#include "Net/File/FcApi.h"
#include "Net/File/FcConnection.h"

void FcSrvStart(uint32_t flags, PropContext* timerContext);
void FcSrvStop();

// The server in use. Every one gets a connection number of its own, also when it is the same server again: what is
// meant for another connection than the current one comes too late, and is dropped.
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
void FcSrvSetBusy(bool isBusy);  // some requests are not answered yet
void FcSrvSetMode(bool sparesLine);

struct FcSrvTransfer {
    uint32_t bytes;
    uint32_t size;
    uint64_t totalBytes;  // since the start
};
FcSrvTransfer FcSrvGetTransfer();

// What it calls.
void FcServerChanged();                                           // see FcSrvGetCurrent
bool FcFileReceived(uint32_t connection, FcDownload&& download);  // false: nobody asked for this file
void FcCancelReply(uint32_t connection, uint32_t fileId);         // requests behind this file are forgotten
