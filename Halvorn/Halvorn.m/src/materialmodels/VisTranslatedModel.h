#pragma once

#include "Math/QORMathPoint.h"
#include "materialmodels/l_VisSpecularGlossinessModel.h"

// One run of a translation into a specular-glossiness material, as its steps see it. Parameters of the input
// go by their names, those of the output by their enumerators.
class QOR_EXPORT VisTranslation {
 public:
  using Target = l_VisSpecularGlossinessModel::Parameter;

  VisTranslation(const VisMaterial& input, VisMaterial& output, int changed)
      : input(input), output(output), _changed(changed) {}

  bool IsFull() const { return _changed == l_VisMaterialModel::AllParameters; }
  // The whole material, or this parameter.
  bool HasChanged(const char* name) const { return IsFull() || _changed == GetIndex(name); }

  int GetIndex(const char* name) const;
  int _pId(Target target) const;

  int GetInt(const char* name) const;
  float GetFloat(const char* name, float preset = 0) const;
  QORMathVectorf GetStoredColor(const char* name) const;
  // After gamma correction.
  QORMathVectorf GetColor(const char* name) const;

  void SetInt(Target target, int value) const;
  void SetFloat(Target target, float value) const;
  void SetColor(Target target, const QORMathVectorf& color) const;

  // As the target's type says: a number takes the first of the three, and a texture has no value.
  void SetValue(Target target, const QORMathVectorf& value) const;
  // A single value becomes a grey, where the target is a colour.
  void PassValue(const char* name, Target target) const;
  // The input's modifier, its multiplier scaled. A single value takes the first factor.
  void PassModifier(const char* name, Target target, const QORMathVectorf& factor) const;
  void PassTexture(const char* name, Target target) const;

  const VisMaterial& input;
  VisMaterial& output;

 private:
  const int _changed;
};

// The letter of a kind that is drawn through a specular-glossiness material. The kind is its name and three
// tables: parameters, fixed settings and steps. What a row can't say is a small function that it names.
class QOR_EXPORT VisTranslatedModel : public l_VisMaterialModel {
 public:
  using Target = VisTranslation::Target;

  // Written by a full translation, before its steps.
  struct Setting {
    enum What : bool { Value, Modifier };  // of one element: multiplier and addend
    Target target;
    VisMaterialKind::Values values = {};
    What what = Value;
  };

  // The settings that kinds share, and those of one kind.
  template <size_t M, size_t N>
  static constexpr std::array<Setting, M + N> Join(const std::array<Setting, M>& shared,
                                                   const Setting (&own)[N]) {
    std::array<Setting, M + N> all = {};
    for (size_t i = 0; i < all.size(); ++i) all[i] = i < M ? shared[i] : own[i - M];
    return all;
  }

  // Runs in a full translation, and when its source or one of its other triggers has changed. The value
  // passes as it is; a factor goes into the multiplier of the target's modifier.
  struct Step {
    enum Passing : bool { WithoutTexture, WithTexture };
    struct Factor : QORMathVectorf {
      Factor(float all) : QORMathVectorf(all, all, all) {}
      Factor(const QORMathVectorf& each) : QORMathVectorf(each) {}
    };

    const char* source;
    Target target;
    Passing passing = WithoutTexture;
    Factor (*factor)(const VisTranslation&) = nullptr;  // without one no modifier passes
    std::array<const char*, 7> otherTriggers = {};
    Factor (*value)(const VisTranslation&) = nullptr;           // in place of the source's
    void (*run)(const VisTranslation&, const Step&) = nullptr;  // in place of Pass
    bool runsAlways = false;  // it corrects a common parameter, and each translation copies all of these

    void Pass(const VisTranslation& translation) const;
    // For `run`: the first release had another scale of glossiness, on which the value is full at `Full`.
    template <int Full>
    static void PassGlossiness(const VisTranslation& translation, const Step& step) {
      step.PassGlossinessUpTo(Full, translation);
    }
    void PassGlossinessUpTo(float full, const VisTranslation& translation) const;
    // The factor with which the input's modifier passes unchanged.
    static Factor One(const VisTranslation&) { return 1.0f; }
  };

  struct Tables {
    VisMaterialKind kind;
    std::span<const Setting> settings = {};
    std::span<const Step> steps = {};
  };

  // The tables must outlive the letter.
  VisTranslatedModel(const TypeDesc& desc, const Tables& tables)
      : l_VisMaterialModel(desc, tables.kind), _tables(tables) {}

  // An output of another model is written, always in full, through a specular-glossiness material.
  HRESULT UpdatePerformanceMaterial(const VisMaterial& ipMat, VisMaterial& opPerfMat,
                                    int iParamIndex) const override;

 private:
  const Tables& _tables;
};

// The letter class of a kind.
template <VisMaterialModelVersion::Type type, const VisTranslatedModel::Tables& tables>
class VisTranslatedKind : public VisTranslatedModel {
 public:
  explicit VisTranslatedKind(VisMaterialModelVersion::Release release)
      : VisTranslatedModel({type, release}, tables) {}
};
