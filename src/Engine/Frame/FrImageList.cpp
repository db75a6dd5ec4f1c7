// Image lists (FrContent.h).
#include <algorithm>
#include <bit>
#include <vector>

#include "Engine/Frame/FrContent.h"
#include "Engine/Frame/FrModel.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrTexture.h"

namespace {

constexpr uint32_t kTextureFlags = kGrTextureIsWritable | kGrTextureHasFullDetail | kGrTextureHasOneLevel;
constexpr uint32_t kMaxPageSide = 512;

// Rounds up to a size that textures can have: a power of two, and at least 4.
uint32_t ToTextureSide(uint32_t side) { return std::max(4u, std::bit_ceil(side)); }

// Finds an image in a texture. The coordinates run between the centres of the outermost pixels, so that no neighbouring
// image shows.
FrTextureArea ToFractions(ImgSize texture, ImgPoint corner, ImgSize cell) {
    const float width = float(texture.width), height = float(texture.height);
    return {{float(cell.width - 1) / width, float(cell.height - 1) / height},
            {(float(corner.x) + 0.5f) / width, (float(corner.y) + 0.5f) / height}};
}

void Blit(HGrTexture to, ImgPoint place, HGrTexture from, const ImgRect& rect, uint32_t mode, uint32_t level = 0) {
    GrTextureBlt(to, place, from, rect, level, mode & kFrImageBlend ? kImgBltBlend : 0u);
}

// Cells are numbered consecutively across all pages. Each page has a texture for every stage, created when it is first
// needed.
class ImageList : public HandleObject {
public:
    ImageList(const FrImageLook& look, ImgSize cell, ImgSize page) : m_cell(cell), m_page(page) {
        EdCheck(cell.width && cell.height && cell.width <= page.width && cell.height <= page.height);
        AddStage(look);
    }
    ~ImageList() override {
        for (Stage& stage : m_stages)
            for (HGrTexture texture : stage.pages) HandleCloseSafe(texture);
        for (HGrMaterial material : m_materials) HandleCloseSafe(material);
    }

    void AddStage(const FrImageLook& look) {
        EdCheck(m_stages.size() < 2);
        m_stages.push_back({look, {}});
        ForgetMaterials();
    }
    void SetMaterial(uint32_t flags, uint32_t sortOrder) {
        m_materialFlags = kFrMaterialFlags | flags;
        m_sortOrder = sortOrder;
        ForgetMaterials();
    }
    void Load(const char16_t* name, uint32_t imageCount) {
        m_stages[0].pages.push_back(GrTextureLoad(name, kTextureFlags));
        m_next = imageCount;
    }

    ImgSize Cell() const { return m_cell; }
    uint32_t StageCount() const { return uint32_t(m_stages.size()); }

    uint32_t AllocIndex() {
        if (m_free.empty()) return m_next++;
        const uint32_t index = m_free.back();
        m_free.pop_back();
        return index;
    }
    void FreeIndex(uint32_t index) {
        Check(index);
        m_free.push_back(index);
    }

    struct Place {
        uint32_t page;
        ImgPoint corner;
    };
    Place Find(uint32_t index) const {
        Check(index);
        const uint32_t columns = m_page.width / m_cell.width, cells = columns * (m_page.height / m_cell.height);
        const uint32_t cell = index % cells;
        return {index / cells, {cell % columns * m_cell.width, cell / columns * m_cell.height}};
    }
    ImgRect CellAt(ImgPoint corner) const {
        return {corner.x, corner.y, corner.x + m_cell.width, corner.y + m_cell.height};
    }
    HGrTexture GetPage(uint32_t stageIndex, uint32_t page) {
        EdCheck(stageIndex < m_stages.size());
        Stage& stage = m_stages[stageIndex];
        if (stage.pages.size() <= page) stage.pages.resize(page + 1);
        if (!stage.pages[page]) {
            stage.pages[page] = GrTextureCreateEmpty(stage.look.format, m_page, 0, kTextureFlags);
            ForgetMaterial(page);
        }
        return stage.pages[page];
    }

    HGrMaterial GetMaterial(uint32_t page) {
        if (m_materials.size() <= page) m_materials.resize(page + 1);
        if (!m_materials[page]) {
            const bool hasTexture = std::ranges::any_of(m_stages, [&](const Stage& stage) { return stage.Has(page); });
            if (!hasTexture) GetPage(0, page);  // creates the texture
            std::vector<GrMaterialStage> stages;
            for (const Stage& stage : m_stages)
                if (stage.Has(page))
                    stages.push_back({.texture = stage.pages[page],
                                      .op = stage.look.op,
                                      .flags = stage.look.flags | kFrStageClamps});
            m_materials[page] = GrMaterialCreate(stages, m_materialFlags, m_sortOrder);
        }
        return HandleDuplicate(m_materials[page]);
    }
    FrTextureArea GetFractions(ImgPoint corner) const { return ToFractions(m_page, corner, m_cell); }

private:
    struct Stage {
        bool Has(uint32_t page) const { return page < pages.size() && pages[page]; }
        FrImageLook look;
        std::vector<HGrTexture> pages;  // null: not needed yet
    };

    void Check(uint32_t index) const { EdCheck(index < m_next && !std::ranges::count(m_free, index)); }
    void ForgetMaterial(uint32_t page) {
        if (page < m_materials.size()) HandleCloseSafe(std::exchange(m_materials[page], nullptr));
    }
    void ForgetMaterials() {
        for (uint32_t page = 0; page < m_materials.size(); ++page) ForgetMaterial(page);
    }

    ImgSize m_cell, m_page;
    std::vector<Stage> m_stages;
    std::vector<HGrMaterial> m_materials;  // by page
    uint32_t m_materialFlags = kFrMaterialFlags;
    uint32_t m_sortOrder = 0;
    uint32_t m_next = 0;
    std::vector<uint32_t> m_free;
};

HFrameImageList Wrap(ImageList* list) { return HandleCreate<HFrameImageList>(list, "HFrameImageList", 0); }

// Image lists have no access key (0), so the cast checks the object's type.
ImageList& Get(HFrameImageList handle) {
    auto* list = dynamic_cast<ImageList*>(HandleGetObject(handle, 0));
    EdCheck(list != nullptr);
    return *list;
}

}  // namespace

HFrameImageList FrameImageListCreate(const FrImageLook& look, ImgSize cell) {
    return Wrap(new ImageList(
        look, cell,
        {std::min(ToTextureSide(cell.width), kMaxPageSide), std::min(ToTextureSide(cell.height), kMaxPageSide)}));
}

HFrameImageList FrameImageListLoad(const FrImageLook& look, ImgSize cell, ImgSize textureSize, const char16_t* name,
                                   uint32_t imageCount) {
    EdCheck(name != nullptr);
    auto* list = new ImageList(look, cell, textureSize);
    list->Load(name, imageCount);
    return Wrap(list);
}

void FrameImageListAdd(HFrameImageList list, const FrImageLook& look) { Get(list).AddStage(look); }

void FrameImageListUpdate(HFrameImageList list, uint32_t materialFlags, uint32_t sortOrder) {
    Get(list).SetMaterial(materialFlags, sortOrder);
}

Vec2 FrameImageListGetCellSize(HFrameImageList list) {
    const ImgSize cell = Get(list).Cell();
    return {float(cell.width), float(cell.height)};
}

uint32_t FrameImageListAllocIndex(HFrameImageList list) { return Get(list).AllocIndex(); }
void FrameImageListFreeIndex(HFrameImageList list, uint32_t index) { Get(list).FreeIndex(index); }

void FrameImageListSetImage(HFrameImageList list, uint32_t index, HGrTexture source, ImgPoint place, uint32_t mode,
                            uint32_t level) {
    FrameImageListSetImageEx(list, index, {0, 0}, source, Get(list).CellAt(place), mode, level);
}

void FrameImageListSetImageEx(HFrameImageList handle, uint32_t index, ImgPoint offset, HGrTexture source,
                              const ImgRect& rect, uint32_t mode, uint32_t level) {
    ImageList& list = Get(handle);
    const ImageList::Place place = list.Find(index);
    const ImgSize cell = list.Cell();
    EdCheck(offset.x + rect.right - rect.left <= cell.width && offset.y + rect.bottom - rect.top <= cell.height);
    const uint32_t stage = mode & kFrImageSecondStage ? 1 : 0;
    Blit(list.GetPage(stage, place.page), {place.corner.x + offset.x, place.corner.y + offset.y}, source, rect, mode,
         level);
}

void FrameImageListCopyImage(HFrameImageList handle, uint32_t index, HFrameImageList fromHandle, uint32_t fromIndex,
                             uint32_t mode) {
    ImageList& from = Get(fromHandle);
    EdCheck(Get(handle).Cell() == from.Cell());
    const ImageList::Place place = from.Find(fromIndex);
    FrameImageListSetImage(handle, index, from.GetPage(0, place.page), place.corner, mode);
}

HGrMaterial FrameImageListGetImage(HFrameImageList handle, uint32_t index, FrTextureArea& area) {
    ImageList& list = Get(handle);
    const ImageList::Place found = list.Find(index);
    area = list.GetFractions(found.corner);
    return list.GetMaterial(found.page);
}

HGrTexture FrameImageListGetImageRect(HFrameImageList handle, uint32_t index, FrTextureArea& area) {
    ImageList& list = Get(handle);
    const ImageList::Place found = list.Find(index);
    const ImgSize cell = list.Cell(), size = {ToTextureSide(cell.width), ToTextureSide(cell.height)};
    HGrTexture texture = GrTextureCreateEmpty(kImgArgb8888, size, 0, kTextureFlags);
    for (uint32_t stage = 0; stage < list.StageCount(); ++stage) {
        const uint32_t mode = stage == 0 ? 0u : uint32_t(kFrImageBlend);  // the second stage goes over the first
        Blit(texture, {0, 0}, list.GetPage(stage, found.page), list.CellAt(found.corner), mode);
    }
    area = ToFractions(size, {0, 0}, cell);
    return texture;
}
