#pragma once

#include <string>

#include "System/QORBaseUnknown.h"
#include "System/QORHandler.h"
#include "System/QORUnicodeString.h"
#include "base/QORVizBaseIUnknown.h"

class QORStreamer;

// An effect as files know it: by its name. Counted.
class QOR_EXPORT QORIShaderEffect : public QORVizBaseIUnknown {
 public:
  virtual const char* GetName() const = 0;
  // It keeps a copy.
  virtual void SetName(const char* name) = 0;
  // For what an effect has beside its name.
  virtual void Stream(QORStreamer&) {}
  virtual void UnStream(QORStreamer&) {}
};

// One that is nothing but its name.
class QOR_EXPORT QORStreamShaderEffect final : public QORIShaderEffect {
 public:
  explicit QORStreamShaderEffect(const char* name = nullptr) { SetName(name); }
  const char* GetName() const override { return _name.c_str(); }
  void SetName(const char* name) override { _name = name ? name : ""; }

 private:
  std::string _name;
};

// Of a component that files name as the source of effects.
class QOR_EXPORT QORIShaderEffectProvider : public QORBaseUnknown {
  QORDeclareClass;

  // With a reference for the caller; null when it has none.
  virtual QORIShaderEffect* GetEffect(const QORUnicodeString& uuid) = 0;
};

// The record of an effect among the resources of a file.
class QOR_EXPORT QORShaderEffectAbstraction {
 public:
  explicit QORShaderEffectAbstraction(QORIShaderEffect* effect = nullptr) { SetEffect(effect); }
  virtual ~QORShaderEffectAbstraction() = default;

  // Takes its name and empties the other texts; null leaves them.
  void SetEffect(QORIShaderEffect* effect);
  QORIShaderEffect* GetEffect() const { return _effect; }
  const QORUnicodeString& GetName() const { return _name; }
  const QORUnicodeString& GetShaderBuffer() const { return _shaderBuffer; }
  const QORUnicodeString& GetProviderName() const { return _providerName; }
  const QORUnicodeString& GetUUID() const { return _uuid; }

  // Name and shader buffer; the effect gets the name that is read.
  void Stream(QORStreamer& streamer) const;
  void Unstream(QORStreamer& streamer);

 private:
  QORHandler<QORIShaderEffect> _effect;
  QORUnicodeString _name, _shaderBuffer, _providerName, _uuid;
};
