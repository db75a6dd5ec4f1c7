// A dome with the sky and moving clouds, a smaller dome with more clouds, and the sun. Without shaders, there are only
// the first dome and the sun.
#pragma once

#include <map>

#include "Base/rtl/Owned.h"
#include "Engine/Map/Environment/EnvAreas.h"

class EnvSky {
public:
    EnvSky(const EnvAreas& areas, const EnvSettings& settings);

    void Update(const EnvSources& sources, bool haveChanged, float seconds, const EnvSettings& before,
                const EnvSettings& now);
    void Draw(const EnvSkySettings& settings, std::vector<HGrModel>& models);

    // Loads the texture of a sky, and keeps it loaded, so that the sky is ready when the viewer gets there.
    HGrTexture LoadTexture(const EnvFileName& name);

private:
    void BuildSun(const EnvSettings& settings);
    void RebuildMaterials(std::span<const EnvSourceWeight> sources);

    const EnvAreas& m_areas;
    const bool m_hasShaders;
    Owned<HGrTexture> m_placeholder;
    std::map<EnvFileName, Owned<HGrTexture>> m_textures;
    Owned<HGrModel> m_dome, m_cloudDome, m_sun;
    bool m_showsCloudDome = true;
    // How far the clouds have moved round each dome, in radians.
    float m_phases[2] = {0, std::numbers::pi_v<float> / 2};
};
