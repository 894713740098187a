// Colours, lights, environments and styles that a host sets while frames are drawn look as if they had been
// set before the first one, and ray tracers are told the same of them.

#include "Question.h"
#include "System/QORHandler.h"
#include "System/QORInstantiateComponent.h"
#include "System/QORString.h"
#include "ambiance/QORVisAmbiance.h"
#include "ambiance/QORVisInfiniteEnvironment.h"
#include "ambiance/QORVisPostEffects.h"
#include "environment/QORIVisAddOns.h"
#include "environment/QORVisRayTracer.h"
#include "environment/QORVisRenderingQualityManager.h"
#include "support/l_QORSupport.h"
#include "textures/QORVisuTextureData.h"

namespace {

// Remembers what it is told, and traces black pictures.
struct Tracer final : QORVisRayTracer {
  void SetScene(QOR3DBagRep*) override {}
  // Keeps a clone, because the ambiances of two tracers are compared only after both scenes have
  // been drawn. A later call replaces the earlier clone, so what counts is the last one told.
  void UpdateAmbiance(const QORVisAmbiance& told) override {
    ambiance = QORHandler<QORVisAmbiance>::Adopt(told.Clone());
  }
  void UpdatePostEffects(const QORVisPostEffects& told) override {
    effects = QORHandler<QORVisPostEffects>::Adopt(told.Clone());
  }
  void RemoveAllViewpoints() override {}
  void StartComputation() override {}
  // The comma operator first writes 0 to both outputs and then gives 1 as the result.
  int ComputeStep(int, int* view, int* part) override { return *view = *part = 0, 1; }
  void StopComputation() override {}
  float GetComputingRatio(int, unsigned, int) override { return 1; }
  QORVisuTextureData* GetResultTextureData(int, unsigned, int) override {
    return QORVisuTextureData::Create(1, 1, QORTextureFormatRGB, QORVisuTextureData::UnsignedByte, 0);
  }

  QORHandler<QORVisAmbiance> ambiance;
  QORHandler<QORVisPostEffects> effects;
};

struct Factory final : QORIVisRayTracerFactory {
  QORVisRayTracer* GetRayTracer() override { return new Tracer; }
};

// Registers the factory, switches ray tracing on in the support and hands back the tracer that the
// support then has. The reference doesn't own it.
const Tracer& Trace(QORSupport& support) {
  // As the initialiser of a local static, the registration runs once in the process, at the first
  // call. It has to come before the activation below, which asks for the component by its name.
  static const bool isKnown =
      (QORRegisterComponent("SoakTracer", []() -> QORBaseUnknown* { return new Factory; }), true);
  QORVisRayTracingProperties properties;
  properties.dynamicQuality.state = QORVisRayTracingQuality::On;
  QORVisRenderingQualityManager::SetRayTracingProperties(support, properties);
  QORVisRenderingQualityManager::ActivateRayTracing(support, isKnown ? "SoakTracer" : nullptr);
  // The cast is right only because the component named in the activation is made by Factory, whose
  // tracers are all of type Tracer.
  return static_cast<const Tracer&>(*support.GetLetter().GiveRayTracer());
}

// The remainder by 6 chooses what is set, and the bits from the fifth upwards choose its value.
// For example 4656, which is 0x1230, has remainder 0 and sets a background of 3/15, 2/15 and 1/15.
// The same number does the same to any support, and adds the same words to the story.
void Set(QORSupport& support, uint32_t number, std::string& story) {
  constexpr const char* Environments[] = {"None", "Studio", "City", "DarkReview", "Own"};
  constexpr const char* Styles[] = {"", "Ballpen", "Engraving", "Heat"};
  // Four bits, so 0 to 15, become a share from 0 to 1 with both ends included.
  const auto share = [&number](int shift) { return static_cast<float>(number >> shift & 15) / 15; };
  switch (number % 6) {
    case 0:
      story += " background";
      return support.SetBackgroundColor(share(4), share(8), share(12));
    case 1:
      story += " ambient light";
      return support.SetGlobalAmbientLight(share(4), share(8), share(12));
    case 2:
      story += number & 16 ? " ambient on" : " ambient off";
      return support.SetAmbientActivation(number >> 4 & 1);
    case 3:
    // Two of the six remainders lead here, so environments come up twice as often as each other
    // kind.
    case 4: {
      const char* const name = Environments[(number >> 4) % std::size(Environments)];
      story += std::string(" environment ") + name;
      // The four other names are passed on as text. For this one an environment is created, and
      // the holder keeps it until the call has returned.
      if (std::string_view(name) != "Own") return support.SetInfiniteEnvironment(QORString(name));
      const QORHolder<QORVisInfiniteEnvironment> own(QORVisInfiniteEnvironment::Create());
      return support.SetInfiniteEnvironment(own.get());
    }
    default: {
      const char* const name = Styles[(number >> 4) % std::size(Styles)];
      story += std::string(" style ") + name;
      return support.GetLetter().SetStyle(QORString(name));
    }
  }
}

// Gives two equal scenes the same four settings. The late one draws a frame before each of them,
// the early one draws only after the last. Without ray tracing their pictures are compared, with
// it what their tracers were told.
const Question surroundings("surroundings", [](const Calls& calls) {
  constexpr int Count = 4;
  uint32_t seed = calls.empty() ? 1 : calls.back().number;
  uint32_t numbers[Count];
  // The low bits of such a generator repeat after few steps, the lowest one just alternates. They
  // are shifted out because Set takes a remainder of the number.
  for (uint32_t& number : numbers) number = (seed = seed * 1664525 + 1013904223) >> 8;
  for (const bool isTraced : {false, true}) {
    Scene late(calls), early(calls);
    const Tracer* tracers[2] = {};
    std::string story;
    for (Scene* const scene : {&late, &early}) {
      QORSupport& support = scene->stage.GetSupport();
      scene->stage.GetViewpoint().SetMain3DViewpoint(1);
      // The comparison is used as an index: 0 for late, 1 for early.
      if (isTraced) tracers[scene == &early] = &Trace(support);
      // Both scenes go through the same numbers, so without this the story would tell each setting
      // twice.
      story.clear();
      for (const uint32_t number : numbers) {
        if (scene == &late) scene->stage.Draw();
        Set(support, number, story);
      }
      scene->stage.Draw();
    }
    if (!isTraced) {
      Answer answer =
          Compare({"later", late.stage.GetPixels()}, {"first", early.stage.GetPixels()}, ":" + story);
      if (!answer.difference.empty()) return answer;
      continue;
    }
    // A tracer that was never told an ambiance holds none, and then there is nothing to compare.
    if (!tracers[0]->ambiance || !tracers[1]->ambiance) continue;
    if (*tracers[0]->ambiance != *tracers[1]->ambiance)
      return Answer{"a ray tracer has another ambiance:" + story, {}};
    if (!(*tracers[0]->effects == *tracers[1]->effects))
      return Answer{"a ray tracer has other effects:" + story, {}};
  }
  return Answer();
});

}  // namespace
