// A model whose vertices the program computes itself, in world coordinates.
#pragma once

#include "Base/rtl/Owned.h"
#include "Engine/Graphics/GrDynaset.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTrans.h"

struct AvDynamicModel {
    AvDynamicModel(GrFvf format, HGrMaterial material) : dynaset(GrDynasetCreate(format, 0)) {
        constexpr uint32_t kLayer = 2;
        const GrModelPartDesc part = {dynaset.Get(), material};
        model.Reset(GrModelCreate({&part, 1}));
        GrModelSetLayer(model, kLayer);
        GrTransPush(kGrStackWorld);
        GrTransLoadIdentity(kGrStackWorld);
        GrModelSetTransform(model, 0);
        GrTransPop(kGrStackWorld);
    }

    Owned<HGrDynaset> dynaset;
    Owned<HGrModel> model;
};
