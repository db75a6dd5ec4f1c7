// The next shape of a combined model, made bit by bit while nobody sees it.
//
//     while (ahead.Prepare(model, files)) co_await nextFrame;
//     ModelCombineFileIds(model, files);  // which has little left to do
//     ahead = {};
#pragma once

#include <memory>

#include "Engine/Model/Model.h"

struct ModelFileAnim;
struct ModelFileGeometry;

class ModelAhead {
public:
    // Loads one file, say. False: nothing is left that could be done ahead.
    bool Prepare(HModel model, std::span<const uint32_t> files);

private:
    std::vector<std::shared_ptr<ModelFileGeometry>> m_pieces;
    std::shared_ptr<ModelFileAnim> m_anim;  // of the body that they make
    std::shared_ptr<ModelFileGeometry> m_geometry;

    bool LoadAnother(std::span<const std::u16string> names);
};
