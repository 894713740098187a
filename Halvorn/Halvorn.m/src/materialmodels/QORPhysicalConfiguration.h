#pragma once

#include <optional>

#include "geometry/QOR3x3Matrix.h"
#include "geometry/QOR4x4Matrix.h"
#include "json/QORJSONParser.h"
#include "materialmodels/KLT.h"

// The configuration document of a physical material, taken apart for those who read it into a material:
//   {"Version" : 4.0, "PhysicalMaterial" : {"FloatParameter" : {"opacity" : {"Value" : 1, …}, …}, …}}
// Before version 2 each channel is a group of its own, with a "Name"; UV transformations came with version 3.
class QORPhysicalConfiguration : public QORJSONParser {
 public:
  static constexpr float CurrentVersion = 4;

  enum Status { Readable, Unreadable, WrongVersion };
  // The members of the material.
  enum Key {
    eFloatParameter,
    eFloat3Parameter,
    eMapParameter,
    eNormalMap,
    eHeightMap,
    eMapsSampling,
    eMappingOperator,
    eAlphaMode,
    eCoating,
    eProceduralCoating,
    eFlakes,
    eFabrics,
    eFabricsMode,
    eNormalMapConvention,
    eAlphaTest,
    eDiffuseAlphaMultiplier,
    eUnknown
  };

  template <class Channel>
  struct Entry {
    Channel channel;         // -1 for an unknown name
    bool isComplete = true;  // it has all that is not optional
    bool isTextured = false;
    KLT::Value<Channel> value = {};
    std::string path;
    std::optional<KLT::TextureSampler> sampler;
    std::optional<KLT::Modifier<Channel>> modifier;
    bool knowsTransformation = false;  // in this version, for this channel
    std::optional<QOR3x3Matrix> transformation;
  };

  struct Mapping {
    bool IsComplete() const { return type && object && uv; }

    std::optional<KLT::MappingOperator::Type> type;
    std::optional<QOR4x4Matrix> object;
    std::optional<QOR3x3Matrix> uv;
  };

  // The version stays when the text has none.
  Status Open(const char* text, float& version);
  std::vector<uint32_t> GetMembers() const { return GetChildren(_material); }
  Key GetKey(uint32_t member) const;

  template <class Channel>
  std::vector<uint32_t> GetEntries(uint32_t group) const {
    return HasGroups<Channel>() ? GetChildren(group) : std::vector{group};
  }
  template <class Channel>
  Entry<Channel> ReadEntry(uint32_t token, KLT::Filtering::Type unknownFilter) const;
  KLT::TextureSampler ReadSampler(uint32_t token, KLT::Filtering::Type unknownFilter) const;
  Mapping ReadMapping(uint32_t token) const;
  // The members "NormalMap" and "HeightMap". False when one of the two values lacks.
  bool ReadOldMap(uint32_t token, KLT::ParameterMap::Type map, bool& isUsed, std::string& path) const;
  std::optional<float> ReadDiffuseAlphaMultiplier() const;

 private:
  template <class Channel>
  bool HasGroups() const {
    return _version >= 2 || !KLT::HasValue<Channel>;
  }
  bool ReadValue(uint32_t token, float& value) const;
  bool ReadValue(uint32_t token, KLT::Float3& value) const;

  float _version = 0;
  uint32_t _material = None;
};

// Of 16 numbers in rows of four: the three axes and the translation.
QOR4x4Matrix QORMakeObjectTransformation(const float numbers[16]);
