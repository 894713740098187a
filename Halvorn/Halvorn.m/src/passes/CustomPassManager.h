#pragma once

#include <array>
#include <bitset>
#include <map>
#include <memory>

#include "Engine/VKLTexture.h"
#include "System/QORHolder.h"
#include "passes/CustomPassCamera.h"
#include "passes/CustomPassDesc.h"
#include "textures/IVisTexturePtr.h"

class QORRep;
class QORSupport;

// An image that custom passes draw into or read. What its numbers mean is between application and engine.
struct CustomRenderTargetDesc {
  std::string name;
  unsigned width = 0, height = 0;
  float widthRatio = 1, heightRatio = 1;
  unsigned sliceCount = 1, format = 0, sampleCount = 1;
  IVisTexturePtr texture;
  std::string secondName;
};

// What an application adds to the frames of one support: passes, their targets and cameras, and flags that
// switch passes off. Each gets the lowest free identifier of its kind and belongs to the group that is open,
// so that a module of the application can take back all of its own at once. It is kept for a render engine
// that draws it; the software driver does not. For the thread that draws the support.
class QOR_EXPORT CustomPassManager {
 public:
  static constexpr unsigned NoPass = 0xFFFFFFFF;
  using SkipFlags = std::bitset<32>;  // flag f is bit f - 1

  CustomPassManager();
  CustomPassManager(const CustomPassManager& other);
  CustomPassManager& operator=(const CustomPassManager& other);
  ~CustomPassManager();
  // Passes, targets, cameras, groups and skip flags under their identifiers, but not which flags are on.
  void Copy(const CustomPassManager* other);

  // The manager takes the pass over.
  unsigned AddCustomPass(CustomPassDesc* pass);
  // -1 for an identifier that was never given, else 0.
  int RemoveCustomPass(unsigned id);
  // The getters answer null where there is none.
  const CustomPassDesc* _GetCustomPassDesc(unsigned id) const;

  // A name stands for one target of the group, which is changed when it comes again.
  unsigned GenerateRenderTarget(const CustomRenderTargetDesc& desc);
  const CustomRenderTargetDesc* GetRenderTarget(unsigned id) const;

  unsigned AddCamera(QOR3DViewpoint* viewpoint, CustomPassCamera::UpdateCallback update,
                     CustomPassCamera::PassThroughCallback passThrough);
  const CustomPassCamera* GetCamera(unsigned id) const;
  void SetCameraCallBacks(unsigned id, CustomPassCamera::UpdateCallback update,
                          CustomPassCamera::PassThroughCallback passThrough);
  // Both answer 0 without such a camera.
  int NotifyCamera(unsigned id, QOR3DViewpoint* first, QOR3DViewpoint* second,
                   CustomPassCamera::EUpdateReason reason) const;
  int NotifyCameraPassThrough(unsigned id, const double* m1, const double* m2, double* out1,
                              double* out2) const;

  // Outside these two the group without a name is open.
  void BeginGroup(const char* name) { _currentGroup = name; }
  void EndGroup();
  // Deletes what the group made; null stands for the one without a name.
  void Clean(const char* name);

  // From 1 to 32; 0 when all are in use.
  unsigned GenerateSkipFlag();
  // Throws std::out_of_range above 32.
  void EnableSkipFlag(const unsigned& flag, bool on);
  void DisableAllSkipFlags(const char* name);
  const SkipFlags& GetSkipFlags() const { return _enabledSkipFlags; }

  // The formats of targets that suit the frames of the support.
  void UpdateDefaultFormats(QORSupport& support, bool withStencil);
  VKL::vTextureFormat::Type GetDefaultColorFormat() const { return _colorFormat; }
  VKL::vTextureFormat::Type GetDefaultDepthFormat() const { return _depthFormat; }

  // The filters of a rep, which say in which passes it takes part. Each call replaces them all.
  static bool ApplyCustomFilterOnRep(QORRep* rep, const CustomPassFilter& filter);
  static bool ApplyCustomFiltersOnRep(QORRep* rep, const std::vector<CustomPassFilter>& filters);
  static bool ApplyCustomPassInfoOnRep(QORRep* rep, const std::vector<uint32_t>& ids);
  static bool RemoveAllCustomFiltersOnRep(QORRep* rep);
  static const std::vector<CustomPassFilter>& GetRepCustomFilters(QORRep* rep);

  // For the render engine. Prepare sorts the passes of each location by rising priority.
  void Prepare();
  const std::vector<const CustomPassDesc*>& GetPassesAtLocation(CustomPassDesc::EPassLocation location) const;
  bool NeedGenerate() const;
  bool NeedUpdateParameters() const;
  bool NeedUpdateCamera() const;
  void ResetUpdate();
  void ResetUpdateCamera();
  bool IsNormalMapNeeded() const;
  // Numbers the filters of all passes from 0.
  void UpdateCustomFiltersMap();
  const std::map<unsigned, unsigned>& GetCustomFiltersMap() const { return _customFilters; }

 private:
  struct Group {
    std::vector<unsigned> passes, cameras, targets;
    SkipFlags skipFlags;
  };

  void DeletePass(unsigned id);
  void _CleanAll();

  // By identifier; null is a free slot.
  std::vector<std::unique_ptr<CustomRenderTargetDesc>> _targets;
  std::vector<std::unique_ptr<CustomPassDesc>> _passes;
  std::vector<QORHolder<CustomPassCamera>> _cameras;

  std::array<std::vector<const CustomPassDesc*>, CustomPassDesc::LocationCount> _passesAtLocation;
  SkipFlags _allocatedSkipFlags, _enabledSkipFlags;
  std::map<unsigned, unsigned> _customFilters;
  std::map<std::string, Group> _groups;
  VKL::vTextureFormat::Type _colorFormat = VKL::vTextureFormat::Undefined;
  VKL::vTextureFormat::Type _depthFormat = VKL::vTextureFormat::Undefined;
  bool _structureChanged = false;
  std::string _currentGroup;
};
