// Shows the material models, and what is drawn of a material.
#include <algorithm>
#include <charconv>
#include <cstdio>
#include <span>
#include <string>
#include <vector>

#include "System/QORHolder.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialModel.h"
#include "materials/VisMaterialPrivateFactory.h"

namespace {

constexpr const char* Usage =
    "materials --list\n"
    "  a line for each parameter of each model:\n"
    "  label, index, name, type, elements, gamma, MAD, minimum, maximum, default\n"
    "materials --translate LABEL [name=value[,value...] ...]\n"
    "  a line for each parameter of the performance material: name, value, multiplier, addend\n";

// Both commands use this one factory, which finds the models and makes the materials.
const VisMaterialPrivateFactory factory;

// With the fewest digits that read back the same.
template <class T>
std::string Join(const std::vector<T>& values) {
  // Commas go before every value but the first, so {0.5, 1, 2} gives 0.5,1,2 and an empty vector
  // gives an empty string. The text ends where ptr points, since to_chars writes no terminating
  // zero.
  std::string text;
  for (const T value : values) {
    char digits[32];
    text.append(text.empty() ? "" : ",").append(digits, std::to_chars(digits, std::end(digits), value).ptr);
  }
  return text;
}

// Empty unless all of it is numbers with commas between them.
template <class T>
std::vector<T> Split(std::string_view text) {
  std::vector<T> values;
  // Each turn reads one number into a new element and then needs either the end or a comma. "1,2"
  // gives two values. Empty text, "1,", "1;2" and a number out of range each give an empty vector,
  // and so does "1.5" when T is int, because reading stops at the point.
  for (const char *next = text.data(), *const end = next + text.size();;) {
    const auto [rest, error] = std::from_chars(next, end, values.emplace_back());
    if (error != std::errc() || (rest != end && *rest != ',')) return {};
    if (rest == end) return values;
    next = rest + 1;
  }
}

// Goes through the model, which holds the description of a parameter; the material holds its
// value.
VisMaterialParameter Describe(const VisMaterial& material, int index) {
  VisMaterialParameter parameter;
  material.GetMaterialModel()->GetParameter(index, parameter);
  return parameter;
}

std::string GetValue(const VisMaterial& material, int index) {
  const VisMaterialParameter parameter = Describe(material, index);
  // The vector must have its full size before the call, which writes through data(). The comma
  // operator then makes sure that the values are filled in before Join reads them. Types other
  // than eInt and eTexture are read as floats.
  const int count = parameter.GetNumberOfElements();
  if (std::vector<int> values(count); parameter.GetType() == VisMaterialParameter::eInt)
    return material.GetParameterValuesi(index, values.data(), count), Join(values);
  if (std::vector<float> values(count); parameter.GetType() != VisMaterialParameter::eTexture)
    return material.GetParameterValuesf(index, values.data(), count), Join(values);
  return "-";
}

// Returns two columns with a tab between them, also when the parameter has no modifier, so that
// the lines of Translate keep the same number of columns.
std::string GetModifier(const VisMaterial& material, int index) {
  const VisMaterialParameter parameter = Describe(material, index);
  if (!parameter.IsMADSupported()) return "-\t-";
  // A multiplier of 1 and an addend of 0 change nothing, which makes them fitting values to start
  // from.
  QORMathVectorf m(1, 1, 1), a(0, 0, 0);
  if (parameter.GetNumberOfElements() == 1) {
    material.GetParameterMADModifier1f(index, m.x, a.x);
    return Join<float>({m.x}) + "\t" + Join<float>({a.x});
  }
  material.GetParameterMADModifier3f(index, m, a);
  return Join<float>({m.x, m.y, m.z}) + "\t" + Join<float>({a.x, a.y, a.z});
}

bool Assign(VisMaterial& material, const std::string& assignment) {
  // Without an equals sign, find gives npos and the lookup gets the whole text; the next test then
  // refuses it. That test has to come before substr(sign + 1), where npos + 1 would wrap to 0 and
  // take the name for the value.
  const size_t sign = assignment.find('=');
  const int index = material.GetParameterIndex(assignment.substr(0, sign).c_str());
  if (sign == std::string::npos || index < 0) return false;
  const VisMaterialParameter parameter = Describe(material, index);
  const int count = parameter.GetNumberOfElements();
  const std::string text = assignment.substr(sign + 1);
  if (parameter.GetType() == VisMaterialParameter::eInt) {
    const std::vector<int> values = Split<int>(text);
    // The count must match exactly: for three elements "1,0,0" is taken and "1,0" refused. Text
    // that Split can't read comes back empty and fails the same test.
    return std::ssize(values) == count &&
           SUCCEEDED(material.SetParameterValuesi(index, values.data(), count));
  }
  const std::vector<float> values = Split<float>(text);
  return std::ssize(values) == count && SUCCEEDED(material.SetParameterValuesf(index, values.data(), count));
}

int List() {
  for (const auto& desc : VisMaterialModelVersion::TypeDesc::supportedMaterialModelVersions) {
    const VisMaterialModel* const model = factory.GetMaterialModel(desc);
    // A new material for each model, to which nothing has been assigned, so GetValue reads the
    // defaults from it.
    const QORHolder<VisMaterial> material(factory.CreateMaterial(model));
    for (int i = 0; i < model->GetNumberOfParameters(); ++i) {
      const VisMaterialParameter parameter = Describe(*material, i);
      float min = 0, max = 1;
      // A parameter without a range gets two dashes, which keeps the default in the tenth column.
      const bool hasRange = SUCCEEDED(model->GetParameterRange(i, min, max));
      const std::string range = hasRange ? Join<float>({min}) + "\t" + Join<float>({max}) : "-\t-";
      std::printf("%s\t%d\t%s\t%s\t%d\t%d\t%d\t%s\t%s\n", model->GetType().ConvertToChar(), i,
                  parameter.GetName().ConvertToChar(), VisMaterialParameter::Convert(parameter.GetType()),
                  parameter.GetNumberOfElements(), parameter.IsGammaCorrection(), parameter.IsMADSupported(),
                  range.c_str(), GetValue(*material, i).c_str());
    }
  }
  return 0;
}

int Translate(const char* label, std::span<char*> assignments) {
  const QORHolder<VisMaterial> material(factory.CreateMaterial(factory.GetMaterialModel(label)));
  if (!material) return std::fprintf(stderr, "There is no model %s\n", label), 1;
  // Assignments are applied from left to right, so a later one for the same name wins. The first
  // that is refused ends the run before anything is printed to stdout.
  for (const char* const assignment : assignments)
    if (!Assign(*material, assignment))
      return std::fprintf(stderr, "%s doesn't take %s\n", label, assignment), 1;
  const VisMaterial& drawn = *factory.GetPerformanceMaterial(*material, false);
  // The type of the model that is drawn comes first, on a line of its own, before the parameters.
  std::printf("%s\n", drawn.GetMaterialModel()->GetType().ConvertToChar());
  for (int i = 0; i < drawn.GetNumberOfParameters(); ++i)
    std::printf("%s\t%s\t%s\n", drawn.GetParameterName(i).ConvertToChar(), GetValue(drawn, i).c_str(),
                GetModifier(drawn, i).c_str());
  return 0;
}

}  // namespace

int main(int argc, char** argv) {
  const std::string_view command = argc > 1 ? argv[1] : "";
  if (command == "--list" && argc == 2) return List();
  // With only a label, argv + 3 equals argv + argc: the span is empty and the material is
  // translated with its defaults.
  if (command == "--translate" && argc > 2) return Translate(argv[2], {argv + 3, argv + argc});
  std::fputs(Usage, stderr);
  // 2 stands for a wrong command line, 1 for a model or an assignment that was refused.
  return 2;
}
