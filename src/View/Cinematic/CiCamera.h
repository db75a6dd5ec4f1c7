// The camera of a cinematic. It orbits the point that it looks at. The orbit, the point and the field of view each
// follow a list of keys. The keys aren't sorted by time: each key waits for all keys that were added before it.
#pragma once

#include <deque>

#include "View/Cinematic/CiCli.h"
#include "View/Cinematic/CiScript.h"

// The characters and positions for which the tokens in a script stand.
struct CiActorsAndPlaces {
    struct Character {
        uint32_t agent;
        std::u16string name;  // a coded string
    };
    const Character* FindCharacter(uint32_t token) const;
    const Vec3* FindPosition(uint32_t token) const;

    std::map<uint32_t, Character> characters;
    std::map<uint32_t, Vec3> positions;
};

constexpr float kCiFieldOfView = 1.3089969f;  // 75 degrees

class CiCamera {
public:
    void StartFromGameView();     // also captures this view
    void ReturnToCapturedView();  // also drops all keys

    void AddStartKeys(float time);                             // keys for the current view
    bool AddKey(const CinematicCommand& command, float time);  // returns false if the command isn't for the camera
    void Advance(float clock, const CiActorsAndPlaces& actorsAndPlaces);
    CinematicView GetView(float clockForLog) const;  // the view at the last Advance
    size_t CountKeys() const { return m_orbitKeys.size() + m_fovKeys.size() + m_lookAtKeys.size(); }

    float eyeHeightOffset = 0;  // raises the eye

private:
    struct Orbit {
        float distance, yaw, pitch;
    };
    struct Key {
        enum Ease { kEven, kSlowStart, kFastStart };
        enum Turn { kShorter, kYawFalls, kYawGrows };  // which way round the camera gets to its new yaw
        static Key FromFlags(float time, uint32_t flags);
        float Progress(const Key& from, float clock) const;

        float time;
        bool isApproached = false;  // the value moves towards this key until `time`; otherwise it jumps at `time`
        Ease ease = kEven;
        Turn turn = kShorter;
    };
    struct OrbitKey : Key {
        std::optional<Orbit> orbit;  // empty: the captured orbit
    };
    struct FovKey : Key {
        float value;
    };
    struct LookAtKey : Key {
        CiOpcode opcode;
        uint32_t token = 0;        // a character or a position
        uint32_t heightToken = 0;  // the character whose height is added to the position
        Vec3 point = {};
        bool isResolved = false;  // `point` is known
    };

    void AdvanceOrbit(float clock);
    void AdvanceFov(float clock);
    void AdvanceLookAt(float clock, const CiActorsAndPlaces& actorsAndPlaces);
    void Resolve(LookAtKey& key, const CiActorsAndPlaces& actorsAndPlaces) const;

    Orbit m_orbit = {}, m_capturedOrbit = {};
    float m_fieldOfView = kCiFieldOfView;
    Vec3 m_lookAt = {}, m_capturedLookAt = {};
    bool m_isLookAtMoving = false;
    std::deque<OrbitKey> m_orbitKeys;  // in each of these lists, the first key is the current one
    std::deque<FovKey> m_fovKeys;
    std::deque<LookAtKey> m_lookAtKeys;
};
