// The scenery behind the screens before the game: its models, lights and haze. Each model appears when its file has
// arrived.
#pragma once

#include "Ui/Characters/UiPregameCamera.h"

class UiPregameScene {
public:
    UiPregameScene();
    ~UiPregameScene();

    bool Update(float seconds);                              // true: Stage() has changed
    const ModelLinkPoint& Stage() const { return m_stage; }  // where the characters stand, and which way they look
    HGrLightZone FigureLights() const { return m_figureZone; }

    // Draws into the current viewport. `character` may be null.
    void Draw(const UiPregameCamera::View& view, float aspect, const UiChModel* character, float seconds);

private:
    enum Piece { kMain, kFigureHalo, kPlainWater, kFineWater, kMirror, kFigureGround, kSky, kShores, kMist, kPieces };
    void UpdateAndAdd(Piece piece, std::vector<HGrModel>& models, float seconds) const;
    void AddCharacterWithHaloAndGround(const UiChModel& character, std::vector<HGrModel>& models, float seconds) const;
    bool UpdateStage();

    std::array<Owned<HModel>, kPieces> m_pieces;
    Owned<HGrLightZone> m_figureZone;
    Owned<HGrLight> m_sun, m_figureLight, m_figureSun;
    ModelLinkPoint m_stage = {{}, kModelForward};
    HGrTexture m_mirrored = nullptr;  // the rendered scene, which kMirror shows once more
    float m_clock = 0;
};
