#include "Engine/Graphics/GrTextureSheet.h"

// A rectangle, which may be divided into smaller ones: its children.
struct GrRectPacker::Node {
    Node* parent;
    ImgRect rect;
    std::unique_ptr<Node> children[2] = {};
    bool isUsed = false;

    uint32_t Width() const { return rect.right - rect.left; }
    uint32_t Height() const { return rect.bottom - rect.top; }
    bool IsFree() const { return !isUsed && !children[0]; }
};

namespace {

constexpr uint32_t kSheetKey = HandleKey("grts");

using Node = GrRectPacker::Node;

// Splits a free node for a picture. An area is first divided into a strip of the picture's height and the rest, and
// then the strip into the picture's place and the rest.
void Divide(Node& node, ImgSize size) {
    ImgRect first = node.rect, second = node.rect;
    bool isStrip = node.parent && node.parent->children[0].get() == &node;
    bool hasRoomBeside = size.width != node.Width(), hasRoomBelow = size.height != node.Height();
    if (hasRoomBelow && !(isStrip && hasRoomBeside))
        first.bottom = second.top = node.rect.top + size.height;
    else
        first.right = second.left = node.rect.left + size.width;
    node.children[0].reset(new Node{&node, first});
    node.children[1].reset(new Node{&node, second});
}

Node* Insert(Node& node, ImgSize size) {
    if (node.isUsed || size.width > node.Width() || size.height > node.Height()) return nullptr;
    if (node.IsFree()) {
        if (size == ImgSize{node.Width(), node.Height()}) return &node;
        Divide(node, size);
    }
    Node *first = node.children[0].get(), *second = node.children[1].get();
    if (size.height != first->Height()) std::swap(first, second);  // prefers a strip of exactly this height
    Node* found = Insert(*first, size);
    return found ? found : Insert(*second, size);
}

// Joins the parts of each rectangle around `node` that is free again.
void JoinFrom(Node* node) {
    while ((node = node->parent) && node->children[0]->IsFree() && node->children[1]->IsFree())
        for (auto& child : node->children) child = nullptr;
}

// A texture object for a part of a sheet.
class SheetTexture : public CIGrTexture {
public:
    SheetTexture(GrRef<CIGrTextureData> data, std::shared_ptr<GrRectPacker> packer, Node* node)
        : CIGrTexture(std::move(data)), m_packer(std::move(packer)), m_node(node) {}
    ~SheetTexture() override { m_packer->Free(m_node); }

private:
    std::shared_ptr<GrRectPacker> m_packer;
    Node* m_node;
};

GrTextureSheet& SheetOf(HGrTextureSheet sheet) {
    auto* object = HandleGet<GrTextureSheet>(sheet, kSheetKey);
    EdCheck(object);
    return *object;
}

}  // namespace

GrRectPacker::GrRectPacker(ImgSize size)
    : m_root(new Node{nullptr, {0, 0, size.width, size.height}}),
      m_area(size.width * size.height),
      m_freeArea(m_area) {}
GrRectPacker::~GrRectPacker() = default;

GrRectPacker::Node* GrRectPacker::Alloc(ImgSize size) {
    Node* node = size.width * size.height <= m_freeArea ? Insert(*m_root, size) : nullptr;
    if (!node) return nullptr;
    node->isUsed = true;
    m_freeArea -= size.width * size.height;
    return node;
}

void GrRectPacker::Free(Node* node) {
    EdCheck(node->isUsed);
    node->isUsed = false;
    m_freeArea += node->Width() * node->Height();
    JoinFrom(node);
}

bool GrRectPacker::CanFit(ImgSize size) {
    uint32_t area = size.width * size.height;
    if (area > m_freeArea) return false;
    if (area >= m_area / 4) return true;  // for large pictures, doesn't check the shape of the free area
    Node* node = Insert(*m_root, size);
    if (node) JoinFrom(node);  // nothing stays there, so this undoes the division
    return node;
}

GrTextureSheet::GrTextureSheet(ImgSize size, ImgFormat format, uint32_t textureFlags)
    : m_packer(std::make_shared<GrRectPacker>(size)) {
    GrRef data(new CIGrTextureData(GrTextureKind::kFlat, textureFlags | kGrTextureIsWritable));
    data->SetLayout(format, size, 0);
    m_texture = GrRef(new CIGrTexture(data));
}

GrRef<CIGrTexture> GrTextureSheet::Alloc(ImgSize size, ImgRect& rect) {
    Node* node = m_packer->Alloc(size);
    if (!node) return {};
    rect = node->rect;
    return GrRef<CIGrTexture>(new SheetTexture(GrRef(&m_texture->Data()), m_packer, node));
}

GrRef<CIGrTexture> GrTextureSheet::AllocImage(const ImgView& picture, ImgSize size, ImgRect& rect) {
    GrRef<CIGrTexture> texture = Alloc(size, rect);
    if (texture) texture->Data().Draw({rect.left, rect.top}, picture, {0, 0, size.width, size.height});
    return texture;
}

// The device draws the pictures of this kind of sheet.
HGrTextureSheet GrTextureSheetCreate(ImgSize size) {
    return HandleCreate<HGrTextureSheet>(new GrTextureSheet(size, kImgArgb8888, kGrTextureIsTarget), "HGrTextureSheet",
                                         kSheetKey);
}

HGrTexture GrTextureSheetAlloc(HGrTextureSheet sheet, ImgSize size, ImgRect& rect) {
    GrRef<CIGrTexture> texture = SheetOf(sheet).Alloc(size, rect);
    return texture ? GrTextureToHandle(texture) : nullptr;
}

bool GrTextureSheetCanFit(HGrTextureSheet sheet, ImgSize size) { return SheetOf(sheet).Packer().CanFit(size); }
bool GrTextureSheetIsFull(HGrTextureSheet sheet) { return !SheetOf(sheet).Packer().FreeArea(); }
HGrTexture GrTextureSheetGetTexture(HGrTextureSheet sheet) { return GrTextureToHandle(SheetOf(sheet).Texture()); }
