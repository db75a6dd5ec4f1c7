// Prepares a new body for a combined model, step by step, before it is shown.
//
//     while (ahead.DoNextStep(model, files)) co_await nextFrame;
//     ModelCombineFileIds(model, files);  // has little left to do
//     ahead = {};
#pragma once

#include <memory>

#include "Engine/Model/Model.h"

struct ModelFileAnim;
struct ModelFileGeometry;

class ModelAhead {
public:
    // Does one step, such as loading a file. Returns false if there is nothing left to prepare.
    bool DoNextStep(HModel model, std::span<const uint32_t> files);

private:
    std::vector<std::shared_ptr<ModelFileGeometry>> m_pieces;
    std::shared_ptr<ModelFileAnim> m_anim;  // combined from m_pieces, like m_geometry
    std::shared_ptr<ModelFileGeometry> m_geometry;

    // Loads pieces until one of them had to be read from its file. Returns false if all pieces are loaded.
    bool LoadNextPiece(std::span<const std::u16string> names);
};
