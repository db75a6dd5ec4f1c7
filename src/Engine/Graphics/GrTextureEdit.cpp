// Edits of textures, which wait in one queue. An edit never overtakes another one that involves the same textures, so
// each edit finds its textures as the caller left them.

#include "Engine/Graphics/GrTextureEdit.h"

#include <functional>
#include <list>

#include "Base/rtl/Log.h"
#include "Engine/Graphics/GrImage.h"
#include "Engine/Graphics/GrInt.h"
#include "Engine/Graphics/GrTextureFile.h"

namespace {

using Data = GrRef<CIGrTextureData>;
using Change = std::function<void(CIGrTextureData& to, CIGrTextureData& from)>;
struct Edit {
    Data to;
    Data from;  // the same as `to` if the edit involves only one texture
    Change change;
    bool needsTarget;  // false: this edit gives the target its first data
};

// A frame has time for about this many small edits. A large one counts as several.
constexpr uint32_t kBudget = 60;
constexpr uint32_t kLargeSide = 64;
constexpr uint32_t kLargeCost = 10;

// The queue is never destroyed: textures may live to the end of the process.
std::list<Edit>& s_edits = *new std::list<Edit>;
uint32_t s_run;    // the number of the latest RunEdits
uint32_t s_spent;  // what this frame's edits have cost
uint32_t s_budget = kBudget;

void Count(const Edit& edit, int32_t change) {
    edit.to->edits.count += change;
    if (edit.from == edit.to) return;
    edit.from->edits.count += change;
    edit.from->edits.readingEditCount += change;
}

std::list<Edit>::iterator Remove(std::list<Edit>::iterator edit) {
    Count(*edit, -1);
    return s_edits.erase(edit);
}

void Queue(Edit edit) {
    Count(edit, 1);
    s_edits.push_back(std::move(edit));
}

bool IsReady(const Edit& edit) {
    auto isBlocked = [](const Data& data) { return data->edits.blockedIn == s_run; };
    if (isBlocked(edit.to) || isBlocked(edit.from)) return false;
    return (edit.to->HasArrived() || !edit.needsTarget) && edit.from->HasArrived();
}

// Marks the textures on which `texture` depends, through any number of edits. This includes textures to which a needed
// one is copied, because later edits of the needed one have to wait for the copy.
void MarkNeeded(CIGrTextureData& texture) {
    texture.edits.neededIn = s_run;
    for (auto edit = s_edits.rbegin(); edit != s_edits.rend(); ++edit)
        if (edit->to->edits.neededIn == s_run || edit->from->edits.neededIn == s_run)
            edit->to->edits.neededIn = edit->from->edits.neededIn = s_run;
}

// Makes an edit immediately if the textures are loaded and the frame has time for it. Otherwise the edit is queued.
// There is always time for an edit that is free.
void Request(HGrTexture to, HGrTexture from, Change change, bool isFree = false) {
    GrRef<CIGrTexture> target = GrTextureFromHandle(to);
    EdCheck(target && target->Data().GetFlags() & kGrTextureIsWritable);
    target->MakeUnique();
    Data toData(&target->Data());
    Data fromData = from ? Data(&GrTextureFromHandle(from)->Data()) : toData;
    EdCheck(toData->GetKind() == GrTextureKind::kFlat && fromData->GetKind() == GrTextureKind::kFlat);
    fromData->RestorePixels(GrWait::kNever);  // `to` is writable, so it never discards its pixels
    if (toData->IsLoaded() && fromData->IsLoaded() && (isFree || s_spent < s_budget)) return change(*toData, *fromData);
    toData->MarkChanged();  // so that the back-end asks for the texture before drawing it, which makes the edit
    Queue({.to = toData, .from = fromData, .change = std::move(change), .needsTarget = true});
}

// Makes the edits that `needed` depends on, however long they take. If it is null, makes as many edits as this frame
// still has time for.
void RunEdits(CIGrTextureData* needed) {
    ++s_run;
    if (needed) MarkNeeded(*needed);
    for (auto edit = s_edits.begin(); edit != s_edits.end();) {
        if (!needed && s_spent >= s_budget) break;
        const bool isNeeded = !needed || edit->to->edits.neededIn == s_run;
        if (needed && isNeeded)
            for (const Data& data : {edit->to, edit->from}) data->WaitForFile();
        if (isNeeded && IsReady(*edit)) {
            edit->change(*edit->to, *edit->from);
            edit = Remove(edit);
        } else {
            edit->to->edits.blockedIn = edit->from->edits.blockedIn = s_run;
            ++edit;
        }
    }
}

}  // namespace

void GrTextureCopy(Data to, Data from) {
    Change change = [](CIGrTextureData& target, CIGrTextureData& source) { target.ProcessCopy(source); };
    if (from->IsLoaded()) return change(*to, *from);
    Queue({.to = to, .from = from, .change = std::move(change), .needsTarget = false});
}

void GrTextureRunEditsFor(CIGrTextureData& texture) { RunEdits(&texture); }

void GrTextureDropUselessEdits() {
    // From the latest to the first: a dropped edit may have been the only one that needed the result of earlier ones.
    for (auto edit = s_edits.end(); edit != s_edits.begin();) {
        --edit;
        if (!edit->to->IsUsedByTextures() && !edit->to->edits.readingEditCount) edit = Remove(edit);
    }
}

void GrTextureProcessPending() {
    s_spent = 0;
    GrTextureFile::PollAll();
    RunEdits(nullptr);
}

void GrTextureSetBudget(bool isLimited) { s_budget = isLimited ? kBudget : UINT32_MAX; }

void GrTextureBlt(HGrTexture to, ImgPoint place, HGrTexture from, const ImgRect& rect, uint32_t level, uint32_t flags) {
    EdCheck(from);
    Request(to, from, [=](CIGrTextureData& target, CIGrTextureData& source) {
        target.ProcessBlt(place, source, rect, level, flags);
    });
}

void GrTextureBltAll(HGrTexture to, ImgPoint place, HGrTexture from, uint32_t flags) {
    GrTextureBlt(to, place, from, {0, 0, UINT32_MAX, UINT32_MAX}, 0, flags);
}

void GrTextureAdjustColor(HGrTexture texture, const GrColorChange& change) {
    Request(texture, nullptr, [=](CIGrTextureData& target, CIGrTextureData&) { target.ProcessAdjustColor(change); });
}

void GrTextureRemoveLevel(HGrTexture texture) {
    constexpr bool kIsFree = true;
    Request(
        texture, nullptr, [](CIGrTextureData& target, CIGrTextureData&) { target.ProcessRemoveLevel(); }, kIsFree);
}

void GrTextureUnpack(HGrTexture texture, ImgAlphaRange half) {
    Request(texture, nullptr, [=](CIGrTextureData& target, CIGrTextureData&) { target.ProcessStretchAlpha(half); });
}

// The edits themselves.

bool CIGrTextureData::CanEdit() const {
    EdCheck(m_flags & kGrTextureIsWritable && !IsTarget());
    return m_isUsable;
}

void CIGrTextureData::ProcessBlt(ImgPoint place, CIGrTextureData& source, const ImgRect& rect, uint32_t level,
                                 uint32_t flags) {
    if (!source.m_isUsable) return;
    source.AddTransparentPixelsIfNone();
    if (level >= source.m_levelCount)
        return LogPrintf(kLogProblem, "ProcessBlt(): Level offset beyond available level data");
    Draw(place, ImgGetLevel(source.m_faces[0], level, source.m_levelCount - level), rect, flags);
    if (flags & kImgBltBlend)  // plain copies are fast enough not to count
        s_spent += std::max(source.m_size.width, source.m_size.height) > kLargeSide ? kLargeCost : 1;
}

void CIGrTextureData::Draw(ImgPoint place, const ImgView& from, ImgRect rect, uint32_t flags) {
    if (!CanEdit()) return;
    // Shortens one side of the rectangle to what fits. Returns false if nothing is left.
    auto clip = [](uint32_t at, uint32_t toSide, uint32_t start, uint32_t& end, uint32_t fromSide) {
        end = std::min(end, fromSide);
        if (at >= toSide || start >= end) return false;
        end = start + std::min(end - start, toSide - at);
        return true;
    };
    bool isInside = clip(place.x, m_size.width, rect.left, rect.right, from.size.width) &&
                    clip(place.y, m_size.height, rect.top, rect.bottom, from.size.height);
    if (!isInside) return LogPrintf(kLogProblem, "ProcessBlt(): Rectangle entirely outside bounds");

    AddTransparentPixelsIfNone();
    const ImgPicture& to = m_faces[0];
    ImgSize size = {rect.right - rect.left, rect.bottom - rect.top};
    bool isWhole = size == from.size && size == m_size;
    bool isPossible =
        isWhole ? ImgBltIsPossible(m_format, from.format, flags) : ImgBltRectIsPossible(to, place, from, rect, flags);
    if (!isPossible)
        return LogPrintf(kLogProblem, "ProcessBlt(): %s can't go into %s there", ImgFmtGetName(from.format),
                         ImgFmtGetName(m_format));

    ImgBltPath path;
    if (isWhole) {
        path = ImgBltConvert(to, from, flags);
        GrImageGenerateMipsFast(to, from.levelCount);
    } else {
        path = ImgBltConvertRect(to, place, from, rect, flags);
    }
    if (path != kImgBltDirect) GrReportMissingBlitter("ProcessBlt()", m_format, from.format, flags);
    MarkChanged({place.x, place.y, place.x + size.width, place.y + size.height});
}

void CIGrTextureData::ProcessAdjustColor(const GrColorChange& change) {
    if (!CanEdit() || m_faces.empty()) return;
    if (!ImgAdjustIsPossible(m_format))
        return LogPrintf(kLogProblem, "ProcessAdjustColor(): Not for %s", ImgFmtGetName(m_format));
    ImgColorMatrix matrix;
    ImgColorMatrixIdentity(matrix);
    if (change.brightness != 0 || change.contrast != 1)
        ImgColorMatrixBrightnessContrast(matrix, change.brightness, change.contrast);
    if (change.hue != 0 || change.saturation != 1 || change.value != 1)
        ImgColorMatrixHsv(matrix, change.hue, change.saturation, change.value);
    ImgAdjustColor(m_faces[0], matrix);
    MarkChanged(Whole());
    ++s_spent;
}

void CIGrTextureData::ProcessRemoveLevel() {
    if (!CanEdit()) return;
    ImgSize block = ImgFmtGetBlockSize(m_format);
    if (m_levelCount <= 1 || m_size.width == block.width || m_size.height == block.height)
        return LogPrintf(kLogProblem, "ProcessRemoveLevel(): Attempted to remove last level");
    if (!m_faces.empty()) m_faces[0].RemoveLargestLevel();
    m_size = ImgCalcLevelSize(m_size, 1);
    --m_levelCount;
    MarkChanged();
}

// The log calls this ProcessUnpack().
void CIGrTextureData::ProcessStretchAlpha(ImgAlphaRange half) {
    if (!CanEdit() || m_faces.empty()) return;
    if (!ImgUnpackAlphaIsPossible(m_format))
        return LogPrintf(kLogProblem, "ProcessUnpack(): Not for %s", ImgFmtGetName(m_format));
    ImgUnpackLevels(m_faces[0], half);
    MarkChanged(Whole());
    ++s_spent;
}

void CIGrTextureData::ProcessCopy(CIGrTextureData& from) {
    m_isUsable = from.m_isUsable;
    if (from.m_faces.empty()) return SetLayout(from.m_format, from.m_size, from.m_levelCount);
    std::vector<ImgPicture> faces;
    ImgPicture& copy = faces.emplace_back(from.m_format, from.m_size, from.m_levelCount);
    ImgBltConvert(copy, from.m_faces[0]);
    SetPictures(std::move(faces));
}

uint32_t CIGrTextureData::SampleAlpha(Vec2 coordinates, uint32_t level) {
    RestorePixels(GrWait::kForFile);
    if (!IsLoaded()) EnsureLoaded();
    EdCheck(!m_faces.empty());
    ImgView from = ImgGetLevel(m_faces[0], std::min(level, m_levelCount - 1));
    return ImgSampleDxt5Alpha(from.levels[0], from.format, from.size, coordinates.x, coordinates.y);
}
