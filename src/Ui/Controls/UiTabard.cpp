#include "Ui/Controls/UiTabard.h"

#include <algorithm>
#include <memory>
#include <optional>

#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTrans.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWindow.h"
#include "View/Composite/Cps.h"

namespace {

struct CapeKey {
    uint32_t team;
    uint32_t style;
    std::optional<GuildCape> cape;
    bool operator==(const CapeKey&) const = default;
};

// Each cape is painted once, however many controls show it.
class CapePicture {
public:
    static std::shared_ptr<CapePicture> Acquire(const CapeKey& key) {
        static std::vector<std::weak_ptr<CapePicture>> s_all;
        std::erase_if(s_all, [](const auto& known) { return known.expired(); });
        for (const auto& known : s_all)
            if (known.lock()->m_key == key) return known.lock();
        const auto picture = std::make_shared<CapePicture>(key);
        s_all.push_back(picture);
        return picture;
    }
    explicit CapePicture(const CapeKey& key) : m_key(key) {}

    HGrMaterial GetMaterial() {
        constexpr uint32_t kFoldsFile = 107270;
        if (m_material) return m_material;
        const CpsSizeClass size = m_key.style & kUiTabardIsFine ? kCpsFullSize : kCpsHalfSize;
        const Owned cape(CpsCreateEmblemTexture(size));
        CpsApplyTexture(cape, size, m_key.team, m_key.cape ? &*m_key.cape : nullptr);
        GrTextureUnpack(cape, kImgUnpackLower);  // a cape is opaque where its alpha is at least 128
        const bool hasFolds = m_key.style & kUiTabardHasFolds;
        const Owned folds(hasFolds ? GrTextureLoad(FileIdToName(kFoldsFile), kGrTextureHasFullDetail) : nullptr);
        const GrMaterialStage stages[] = {{cape, kGrBlendByAlpha, kGrStageHasTransform},
                                          {folds, kGrBlendModulate, kGrStageHasTransform}};
        m_material.Reset(GrMaterialCreate({stages, hasFolds ? 2u : 1u}, kFrMaterialFlags));
        return m_material;
    }

private:
    CapeKey m_key;
    Owned<HGrMaterial> m_material;
};

class Tabard : public UiWindow {
    void OnCreate(UserWord record) override {
        FrameIgnoreMouse(Frame());
        if (FrameGetStyle(Frame(), kUiTabardIsOwn)) {
            Listen(kGuildCapeChanged, &Tabard::ShowOwn);
            ShowOwn();
        } else if (record) {
            Show(*reinterpret_cast<const UiTabard*>(record));
        }
    }
    void OnDestroy() override { m_picture.reset(); }  // this object may outlive its frame
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == UiTabardSet) Show(UiTabardSet.Read(data));
        return true;
    }

    void ShowOwn() {
        constexpr uint32_t kOwnGuild = 0;
        if (const GuildCape* cape = GuCliGuildGetCape(kOwnGuild)) Show({0, cape});
    }
    void Show(const UiTabard& shown) {
        const CapeKey key = {shown.team, FrameGetStyle(Frame(), kUiTabardIsFine | kUiTabardHasFolds),
                             shown.cape ? std::optional(*shown.cape) : std::nullopt};
        m_picture = shown.team || shown.cape ? CapePicture::Acquire(key) : nullptr;
        FrameContentClear(Frame());
    }

    // Turns the picture upright, because the cape lies on its side in the texture.
    void OnPaint(const FrPaint& paint) override {
        if (!m_picture || !paint.Wants(kFrLayerImage)) return;
        const float width = std::min(paint.width, paint.height / 2);
        const Vec2 corner = {(paint.width - width) / 2, paint.height / 2 - width};
        const HGrModel model =
            FrameContentAddQuad(Frame(), {corner.x, corner.y, corner.x + width, corner.y + 2 * width},
                                m_picture->GetMaterial(), {1, 1}, {0, 0}, kFrLayerImage);
        if (!model) return;
        GrTransLoadIdentity(kGrStackTexture);
        GrTransMultiplyMatrix(kGrStackTexture, {{0, -1, 0, 0}, {1, 0, 0, 0}, {0, 0, 1, 0}});
        GrModelCaptureTransform(model, 0);
    }
    void OnMeasure(const FrMeasure& measure) override {
        const float width = std::min({measure.width, measure.height / 2, 64.0f});
        *measure.wanted = {width, 2 * width};
    }

    std::shared_ptr<CapePicture> m_picture;
};

}  // namespace

UserWord UiTabardProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Tabard>(msg, data, result); }
