// Mannequins: figures in a frozen pose, larger than life. The server refers to them by numbers. They aren't agents.
#pragma once

#include "Client/AgentViews.h"

constexpr uint32_t kAvMannequins = 64;

void AvMannequinPlace(uint32_t number, const Vec3& position, Vec2 facing);  // takes effect with the next AvMannequinSet
void AvMannequinSet(uint32_t number, uint32_t appearance, std::span<const AvMannequinItem> items);
void AvMannequinClear(uint32_t number);
void AvMannequinDraw(const Vec3& eye, std::vector<HGrModel>& models);
void AvMannequinDestroyAll();
