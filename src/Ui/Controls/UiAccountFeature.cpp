#include "Ui/Controls/UiAccountFeature.h"

#include "Client/Account/AcctCli.h"
#include "Const/ConstAccount.h"

namespace {

struct Kind {
    uint32_t feature;
    uint32_t alike;  // a second feature of this kind; the same as `feature` if there is none
};
// The account service numbers the features. ConstAccountGetFeatureText has their names.
constexpr Kind kKinds[kUiAccountFeatureKinds] = {{5, 5}, {36, 36}, {4, 4}, {2, 44}, {3, 45}};

const Kind& Get(uint32_t kind) {
    EdCheck(kind < kUiAccountFeatureKinds);
    return kKinds[kind];
}

}  // namespace

TextId UiAccountFeatureGetName(uint32_t kind) { return ConstAccountGetFeatureText(Get(kind).feature); }

uint32_t UiAccountFeatureGetCount(uint32_t kind) {
    const auto [feature, alike] = Get(kind);
    return AcctCliFeatureGetFree(feature) + (alike == feature ? 0 : AcctCliFeatureGetFree(alike));
}

uint32_t UiAccountFeatureKindOf(uint32_t feature) {
    auto hasFeature = [=](const Kind& kind) { return kind.feature == feature || kind.alike == feature; };
    return uint32_t(std::ranges::find_if(kKinds, hasFeature) - kKinds);
}
