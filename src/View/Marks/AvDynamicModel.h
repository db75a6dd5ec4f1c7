// A model whose vertices the program computes itself, in world coordinates.
#pragma once

#include "Base/rtl/Owned.h"
#include "Engine/Graphics/GrDynaset.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTrans.h"

struct AvDynamicModel {
    static constexpr uint32_t kTransformSlot = 0;

    AvDynamicModel(GrFvf format, HGrMaterial material) : dynaset(GrDynasetCreate(format, kTransformSlot)) {
        constexpr uint32_t kStatsLayer = 2;  // only for statistics
        const GrModelPartDesc part = {dynaset.Get(), material};
        model.Reset(GrModelCreate({&part, 1}));
        GrModelSetLayer(model, kStatsLayer);
        GrTransPush(kGrStackWorld);
        GrTransLoadIdentity(kGrStackWorld);
        GrModelSetTransform(model, kTransformSlot);
        GrTransPop(kGrStackWorld);
    }

    Owned<HGrDynaset> dynaset;
    Owned<HGrModel> model;
};
