#pragma once

#include "System/QORSysTypes.h"
#include "materialmodels/KLT.h"

class QORIPhysicalMaterial;

// Treats a physical material as if it had one sampler, in place of one for each scalar and colour channel and
// one for its maps. The material may be null.
class QOR_EXPORT QORPhysicalMaterialTools {
 public:
  using Material = QORIPhysicalMaterial;

  // E_FAIL and eInvalid unless all agree.
  static HRESULT GetSampling(const Material* material, KLT::TextureSampler* sampler);
  static HRESULT GetBorderColor(const Material* material, QORVisColorf* color);
  static KLT::Filtering::Type GetMinFilterType(const Material* material);
  static KLT::Filtering::Type GetMagFilterType(const Material* material);
  static KLT::Filtering::Type GetMipFilterType(const Material* material);
  static KLT::Wrapping::Mode GetTexCoordUWrapMode(const Material* material);
  static KLT::Wrapping::Mode GetTexCoordVWrapMode(const Material* material);

  // Answer how many samplers have the value now.
  static unsigned SetSampling(Material* material, const KLT::TextureSampler* sampler);
  static unsigned SetBorderColor(Material* material, const QORVisColorf& color);
  static unsigned SetMinFilterType(Material* material, KLT::Filtering::Type filter);
  static unsigned SetMagFilterType(Material* material, KLT::Filtering::Type filter);
  static unsigned SetMipFilterType(Material* material, KLT::Filtering::Type filter);
  static unsigned SetTexCoordUWrapMode(Material* material, KLT::Wrapping::Mode wrap);
  static unsigned SetTexCoordVWrapMode(Material* material, KLT::Wrapping::Mode wrap);
};
