#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "ambiance/QORVisColor.h"
#include "textures/CustomPassFilter.h"

// A step that an application adds to the frames of a support. It is plain data: the application fills it and
// hands it to the support's CustomPassManager, where a render engine reads it. Setters raise the dirty mode,
// which tells the engine how much to build anew.
class QOR_EXPORT CustomPassDesc {
 public:
  // Its places are the engine's, from 0 to LocationCount - 1.
  enum EPassLocation : int { DefaultLocation = 2, LocationCount = 8 };
  enum EDirtyMode : int { Clean = 0, ParametersChanged = 1, NeedsGeneration = 2 };
  enum EPassType : int { RenderSGPass = 0, PostProcessPass = 1, BlitPass = 2, BasicClearPass = 3 };

  // Targets come from CustomPassManager::GenerateRenderTarget, but for these.
  static constexpr unsigned NoTarget = 0xFFFFFFFF;
  static constexpr unsigned NormalMapTarget = 0xFFFFFFFD;
  struct RenderTargetSlice {
    unsigned target = NoTarget;
    unsigned slice = 0;
    friend bool operator==(const RenderTargetSlice&, const RenderTargetSlice&) = default;
  };

  // A copy for the caller.
  virtual CustomPassDesc* Clone() const = 0;
  virtual ~CustomPassDesc();
  virtual EPassType GetPassType() const = 0;
  virtual bool IsNormalMapNeeded() const { return false; }

  void SetLocation(EPassLocation location) { Change(_location, location); }
  EPassLocation GetLocation() const { return _location; }
  // At one place the lower priority runs first.
  void SetPriority(int priority) { Change(_priority, priority); }
  int GetPriority() const { return _priority; }
  void FilterMirror(bool on) { Change(_mirrorFiltered, on); }
  bool IsMirrorFiltered() const { return _mirrorFiltered; }
  // From CustomPassManager::GenerateSkipFlag; 0 for none.
  void SetSkipFlag(const unsigned& flag) { _skipFlag = flag; }
  const unsigned& GetSkipFlag() const { return _skipFlag; }

  EDirtyMode GetDirtyMode() const { return _dirtyMode; }
  void ResetDirty() { _dirtyMode = Clean; }

 protected:
  CustomPassDesc() = default;
  CustomPassDesc(const CustomPassDesc&) = default;
  CustomPassDesc& operator=(const CustomPassDesc&) = default;

  // Never lowers it.
  void SetDirty(EDirtyMode mode) {
    if (mode > _dirtyMode) _dirtyMode = mode;
  }
  template <class T>
  void Change(T& field, const T& value) {
    if (field == value) return;
    field = value;
    SetDirty(NeedsGeneration);
  }

 private:
  EPassLocation _location = DefaultLocation;
  int _priority = 0;
  EDirtyMode _dirtyMode = Clean;
  bool _mirrorFiltered = false;
  unsigned _skipFlag = 0;
};

// Copies one target into another.
class QOR_EXPORT CustomPassBlitDesc : public CustomPassDesc {
 public:
  CustomPassDesc* Clone() const override;
  EPassType GetPassType() const override { return BlitPass; }
  bool IsNormalMapNeeded() const override { return _source.target == NormalMapTarget; }

  void SetDestination(unsigned target, unsigned slice) { Change(_destination, {target, slice}); }
  unsigned GetDestination() const { return _destination.target; }
  unsigned GetDestinationSlice() const { return _destination.slice; }
  void SetSource(unsigned target, unsigned slice) { Change(_source, {target, slice}); }
  unsigned GetSource() const { return _source.target; }
  unsigned GetSourceSlice() const { return _source.slice; }

 private:
  RenderTargetSlice _destination, _source;
};

// Base of the passes that may clear their targets first. Setting a value also has it cleared.
class QOR_EXPORT CustomPassClearDesc : public CustomPassDesc {
 public:
  enum ClearFlag : unsigned { ClearColor = 1, ClearDepth = 2, ClearStencil = 4 };

  void SetClearColor(const QORVisColorf& color) { ChangeCleared(ClearColor, _color, color); }
  const QORVisColorf& GetClearColor() const { return _color; }
  void SetClearDepth(float depth) { ChangeCleared(ClearDepth, _depth, depth); }
  float GetClearDepth() const { return _depth; }
  void SetClearStencil(unsigned stencil) { ChangeCleared(ClearStencil, _stencil, stencil); }
  unsigned GetClearStencil() const { return _stencil; }
  void SetClearFlags(unsigned flags) { _flags = flags; }
  unsigned GetClearFlags() const { return _flags; }

 protected:
  CustomPassClearDesc() = default;

 private:
  template <class T>
  void ChangeCleared(ClearFlag flag, T& field, const T& value) {
    Change(field, value);
    Change(_flags, _flags | flag);
  }

  QORVisColorf _color{1, 1, 1, 1};
  float _depth = 1;
  unsigned _stencil = 0;
  unsigned _flags = 0;
};

// Only clears.
class QOR_EXPORT CustomPassBasicClearDesc : public CustomPassClearDesc {
 public:
  CustomPassDesc* Clone() const override;
  EPassType GetPassType() const override { return BasicClearPass; }
  bool IsNormalMapNeeded() const override;

  void AddRenderTarget(unsigned target, unsigned slice);
  const std::vector<RenderTargetSlice>& GetRenderTargets() const { return _targets; }

 private:
  std::vector<RenderTargetSlice> _targets;
};

struct CustomShaderOption {
  std::string name;
  uint16_t value = 0;
};

// Base of the passes that draw, into the frame or into targets of their own.
class QOR_EXPORT CustomPassDrawDesc : public CustomPassClearDesc {
 public:
  void GenerateCustomFBO() { _usesCustomFBO = true; }
  bool IsUsingCustomFBO() const { return _usesCustomFBO; }
  void AttachColorTarget(unsigned target, unsigned slice) { _colorTargets.push_back({target, slice}); }
  const std::vector<RenderTargetSlice>& GetColorTargets() const { return _colorTargets; }
  void AttachDepthTarget(unsigned target, unsigned slice) { _depthTarget = {target, slice}; }
  const RenderTargetSlice& GetDepthTarget() const { return _depthTarget; }

  void PushShaderOption(const std::string& name, unsigned short value);
  void EmptyShaderOptions();
  const std::vector<CustomShaderOption>& GetShaderOptions() const { return _shaderOptions; }
  // Three names that the engine knows.
  void SetPassState(const std::string& first, const std::string& second, const std::string& third);
  void GetPassState(std::string& first, std::string& second, std::string& third) const;

 protected:
  CustomPassDrawDesc() = default;

 private:
  bool _usesCustomFBO = false;
  std::vector<RenderTargetSlice> _colorTargets;
  RenderTargetSlice _depthTarget;
  std::vector<CustomShaderOption> _shaderOptions;
  std::string _state[3];
};

// A target that the shaders of a pass read under the name of a slot.
class CustomPassRenderSGBinding {
 public:
  CustomPassRenderSGBinding(unsigned target, const std::string& slot) : _target(target), _slot(slot) {}

  unsigned GetRenderTargetToBind() const { return _target; }
  const std::string& GetSlotName() const { return _slot; }

 private:
  unsigned _target;
  std::string _slot;
};

// Draws the scene again, or the reps that carry one of its filters.
class QOR_EXPORT CustomPassRenderSGDesc : public CustomPassDrawDesc {
 public:
  // Their values are the engine's.
  enum EFilterType : int {};
  enum ESortType : int {};
  static constexpr unsigned NoCamera = 0xFFFFFFFF;

  CustomPassDesc* Clone() const override;
  EPassType GetPassType() const override { return RenderSGPass; }

  // From CustomPassManager::AddCamera.
  void SetCustomCameraID(unsigned camera) { _camera = camera; }
  unsigned GetCustomCameraID() const { return _camera; }
  void PushFilter(EFilterType type) { _filterTypes.push_back(type); }
  const std::vector<EFilterType>& GetFilters() const { return _filterTypes; }
  void PushCustomFilter(const CustomPassFilter& filter) { _customFilters.push_back(filter); }
  void PushCustomPassFilter(const unsigned& id) { PushCustomFilter(CustomPassFilter(id)); }
  const std::vector<CustomPassFilter>& GetCustomFilters() const { return _customFilters; }
  void SetCustomPassSorting(ESortType sorting) { _sorting = sorting; }
  ESortType GetCustomPassSorting() const { return _sorting; }

  void PushBinding(unsigned target, const std::string& slot);
  void EmptyBindings();
  const std::vector<CustomPassRenderSGBinding>& GetBindings() const { return _bindings; }

 private:
  unsigned _camera = NoCamera;
  std::vector<EFilterType> _filterTypes;
  std::vector<CustomPassFilter> _customFilters;
  ESortType _sorting{};
  std::vector<CustomPassRenderSGBinding> _bindings;
};
