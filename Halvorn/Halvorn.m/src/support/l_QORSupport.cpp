#include "support/l_QORSupport.h"

#include <cstdlib>

#include "System/QORGetEnv.h"
#include "support/QORSupport.h"

QORImplementClass(l_QORSupport, QOREventSubscriber);

static VisSubSupportData WholeOf(const QORSupport& support) {
  float width, height;
  support.GetWidthAndHeight(width, height);
  return VisSubSupportData(static_cast<int>(width), static_cast<int>(height));
}

bool l_QORSupport::AreAlternateRepsWanted() {
  static const bool wanted = [] {
    const char* const value = QORGetEnv("VisAlternateRepVisuActivation");
    return value && std::atoi(value) != 0;
  }();
  return wanted;
}

l_QORSupport::l_QORSupport(QORSupport& support) : _support(support), _subSupportData(WholeOf(support)) {}

l_QORSupport::~l_QORSupport() = default;

void l_QORSupport::Copy(const l_QORSupport& source) {
  _subSupportData = source._subSupportData;
  _highlightRendering[0] = source._highlightRendering[0];
  _highlightRendering[1] = source._highlightRendering[1];
  _globalClippingPlanes = source._globalClippingPlanes;
  _sensorUpdateInfo = source._sensorUpdateInfo;
  _singlePassStereo = source._singlePassStereo;
  _alternateReps = source._alternateReps;
}

void l_QORSupport::SetGPUSectionProfileActivation(bool on) {
  if (on == _sectionProfile) return;
  _sectionProfile = on;
  _support.SetUpdatePassAlgoFlag(1);
  for (int i = 0; i < _support.GetNbSlaveWindow(); ++i) {
    if (const QORSupport* const slave = _support.GetSlaveWindow(i))
      slave->GetLetter().SetGPUSectionProfileActivation(on);
  }
}

void l_QORSupport::GetGPUSectionProfileAttributes(int& lineWidth, int& lineType, QORVisColorf& color) const {
  lineWidth = _sectionProfileLineWidth;
  lineType = _sectionProfileLineType;
  color = _sectionProfileColor;
}

void l_QORSupport::SetGPUSectionProfileAttributes(int lineWidth, int lineType, const QORVisColorf& color) {
  if (lineWidth == _sectionProfileLineWidth && lineType == _sectionProfileLineType &&
      color == _sectionProfileColor)
    return;
  _sectionProfileLineWidth = lineWidth;
  _sectionProfileLineType = lineType;
  _sectionProfileColor = color;
  _support.SetUpdatePassAlgoFlag(1);
  for (int i = 0; i < _support.GetNbSlaveWindow(); ++i) {
    if (const QORSupport* const slave = _support.GetSlaveWindow(i))
      slave->GetLetter().SetGPUSectionProfileAttributes(lineWidth, lineType, color);
  }
}
