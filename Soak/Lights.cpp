// Lights, which shine on all parts.

#include "Scene.h"
#include "reps/QOR3DLightSourceRep.h"

namespace {

const Parts parts = {{"light", [](Dice& dice) -> QOR3DRep* {
                        // Both types get the same place and direction: at z = 4, looking down the
                        // z axis.
                        QOR3DLightSourceRep* const light = QOR3DLightSourceRep::CreateRep(
                            dice.One<QORLightSourceType>(
                                "type", {{"point", QORPositionalLight}, {"far", QORDirectionalLight}}),
                            {}, {0, 0, 4}, {0, 0, -1}, 60);
                        const uint32_t color = dice.Color("color");
                        // Colours are red, green, blue and alpha from the highest byte down.
                        // 0xFF8000FF gives 1, 128 / 255 = 0.502 and 0; its alpha is dropped for a
                        // fixed 1.
                        const float channels[] = {float(color >> 24) / 255, float(color >> 16 & 255) / 255,
                                                  float(color >> 8 & 255) / 255, 1};
                        light->SetColorParameters(nullptr, channels, nullptr);
                        light->SetActive(!dice.Chance("off", 5));
                        return light;
                      }}};

}  // namespace
