#include "Engine/Dx/DxPerfHud.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <string>

#include "Base/rtl/Assign.h"
#include "Base/rtl/Str.h"
#include "Engine/Dx/DxDev.h"
#include "Host/HostFont.h"

namespace {

constexpr GrArgb kWhite = 0xFFFFFFFF, kGridColor = 0xFF7F7F7F, kOffColor = 0xFFC0C0C0;
constexpr uint32_t kLineHeight = 16, kTextWidth = 128, kToggleHeight = 20;
constexpr uint32_t kMargin = 4, kValuesWidth = 64, kPanelWidth = 120;
constexpr uint32_t kRoomOnRight = kValuesWidth + kPanelWidth + kMargin;
constexpr uint32_t kPointDistance = 2;
constexpr uint32_t kSmallestWidth = kMargin + 2 * kPointDistance + kRoomOnRight;  // of a picture with a graph
constexpr uint32_t kMostToggles = 32;

struct LineVertex {
    float x, y, z, rhw;
    GrArgb color;
};
struct TextVertex {
    float x, y, z, rhw;
    GrArgb color;
    float u, v;
};

std::string Narrow(std::u16string_view text) {
    char narrow[256];
    StrToAnsi(narrow, std::u16string(text).c_str(), sizeof narrow);
    return narrow;
}

// Lines of text in a texture, and the places where they are shown.
class TextBlock {
public:
    void Create(IDirect3DDevice& device, const std::vector<std::string>& lines) {
        m_height = std::bit_ceil(kLineHeight * uint32_t(lines.size()));
        std::vector<uint32_t> pixels(kTextWidth * m_height);
        const HostSurface surface = {pixels.data(), int32_t(kTextWidth), int32_t(m_height), int32_t(kTextWidth)};
        HostFont* font = HostFontOpen(HostFontFamily::kSans, HostFontWeight::kRegular, 12);
        for (uint32_t i = 0; i < lines.size(); ++i) {
            const HostRect line = {0, int32_t(i * kLineHeight), int32_t(kTextWidth), int32_t(kLineHeight)};
            HostFontDraw(font, surface, line, 0, line.y, kWhite, lines[i]);
        }
        HostFontClose(font);

        IDirect3DTexture* made = nullptr;
        if (D3DFailed(device.CreateTexture(kTextWidth, m_height, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, made))) return;
        m_texture.reset(made);
        D3DLockedRect locked;
        if (D3DFailed(made->LockRect(0, 0, locked, 0))) return;
        for (uint32_t y = 0; y < m_height; ++y) {
            auto* row = reinterpret_cast<uint32_t*>(locked.bits + ptrdiff_t(y) * locked.pitch);
            // The text was drawn in white on black. Its brightness becomes the alpha of white pixels.
            for (uint32_t x = 0; x < kTextWidth; ++x) row[x] = pixels[y * kTextWidth + x] << 24 | 0xFFFFFF;
        }
        made->UnlockRect(0, 0);
    }
    void Clear() { m_vertices.clear(); }
    void Place(uint32_t line, float x, float y, GrArgb color) {
        const float top = float(kLineHeight * line) / float(m_height);
        const float bottom = float(kLineHeight * (line + 1)) / float(m_height);
        const TextVertex corners[] = {{x, y, 0, 1, color, 0, top},
                                      {x + kTextWidth, y, 0, 1, color, 1, top},
                                      {x, y + kLineHeight, 0, 1, color, 0, bottom},
                                      {x + kTextWidth, y + kLineHeight, 0, 1, color, 1, bottom}};
        for (int corner : {0, 1, 2, 2, 1, 3}) m_vertices.push_back(corners[corner]);
    }
    void Draw(IDirect3DDevice& device) const {
        if (!m_texture || m_vertices.empty()) return;
        device.SetTexture(0, m_texture.get());
        device.DrawPrimitiveUP(D3DPT_TRIANGLELIST, uint32_t(m_vertices.size() / 3), m_vertices.data(),
                               sizeof(TextVertex));
    }

private:
    D3DPtr<IDirect3DTexture> m_texture;
    uint32_t m_height = 0;
    std::vector<TextVertex> m_vertices;
};

}  // namespace

class DxPerfGraph {
public:
    DxPerfGraph(IDirect3DDevice& device, const GrPerfGraphInfo& info)
        : m_min(info.min),
          m_max(info.max),
          m_colors(info.seriesColors.begin(), info.seriesColors.end()),
          m_toggleCount(uint32_t(info.toggleNames.size())),
          m_toggles(info.toggles),
          m_series(info.seriesNames.size()) {
        auto create = [&](TextBlock& block, std::span<const std::u16string> names) {
            std::vector<std::string> lines;
            for (const std::u16string& name : names) lines.push_back(Narrow(name));
            if (!lines.empty()) block.Create(device, lines);
        };
        m_titles.Create(device, {Narrow(info.title), "Legend", "Toggles"});
        create(m_names, info.seriesNames);
        create(m_toggleNames, info.toggleNames);

        const float range = m_max - m_min;
        const bool hasFractions = std::fmod(range, 10.0f) >= 0.01f;  // the range is divided into ten parts
        const char* format = hasFractions ? "%0.2f" : "%0.0f";
        std::vector<std::string> values;
        for (int i = 1; i <= 10; ++i) {
            char text[32];
            StrPrintfA(text, sizeof text, format, m_min + range * float(i) / 10);
            values.emplace_back(text);
        }
        m_values.Create(device, values);
    }

    void AddSample(std::span<const float> values) {
        if (m_series[0].empty()) return;  // not laid out yet, or the picture is too narrow
        for (size_t i = 0; i < std::min(values.size(), m_series.size()); ++i) {
            const float part = std::clamp((values[i] - m_min) / (m_max - m_min), 0.0f, 1.0f);
            m_series[i][m_next].y = m_bottom - (m_bottom - m_top) * part;
        }
        m_next = (m_next + 1) % m_series[0].size();
    }

    uint32_t Toggle(uint32_t toggle) {
        m_isLaidOut = false;
        m_toggles ^= 1u << toggle;
        return m_toggles;
    }

    void Draw(DxDevice& owner) {
        IDirect3DDevice& device = *owner.direct3D;
        const ImgSize size = {owner.backBuffer.width, owner.backBuffer.height};
        if (!m_isLaidOut || size != m_size) LayOut(size);
        constexpr uint32_t kLineFormat = D3DFVF_XYZRHW | D3DFVF_DIFFUSE;
        constexpr uint32_t kTextFormat = kLineFormat | 1 << kD3DFvfTexCountShift;
        device.SetTexture(0, nullptr);
        owner.SetScreenVertexFormat(kLineFormat);
        if (!m_lines.empty())
            device.DrawPrimitiveUP(D3DPT_LINELIST, uint32_t(m_lines.size() / 2), m_lines.data(), sizeof(LineVertex));
        for (const std::vector<LineVertex>& points : m_series)
            if (points.size() > 1)
                device.DrawPrimitiveUP(D3DPT_LINESTRIP, uint32_t(points.size() - 1), points.data(), sizeof(LineVertex));
        owner.SetScreenVertexFormat(kTextFormat);
        for (const TextBlock* block : {&m_values, &m_titles, &m_names, &m_toggleNames}) block->Draw(device);
        device.SetTexture(0, nullptr);
    }

private:
    void AddLine(float x0, float y0, float x1, float y1, GrArgb color) {
        m_lines.push_back({x0, y0, 0, 1, color});
        m_lines.push_back({x1, y1, 0, 1, color});
    }
    void AddBox(float left, float top, float right, float bottom) {
        AddLine(left, top, right, top, kWhite);
        AddLine(right, top, right, bottom, kWhite);
        AddLine(right, bottom, left, bottom, kWhite);
        AddLine(left, bottom, left, top, kWhite);
    }

    void LayOut(ImgSize size) {
        for (TextBlock* block : {&m_values, &m_titles, &m_names, &m_toggleNames}) block->Clear();
        m_lines.clear();
        const bool isNew = Assign(m_size, size);
        if (isNew)
            for (std::vector<LineVertex>& points : m_series) points.clear();
        m_isLaidOut = true;
        if (size.width < kSmallestWidth) return;

        const uint32_t height = 60 * size.height / 100;
        const float left = kMargin, right = float(size.width - kRoomOnRight);
        m_top = float((size.height - height) / 2);
        m_bottom = m_top + float(height);
        if (isNew) {
            m_next = 0;
            const uint32_t pointCount = (size.width - kRoomOnRight - kMargin) / kPointDistance;
            for (size_t i = 0; i < m_series.size(); ++i)
                for (uint32_t k = 0; k < pointCount; ++k)
                    m_series[i].push_back({left + kPointDistance * float(k), m_bottom, 0, 1, m_colors[i]});
        }
        AddBox(left, m_top, right, m_bottom);
        m_titles.Place(kGraph, left + 1, m_top - kLineHeight, kWhite);
        for (uint32_t tenth = 0; tenth < 10; ++tenth) {
            const float y = std::floor(m_top + float(tenth * height) / 10);
            if (tenth) AddLine(left + 1, y, right, y, kGridColor);
            m_values.Place(9 - tenth, right + 1, y - kLineHeight / 2, kWhite);  // the highest value is on top
        }
        LayOutPanels(float(size.width - kMargin - kPanelWidth), float(size.width - kMargin));
    }

    void LayOutPanels(float left, float right) {
        float top = m_top, bottom = top + float(kLineHeight * m_series.size());
        AddBox(left, top, right, bottom);
        m_titles.Place(kLegend, left + 1, top - kLineHeight, kWhite);
        for (uint32_t i = 0; i < m_series.size(); ++i)
            m_names.Place(i, left + 2, top + float(kLineHeight * i), m_colors[i]);
        if (!m_toggleCount) return;

        top = bottom + kToggleHeight;
        AddBox(left, top, right, top + float(kToggleHeight * m_toggleCount));
        m_titles.Place(kToggles, left + 1, top - kLineHeight, kWhite);
        for (uint32_t i = 0; i < m_toggleCount; ++i) {
            const bool isOn = i < kMostToggles && m_toggles >> i & 1;
            const float x = left + 2, y = top + 2 + float(kToggleHeight * i);
            AddBox(x, y, x + 16, y + 16);
            if (isOn) {  // a tick
                AddLine(x + 3, y + 8, x + 6, y + 12, kWhite);
                AddLine(x + 6, y + 12, x + 13, y + 4, kWhite);
                AddLine(x + 6, y + 11, x + 13, y + 3, kWhite);
            }
            m_toggleNames.Place(i, left + 20, y, isOn ? kWhite : kOffColor);
        }
    }

    float m_min, m_max;
    std::vector<GrArgb> m_colors;
    uint32_t m_toggleCount, m_toggles;
    enum Title : uint32_t { kGraph, kLegend, kToggles };  // the lines of m_titles
    TextBlock m_titles, m_values, m_names, m_toggleNames;

    ImgSize m_size;  // the picture's size for which the graph is laid out
    bool m_isLaidOut = false;
    float m_top = 0, m_bottom = 0;
    std::vector<LineVertex> m_lines;
    std::vector<std::vector<LineVertex>> m_series;  // the points of each line, used as ring buffers
    size_t m_next = 0;
};

DxPerfHud::DxPerfHud() = default;
DxPerfHud::~DxPerfHud() = default;

void DxPerfHudSetVisible(DxDevice& device, const GrCmdPerfHud& command) {
    if (command.isOn && !device.hud) device.hud = std::make_unique<DxPerfHud>();
    if (device.hud) device.hud->isVisible = command.isOn;
}

void DxPerfHudAddSample(DxDevice& device, const GrCmdPerfSample& command) {
    if (!device.hud || !device.direct3D || device.isLost) return;
    auto& graph = DxFindOrAddEntry(device, device.hud->graphs, command.graph);
    if (!graph) {
        const GrPerfGraphInfo info = device.layer.perfGraphDescribe(command.graph);
        if (info.seriesNames.empty()) return;
        graph = std::make_unique<DxPerfGraph>(*device.direct3D, info);
    }
    graph->AddSample({GrTail<float>(command), command.count});
}

void DxPerfHudRemove(DxDevice& device, GrPerfGraphId graph) {
    if (!device.hud || graph.value >= device.hud->graphs.size()) return;
    device.hud->graphs[graph.value] = nullptr;
    if (device.hud->current == graph.value) DxPerfHudCycle(device);
}

void DxPerfHudDraw(DxDevice& device) {
    DxPerfHud& hud = *device.hud;
    if (!hud.isVisible) return;
    if (!hud.current) DxPerfHudCycle(device);
    if (!hud.current) return;
    device.direct3D->BeginScene();
    hud.graphs[hud.current]->Draw(device);
    device.direct3D->EndScene();
}

void DxPerfHudCycle(DxDevice& device, bool isBackwards) {
    DxPerfHud& hud = *device.hud;
    const uint32_t count = uint32_t(hud.graphs.size()), start = hud.current;
    for (uint32_t step = 1; step <= count; ++step) {
        const uint32_t forward = isBackwards ? count - step : step;  // going round, this is `step` backwards
        hud.current = (start + forward) % count;
        if (hud.graphs[hud.current]) return;
    }
    hud.current = 0;
}

void DxPerfHudFlipToggleOfGraph(DxDevice& device, char16_t key) {
    const uint32_t toggle = key >= '0' && key <= '9'   ? key - '0'
                            : key >= 'a' && key <= 'z' ? key - 'a' + 10u
                                                       : kMostToggles;
    const uint32_t current = device.hud->current;
    if (toggle >= kMostToggles || !current) return;
    device.layer.perfGraphSetToggles({current}, device.hud->graphs[current]->Toggle(toggle));
}
