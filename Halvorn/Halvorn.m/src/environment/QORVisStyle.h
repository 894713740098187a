#pragma once

#include <memory>
#include <vector>

#include "System/QORHandler.h"
#include "ambiance/QORVisColorModifier.h"
#include "environment/QORVisEffectOverload.h"

class QORVisStreamer;

// A look that is no photograph, such as pencil or watercolour: a chain of effects that is run after all
// others, and what makes the colour of the background match it. Operations on an effect answer E_FAIL for an
// index beyond the chain.
class QOR_EXPORT QORVisStyle : public QORVisInfiniteEnvironmentOverload {
  QORDeclareClass;

  // With a reference for the caller: a predefined one, a stored one, or else an empty one. Null for "None"
  // and "".
  static QORVisStyle* Create(const QORString& id);
  // An empty one, as dumped source text starts.
  static QORVisStyle* Create() { return new QORVisStyle("Custom"); }

  const QORString& GetID() const { return _id; }
  const QORString& GetName() const { return _name; }
  void SetName(const QORString& name) { _name = name; }

  // Answers the index.
  int AddEffect(const QORVisEffectData& effect);
  HRESULT RemoveEffect(unsigned index);
  void RemoveAllEffects();
  HRESULT SwapEffects(unsigned first, unsigned second);
  HRESULT Activate(unsigned index, bool on);
  HRESULT ModifyRecursivity(unsigned index, unsigned passes);
  HRESULT ModifyEffectParameters(unsigned index, const QORVisParameters& parameters);
  HRESULT ModifyEffectParamValue(unsigned index, const char* name, float value);
  HRESULT ModifyEffectParamValue(unsigned index, const char* name, const QORVisColorf& color);
  HRESULT ModifyEffectParamValue(unsigned index, const char* name, const QORString& textureFile);
  HRESULT GetEffectData(unsigned index, QORVisEffectData& effect) const;
  HRESULT GetEffectParameters(unsigned index, QORVisParameters& parameters) const;
  HRESULT GetEffectParamName(unsigned index, unsigned parameter, QORString& name) const;
  HRESULT GetEffectParamValue(unsigned index, const char* name, float& value, float& lower, float& upper,
                              float& step) const;
  HRESULT GetEffectParamValue(unsigned index, const char* name, QORVisColorf& color) const;
  HRESULT GetEffectParamValue(unsigned index, const char* name, QORString& textureFile) const;

  // Takes it over.
  void AddBgColorModifier(QORVisColorModifier* modifier);

  // The user's own styles, and the source text that builds this one.
  void SaveToSettings(const QORString& id) const;
  void DumpCCode(QORUnicodeString& code) const;
  static unsigned GetStyleNumberInSettings();
  static HRESULT GetStyleIDFromSettings(unsigned index, QORString& id, QORString& name);
  static HRESULT IsPresentInSettings(const QORString& id);
  static void DeleteInSettings(const QORString& id);
  static void DeleteAllInSettings();
  static HRESULT SwapInSettings(unsigned first, unsigned second);

 protected:
  using QORVisInfiniteEnvironmentOverload::Overload;
  void Overload(QORVisInfiniteEnvironmentExtendedData& data) const override;

 private:
  friend class QORVisStyleFactory;

  explicit QORVisStyle(const QORString& id);
  ~QORVisStyle() override;

  bool Has(unsigned index) const { return index < _effects.size(); }
  HRESULT AfterEdit(HRESULT result);
  static void InitStreamer(QORVisStreamer& streamer);
  void Read(QORVisStreamer& streamer, const QORString& id);
  void Write(QORVisStreamer& streamer, const QORString& id) const;
  void ReadModifiers(QORVisStreamer& streamer);
  void WriteModifiers(QORVisStreamer& streamer) const;

  std::vector<QORHandler<QORVisEffectOverload>> _effects;
  std::vector<std::unique_ptr<QORVisColorModifier>> _modifiers;
  QORString _id, _name;
};
