#pragma once

#include <array>
#include <initializer_list>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "ambiance/QORVisParameters.h"
#include "geometry/QOR4x4Matrix.h"
#include "textures/IVisTexturePtr.h"

// The store behind QORVisParameters: records by name, and the order in which they came.
class l_QORVisParameters {
 public:
  using Type = QORVisParameters::EParamType;

  // A type uses only some of the fields.
  struct Record {
    Record(Type type, unsigned flags);
    // Sets the first numbers and tells whether one changed.
    bool SetNumbers(std::initializer_list<double> values);
    bool HasValueOf(const Record& other) const;

    Type type;
    unsigned flags;
    std::array<double, 5> numbers{};  // floats and integers fit without loss
    QORString text;
    IVisTexturePtr texture;
    std::optional<QOR4x4Matrix> matrix;
  };

  // Null unless the name has this type.
  const Record* Find(const char* name, Type type) const;
  // The record for a setter, made anew where that is needed; null where that is not allowed.
  Record* Obtain(const char* name, Type type, unsigned flags);

  std::vector<std::string> order;
  std::map<std::string, Record, std::less<>> records;
  QORVisParameters::EModificationMode mode = QORVisParameters::ModifyAndAdd;
};
