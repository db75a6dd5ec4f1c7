// The place behind the screens before the game: its models, its light and its air. A model whose file isn't there yet
// is left out until it is.
#pragma once

#include "Ui/Characters/UiPregameCamera.h"

class UiPregameScene {
public:
    UiPregameScene();
    ~UiPregameScene();

    bool Update(float seconds);                              // true: the place of the characters is another now
    const ModelLinkPoint& Stage() const { return m_stage; }  // where they stand, and where they look
    HGrLightZone FigureLights() const { return m_figureZone; }

    // Into the viewport at hand. The character may be null.
    void Draw(const UiPregameCamera::View& view, float aspect, const UiChModel* character, float seconds);

private:
    enum Piece { kMain, kAtHead, kPlainWater, kFineWater, kMirror, kUnderfoot, kSky, kShores, kMist, kPieces };
    void Add(Piece piece, std::vector<HGrModel>& models, float seconds) const;
    void AddCharacter(const UiChModel& character, std::vector<HGrModel>& models, float seconds) const;
    bool FindStage();

    std::array<Owned<HModel>, kPieces> m_pieces;
    Owned<HGrLightZone> m_figureZone;
    Owned<HGrLight> m_sun, m_figureLight, m_figureSun;
    ModelLinkPoint m_stage = {{}, kModelForward};
    HGrTexture m_mirrored = nullptr;
    float m_clock = 0;
};
