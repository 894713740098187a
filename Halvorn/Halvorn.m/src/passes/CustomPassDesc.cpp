/*
 * Copies pass descriptions and edits their lists and state names. A copy takes over all fields,
 * the dirty mode among them, so changes that the engine has not yet seen are still pending in the
 * clone. Edits of a list raise the mode to NeedsGeneration without comparing old and new.
 */
#include "passes/CustomPassDesc.h"

#include <algorithm>

CustomPassDesc::~CustomPassDesc() = default;

CustomPassDesc* CustomPassBlitDesc::Clone() const {
  return new CustomPassBlitDesc(*this);
}

CustomPassDesc* CustomPassBasicClearDesc::Clone() const {
  return new CustomPassBasicClearDesc(*this);
}

// The projection compares just the target, so a slice of any number counts.
bool CustomPassBasicClearDesc::IsNormalMapNeeded() const {
  return std::ranges::find(_targets, NormalMapTarget, &RenderTargetSlice::target) != _targets.end();
}

void CustomPassBasicClearDesc::AddRenderTarget(unsigned target, unsigned slice) {
  _targets.push_back({target, slice});
  SetDirty(NeedsGeneration);
}

void CustomPassDrawDesc::PushShaderOption(const std::string& name, unsigned short value) {
  _shaderOptions.push_back({name, value});
  SetDirty(NeedsGeneration);
}

// Raises the mode even when the list was empty already.
void CustomPassDrawDesc::EmptyShaderOptions() {
  _shaderOptions.clear();
  SetDirty(NeedsGeneration);
}

void CustomPassDrawDesc::SetPassState(const std::string& first, const std::string& second,
                                      const std::string& third) {
  // Change compares first, so names that are set again as they were raise nothing.
  Change(_state[0], first);
  Change(_state[1], second);
  Change(_state[2], third);
}

void CustomPassDrawDesc::GetPassState(std::string& first, std::string& second, std::string& third) const {
  first = _state[0], second = _state[1], third = _state[2];
}

CustomPassDesc* CustomPassRenderSGDesc::Clone() const {
  return new CustomPassRenderSGDesc(*this);
}

void CustomPassRenderSGDesc::PushBinding(unsigned target, const std::string& slot) {
  _bindings.emplace_back(target, slot);
  SetDirty(NeedsGeneration);
}

void CustomPassRenderSGDesc::EmptyBindings() {
  _bindings.clear();
  SetDirty(NeedsGeneration);
}
