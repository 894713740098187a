#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

// What old files say of the shader of a material: its name and the values of its parameters.
struct QORIShaderDesc {
  struct Parameter {
    enum Type : uint32_t { eFloat = 1, eColor = 2, eText = 4, eFloat2 = 5, eFloat3 = 6 };

    std::string name;
    Type type = eFloat;
    std::array<float, 4> values = {};
    std::string text = {};  // of a texture: its file
  };

  std::string name;
  std::vector<Parameter> parameters;
};
using ShaderDescParameter = QORIShaderDesc::Parameter;
