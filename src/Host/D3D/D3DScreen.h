// Shows finished pictures in a window.
#pragma once

#include "Host/D3D/D3DTexture.h"

class D3DScreen {
public:
    D3DScreen();
    ~D3DScreen();

    void SetGamma(const D3DGammaRamp& ramp);

    // Stretches the picture over the whole window.
    void Show(const D3DTexture& picture, HostWindow* window, bool hasGamma, bool waitsForScreen);

private:
    GLuint m_program, m_gammaTexture, m_sampler;
    GLint m_hasGammaLocation;
};
