#pragma once

#include <array>
#include <vector>

#include "materials/QORIShader.h"
#include "materials/QORShaderEffectAbstraction.h"

// What a file keeps of the effect of a material, whichever driver made it: the effect's name, and its
// parameters with their values and textures. Of a matrix it keeps no values.
class QOR_EXPORT QORShaderAbstraction {
 public:
  virtual ~QORShaderAbstraction() = default;

  // The index is the position of the parameter whose name applies, normally its own.
  void AddParameter(int index, QORShaderParameterType type, const QORString& name, float x, float y, float z,
                    float w, const QORString& texture);
  int GetNbParameters() const { return static_cast<int>(_parameters.size()); }
  // Both leave their outputs alone for a position that is none.
  void GetParameter(int position, int& index, QORShaderParameterType& type, QORString& name, float& x,
                    float& y, float& z, float& w, QORString& texture) const;
  void GetParameterName(int position, QORString& name) const;

  // Only the effect object passes.
  void GetEffect(QORShaderEffectAbstraction& effect) const { effect.SetEffect(_effect.GetEffect()); }
  void SetEffect(const QORShaderEffectAbstraction& effect) { _effect.SetEffect(effect.GetEffect()); }

  // Both do nothing in a stream that belongs to no file.
  void Stream(QORStreamer& streamer) const;
  void Unstream(QORStreamer& streamer);

 private:
  struct Parameter {
    int index = 0;
    QORShaderParameterType type = QORShaderNoParameter;
    QORString name;
    std::array<float, 4> values = {};
    QORString texture;
  };

  bool Has(int position) const { return position >= 0 && position < GetNbParameters(); }

  std::vector<Parameter> _parameters;
  QORShaderEffectAbstraction _effect;
};
