/*
 * Keeps the lists that an environment owns and answers the questions that need more than one of
 * its values. Additions go through Adopt, which takes ownership; backgrounds are then moved into
 * order by position, and removal and swapping preserve that order.
 */
#include "ambiance/QORVisInfiniteEnvironmentExtendedData.h"

#include <algorithm>

QORImplementClass(QORVisInfiniteEnvironmentExtendedData, QORVizBaseIUnknown);

namespace {

using Data = QORVisInfiniteEnvironmentExtendedData;

// Answers the last index.
template <class T>
int Adopt(Data::List<T>& all, T* item) {
  // A pointer that is already in the list is not added again, because two owners would delete it
  // twice. A null one is skipped too, so an empty list then answers -1.
  if (item && std::ranges::find(all, item, &std::unique_ptr<T>::get) == all.end()) all.emplace_back(item);
  return static_cast<int>(all.size()) - 1;
}

}  // namespace

Data::QORVisInfiniteEnvironmentExtendedData() {
  Plane(1)._activation = 0;
}

Data::~QORVisInfiniteEnvironmentExtendedData() = default;

Data* Data::Create() {
  return new Data;
}

Data* Data::Clone() const {
  Data* const copy = Create();
  copy->_values = _values;
  // Lists of unique owners cannot be copied by assignment, so each item is cloned.
  for (const auto& light : _lights) copy->_lights.emplace_back(light->Clone());
  for (const auto& background : _backgrounds) copy->AddBackground(background->Clone());
  return copy;
}

const QORString& Data::GetID(int raw) const {
  // Never destroyed, so the reference handed out stays valid until the program ends.
  static const QORString& custom = *new QORString("Custom");
  return !raw && _values.modified ? custom : _values.id;
}

unsigned Data::IsDefaultBgActivated() const {
  return _values.forcesDefaultBackground || _values.backgroundMode == SupportsBackground ||
         _backgrounds.empty();
}

int Data::AddBackground(QORVisBackgroundEnvExtendedData* background) {
  if (!background) return -1;
  const size_t before = _backgrounds.size();
  const int last = Adopt(_backgrounds, background);
  if (_backgrounds.size() == before) return last;
  // Stops at an equal position, so backgrounds on one side keep the order in which they were
  // added. Positions 0, 1 plus a new 0 become 0, 0, 1: the new one is at 1, but the answer is 2.
  for (int i = last; i > 0 && background->_position < _backgrounds[i - 1]->_position; --i)
    std::swap(_backgrounds[i], _backgrounds[i - 1]);
  return last;
}

void Data::RemoveBackground(unsigned index) {
  if (Background(index)) _backgrounds.erase(_backgrounds.begin() + index);
}

void Data::EmptyBackgrounds(QORVisBackgroundEnvData::QORVisBackgroundPosition position) {
  std::erase_if(_backgrounds,
                [position](const auto& background) { return background->_position == position; });
}

void Data::SwapBackgrounds(unsigned first, unsigned second) {
  if (Background(first) && Background(second) &&
      Background(first)->_position == Background(second)->_position)
    std::swap(_backgrounds[first], _backgrounds[second]);
}

void Data::AddBgColorModifier(QORVisColorModifier* modifier) {
  Adopt(_modifiers, modifier);
}

int Data::AddLight(QORVisLightEnvExtendedData* light) {
  return Adopt(_lights, light);
}

void Data::RemoveLight(unsigned index) {
  if (Light(index)) _lights.erase(_lights.begin() + index);
}

float Data::GetGroundScale() const {
  float scale = 1;
  // Every dome writes to the same variable, so a later one overrides an earlier one. A dome scale
  // of 2 with a radius ratio of 1.5 gives 3; without a dome the result is 1.5.
  for (const auto& background : _backgrounds) {
    const QORVisShaderBackgroundEnvData* const shader = background->GetShaderData();
    if (shader && shader->_shaderFile.FindPosition("Ambiance_Background_Dome") >= 0)
      shader->_parameters.GetParamValue("u_GroundScale", scale);
  }
  return scale * Plane(0)._groundRadiusRatio;
}

QORVisHDRData::EMode Data::GetHDRMode(bool resolve) const {
  if (!resolve || _values.hdrMode != QORVisHDRData::Automatic) return _values.hdrMode;
  const QORVisColorProcessingEnvExtendedData& colors = ColorProcessing();
  // One active item is enough. Depth of field, motion blur and colour grading do not count.
  const bool high = colors.GetToneMappingType() || colors.GetExposureType() ||
                    colors.GammaCorrection()._activation || Effects().GetBloomType() ||
                    Effects().GetVignettingType();
  return high ? QORVisHDRData::HighDynamicRange : QORVisHDRData::LowDynamicRange;
}
