// Draws the frames. Their order and the drawing commands are kept from one picture to the next.
#include <algorithm>
#include <deque>
#include <optional>

#include "Engine/Frame/FrContent.h"
#include "Engine/Frame/FrIntern.h"
#include "Engine/Graphics/GrKept.h"
#include "Engine/Graphics/GrModel.h"

namespace {

// The visible frames, from the lowest to the topmost. Frames with the same draw level don't cover each other.
std::vector<HFrame> s_order;
bool s_isOrderValid = false;
// How many more calls of FrameRenderCacheEnable had true than false. Below 0, the interface is hidden, and only frames
// without kFrIsCached are drawn.
int32_t s_enableBalance = 0;

// The drawing commands. They are kept until the order of frames, a clip rectangle or the number of a frame's models
// changes.
struct Command {
    enum class Kind { kModels, kCustom, kViewport } kind;
    uint32_t first = 0, count = 0;  // kModels
    HFrame frame = 0;               // kCustom
    GrRect viewport{};              // kViewport
};
std::vector<Command> s_commands;
// How each command's models were drawn, which makes it fast to draw them again. This list outlives the commands,
// because the next commands are mostly the same. It is never destroyed, because models that still exist when the
// process ends refer to it.
std::deque<GrKeptDrawing>& s_drawings = *new std::deque<GrKeptDrawing>;
std::vector<HGrModel> s_models;
uint32_t s_listVersion = 0;  // grows each time the list in s_models is built
bool s_areCommandsValid = false;
// Code that draws a kFrView frame may change other frames. The picture is then finished with the old commands, without
// the models that were closed.
bool s_isDrawing = false;
bool s_hasChangedMeanwhile = false;

// Gives frames their draw levels. Siblings with different sort keys may cover each other. So a sibling with a higher
// key gets a higher level than everything inside the siblings below it.
uint32_t WalkChildren(const FrameRecord& frame, uint32_t level);

uint32_t Walk(FrameRecord& frame, uint32_t level) {
    if (frame.state & kFrUnseen) return level;
    if (FrameRenderCacheIsActive() || !(frame.state & kFrIsCached)) {
        s_order.push_back(frame.handle);
        frame.drawLevel = level;
    }
    return WalkChildren(frame, level);
}

uint32_t WalkChildren(const FrameRecord& frame, uint32_t level) {
    uint32_t highest = level;
    uint32_t childLevel = level + 1;
    const FrameRecord* before = nullptr;
    for (FrameRecord* child : frame.childrenInSight) {
        if (child->HasTopLevelStyle()) continue;  // BuildOrder adds these
        if (before && before->sortKey != child->sortKey) childLevel = highest + 1;
        highest = std::max(highest, Walk(*child, childLevel));
        before = child;
    }
    return highest;
}

void BuildOrder() {
    s_order.clear();
    uint32_t highest = Walk(IFrameGetRoot(), 0);
    for (FrameRecord* frame : IFrameListTopLevelsBackToFront())
        if (IFrameIsSeen(*frame)) highest = std::max(highest, Walk(*frame, highest + 1));
    std::ranges::stable_sort(s_order, {}, [](HFrame frame) { return IFrameGetRecord(frame).drawLevel; });
    s_isOrderValid = true;
}

// Frames with the same draw level and viewport are drawn together: first the lowest layer of each, then the next layer.
class Builder {
public:
    void Add(FrameRecord& frame) {
        static constexpr struct {
            uint32_t first, end;
            bool isClient;
        } kPasses[] = {{kFrLayerFace, kFrLayerFill, false},
                       {kFrLayerFill, kFrLayerTop, true},
                       {kFrLayerTop, kFrLayerCount, false}};
        if (frame.drawLevel != m_level) Flush();
        m_level = frame.drawLevel;
        uint32_t rank = 0;  // how many of the frame's layers have been added
        for (const auto& pass : kPasses) {
            if (!SetViewport(pass.isClient ? IRectGetClientClip(frame) : IRectGetParentClip(frame))) continue;
            if (pass.isClient && frame.style & kFrView) {
                Flush();
                s_commands.push_back({.kind = Command::Kind::kCustom, .frame = frame.handle});
            }
            for (uint32_t layer = pass.first; layer < pass.end; ++layer)
                if (AddLayer(frame, layer, rank)) ++rank;
        }
    }

    void Flush() {
        for (std::vector<FrLayerModels*>& group : m_groups) {
            const uint32_t first = uint32_t(s_models.size());
            for (FrLayerModels* layer : group) {
                layer->listVersion = s_listVersion;
                layer->first = uint32_t(s_models.size());
                layer->count = layer->models.Count();
                s_models.insert(s_models.end(), layer->models.begin(), layer->models.end());
            }
            const uint32_t count = uint32_t(s_models.size()) - first;
            if (count) s_commands.push_back({.kind = Command::Kind::kModels, .first = first, .count = count});
            group.clear();
        }
    }

private:
    // Returns false if the rectangle is off the screen.
    bool SetViewport(const FrRect& rect) {
        const FrRect screen = IFrameGetScreen();
        const FrRect seen = {std::max(rect.x0, 0.0f), std::max(rect.y0, 0.0f), std::min(rect.x1, screen.x1),
                             std::min(rect.y1, screen.y1)};
        const bool isSeen = seen.x0 < seen.x1 && seen.y0 < seen.y1;
        if (!isSeen) return false;
        if (m_viewport == rect) return true;
        Flush();
        m_viewport = rect;
        s_commands.push_back(
            {.kind = Command::Kind::kViewport,
             .viewport = {seen.x0 / screen.x1, seen.y0 / screen.y1, seen.x1 / screen.x1, seen.y1 / screen.y1}});
        return true;
    }

    // Returns false if the layer is empty.
    bool AddLayer(FrameRecord& frame, uint32_t layer, uint32_t rank) {
        if (m_groups.size() <= rank) m_groups.resize(rank + 1);
        std::vector<FrLayerModels*>& group = m_groups[rank];
        const size_t before = group.size();
        FrLayerModels* backdrop = layer == kFrLayerFace ? IFrameModalBackdropGetModels(frame) : nullptr;
        if (backdrop) group.push_back(backdrop);
        if (layer < frame.layers.Count() && !frame.layers[layer].models.IsEmpty())
            group.push_back(&frame.layers[layer]);
        return group.size() > before;
    }

    std::vector<std::vector<FrLayerModels*>> m_groups;  // by rank: first the lowest layer of each frame
    std::optional<FrRect> m_viewport;
    uint32_t m_level = 0;
};

void BuildCommands() {
    ++s_listVersion;
    Builder builder;
    for (HFrame frame : IFrameCacheGetOrder()) builder.Add(IFrameGetRecord(frame));
    builder.Flush();
    GrModelListCache(s_models);
    s_drawings.resize(std::max(s_drawings.size(), s_commands.size()));
    for (GrKeptDrawing& drawing : s_drawings) drawing.hasSameList = false;
    s_areCommandsValid = true;
}

std::span<HGrModel> FindListed(const FrLayerModels& layer) {
    if (!s_areCommandsValid || layer.listVersion != s_listVersion) return {};
    return {&s_models[layer.first], layer.count};
}

void DrawModels(std::span<const HGrModel> models, GrKeptDrawing& drawing) {
    if (!s_hasChangedMeanwhile) return GrDeviceRenderOrRepeat(nullptr, models, drawing);
    std::vector<HGrModel> existing(models.begin(), models.end());
    std::erase(existing, nullptr);
    GrDeviceRenderModels(nullptr, existing);
}

void DrawCustom(HFrame frame, const FrRender& draw) {
    FrameRecord* record = IFrameFind(frame);
    if (record && !(record->state & kFrNoRender)) IFrameMsgSend(*record, kFrRender, &draw);
}

}  // namespace

void IFrameCacheInvalidateOrder() {
    s_isOrderValid = false;
    IFrameCacheDropCommands();
    IFrameMouseInvalidate();
}

void IFrameCacheDropCommands() {
    if (!s_areCommandsValid) return;
    if (s_isDrawing) {
        s_hasChangedMeanwhile = true;  // IFrameCacheDraw drops the commands at the end
        return;
    }
    s_hasChangedMeanwhile = false;
    std::erase(s_models, nullptr);
    GrModelListUncache(s_models);
    s_models.clear();
    s_commands.clear();
    s_areCommandsValid = false;
}

void IFrameCacheForgetModels(FrLayerModels& layer) {
    if (s_isDrawing) {
        GrDeviceFlush(nullptr);  // draws the pending models, because they may close now
        s_hasChangedMeanwhile = true;
    }
    const std::span<HGrModel> listed = FindListed(layer);
    GrModelListUncache(listed);
    std::ranges::fill(listed, nullptr);
}

// Keeps the drawing commands if the layer has as many models as before.
void IFrameCacheUseNewModels(FrLayerModels& layer) {
    const std::span<HGrModel> listed = FindListed(layer);
    if (listed.size() != layer.models.Count()) return IFrameCacheDropCommands();
    if (listed.empty()) return;
    std::ranges::copy(layer.models, listed.begin());
    GrModelListCache(listed);
    for (size_t i = 0; i < s_commands.size(); ++i) {
        const Command& command = s_commands[i];
        const bool drawsLayer = layer.first >= command.first && layer.first < command.first + command.count;
        if (drawsLayer) s_drawings[i].hasSameList = false;
    }
}

const std::vector<HFrame>& IFrameCacheGetOrder() {
    if (!s_isOrderValid) BuildOrder();
    return s_order;
}

uint32_t IFrameCacheGetDrawLevel(const FrameRecord& frame) {
    IFrameCacheGetOrder();  // updates the draw levels if they are out of date
    return frame.drawLevel;
}

void IFrameCacheDraw(float seconds) {
    if (!s_areCommandsValid) BuildCommands();
    s_isDrawing = true;
    GrRect viewport = {0, 0, 1, 1};
    for (size_t i = 0; i < s_commands.size(); ++i) {
        const Command command = s_commands[i];
        switch (command.kind) {
            case Command::Kind::kModels: DrawModels({&s_models[command.first], command.count}, s_drawings[i]); break;
            case Command::Kind::kCustom: DrawCustom(command.frame, {seconds, viewport}); break;
            case Command::Kind::kViewport:
                viewport = command.viewport;
                GrDeviceSetViewport(nullptr, viewport);
                break;
        }
    }
    s_isDrawing = false;
    if (s_hasChangedMeanwhile) IFrameCacheDropCommands();
    GrDeviceSetViewport(nullptr, {0, 0, 1, 1});
}

void FrameRenderCacheEnable(bool on) {
    const bool wasActive = FrameRenderCacheIsActive();
    s_enableBalance += on ? 1 : -1;
    if (FrameRenderCacheIsActive() != wasActive) IFrameCacheInvalidateOrder();
}

bool FrameRenderCacheIsActive() { return s_enableBalance >= 0; }
