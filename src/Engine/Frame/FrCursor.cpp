// The cursor's picture, and the frame that follows the pointer (FrMouse.h).
#include <string>
#include <string_view>
#include <unordered_map>

#include "Engine/Frame/FrIntern.h"
#include "Engine/Frame/FrMouse.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrTexture.h"

namespace {

constexpr uint32_t kTextureFlags = kGrTextureIsWritable | kGrTextureIsCursor;

struct Picture {
    HGrTexture texture = nullptr;
    FrHotSpot hotSpot;
};
Picture s_standard[kFrCursorCount];
std::unordered_map<HFrame, Picture> s_own;                // by frame
std::unordered_map<std::u16string, HGrTexture> s_images;  // by name

HFrame s_frame = 0;                   // the frame under the cursor
uint32_t s_default = kFrCursorArrow;  // shows outside the frames' contents, such as on their borders
int32_t s_showBalance = 0;            // FrameCursorShow(true) less FrameCursorShow(false); below 0: hidden
bool s_isDirty = true;                // the device still shows the old picture
Vec2 s_pointer{};                     // in fractions of the window
Vec2 s_followerHotSpot{};

// Draws the default arrow: white with a black outline, its tip at the upper left.
HGrTexture MakeArrow() {
    static constexpr std::string_view kRows[] = {
        "#",        "##",        "#.#",        "#..#",        "#...#",        "#....#",       "#.....#",
        "#......#", "#.......#", "#........#", "#.........#", "#..........#", "#......#####", "#...#..#",
        "#..##..#", "#.#  #..#", "##   #..#",  "#     #..#",  "      #..#",   "       #..#",  "        ##"};
    constexpr uint32_t kSide = 32;
    ImgPicture picture(kImgArgb8888, {kSide, kSide}, 1);
    picture.ZeroPixels();
    auto* row = reinterpret_cast<GrArgb*>(picture.levels[0]);
    for (std::string_view text : kRows) {
        for (size_t x = 0; x < text.size(); ++x) row[x] = text[x] == '#' ? 0xFF000000 : text[x] == '.' ? 0xFFFFFFFF : 0;
        row += kSide;
    }
    return GrTextureCreate(std::move(picture), kTextureFlags);
}

Picture& GetStandard(uint32_t index) {
    EdCheck(index < kFrCursorCount);
    Picture& picture = s_standard[index];
    if (!picture.texture) picture.texture = MakeArrow();
    return picture;
}

HGrTexture GetImage(const char16_t* name) {
    EdCheck(name != nullptr);
    HGrTexture& texture = s_images[name];
    if (!texture) texture = GrTextureLoad(name, kTextureFlags);
    return texture;
}

const Picture& GetDisplayed() {
    if (auto own = s_own.find(s_frame); own != s_own.end()) return own->second;
    return GetStandard(s_frame ? uint32_t(kFrCursorArrow) : s_default);
}

// Gives `picture` a texture of its own, because FrameAddCursorTexture draws into it.
void SetPicture(Picture& picture, HGrTexture texture, FrHotSpot hotSpot) {
    HGrTexture old = std::exchange(picture.texture, GrTextureDuplicate(texture));
    HandleCloseSafe(old);
    picture.hotSpot = hotSpot;
    s_isDirty = true;
}

Picture& GetOwn(HFrame frame) {
    EdCheck(FrameIsValid(frame));
    return s_own[frame];
}

void RemoveOwn(HFrame frame) {
    auto own = s_own.find(frame);
    if (own == s_own.end()) return;
    HandleCloseSafe(own->second.texture);
    s_own.erase(own);
    s_isDirty = true;
}

Vec2 GetFollowerPlace() {
    const FrRect screen = IFrameGetScreen();
    return s_pointer * Vec2{screen.x1, screen.y1} - s_followerHotSpot;
}

}  // namespace

void IFrameCursorSelect(HFrame frame) {
    if (frame != s_frame) s_isDirty = true;
    s_frame = frame;
}

void IFrameCursorSetDefault(uint32_t index) {
    EdCheck(index < kFrCursorCount);
    if (index != s_default) s_isDirty = true;
    s_default = index;
}

void IFrameCursorMoveFollower(Vec2 pointer) {
    s_pointer = pointer;
    if (HFrame follower = FrameGetChild(kFrRoot, kFrFollowerId)) FrameMove(follower, GetFollowerPlace());
}

void IFrameCursorApply() {
    if (!s_isDirty || s_showBalance < 0) return;
    const Picture& picture = GetDisplayed();
    GrDeviceSetCursor(nullptr, picture.texture, int32_t(picture.hotSpot.x), int32_t(picture.hotSpot.y));
    s_isDirty = false;
}

void IFrameCursorRelease(FrameRecord& frame) {
    RemoveOwn(frame.handle);
    if (s_frame == frame.handle) IFrameCursorSelect(0);
}

void IFrameCursorFreePictures() {
    for (Picture& picture : s_standard) HandleCloseSafe(std::exchange(picture, {}).texture);
    for (auto& [name, texture] : s_images) HandleClose(texture);
    s_images.clear();
    s_isDirty = true;
}

void FrameCursorDefine(FrCursorIndex index, const char16_t* imageName, FrHotSpot hotSpot) {
    SetPicture(GetStandard(index), GetImage(imageName), hotSpot);
}

void FrameSetCursor(HFrame frame, FrCursorIndex index) {
    const Picture& standard = GetStandard(index);
    SetPicture(GetOwn(frame), standard.texture, standard.hotSpot);
}

void FrameSetCursorImage(HFrame frame, const char16_t* imageName, FrHotSpot hotSpot) {
    SetPicture(GetOwn(frame), GetImage(imageName), hotSpot);
}

void FrameAddCursorImage(HFrame frame, const char16_t* imageName) { FrameAddCursorTexture(frame, GetImage(imageName)); }

void FrameAddCursorTexture(HFrame frame, HGrTexture texture) {
    EdCheck(texture != nullptr);
    Picture& own = GetOwn(frame);
    if (!own.texture) FrameSetCursor(frame, kFrCursorArrow);
    GrTextureBltAll(own.texture, {0, 0}, texture, kImgBltBlend);
    s_isDirty = true;
}

void FrameClearCursor(HFrame frame) {
    EdCheck(FrameIsValid(frame));
    RemoveOwn(frame);
}

void FrameCursorShow(bool show) {
    const bool wasShown = s_showBalance >= 0;
    s_showBalance += show ? 1 : -1;
    if (show && !wasShown) s_isDirty = true;
    if (!show && wasShown) GrDeviceSetCursor(nullptr, nullptr, 0, 0);
}

HFrame FrameCursorAttach(uint32_t style, FrameProc proc, UserWord createParam, Vec2 size, Vec2 hotSpot) {
    EdCheck(proc && !FrameGetChild(kFrRoot, kFrFollowerId));
    const HFrame follower = FrameCreate(kFrRoot, style | kFrTopLevel, kFrFollowerId, proc, createParam);
    s_followerHotSpot = hotSpot;
    if (!FrameIsValid(follower)) return follower;
    FrameIgnoreMouse(follower);
    FrameSetRect(follower, GetFollowerPlace(), size);
    return follower;
}

void FrameCursorDetach() {
    if (HFrame follower = FrameGetChild(kFrRoot, kFrFollowerId)) FrameClose(follower);
}
