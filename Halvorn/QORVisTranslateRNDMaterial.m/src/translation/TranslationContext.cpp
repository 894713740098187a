/*
 * Looks up shader values along a chain of catalogs, converts numbers from and to text, and applies
 * values to the material. The constructor fixes the first catalog and then opens the trace, which
 * the message methods reach through one shared formatter. The material setters return nothing, so
 * a failed call on the material shows up as an error in the trace and the translation goes on.
 */
#include "translation/TranslationContext.h"

#include <cmath>
#include <cstdarg>
#include <set>

#include "System/QORCatalogs.h"
#include "System/QORTrace.h"
#include "geometry/QOR3x3Matrix.h"

namespace {

constexpr char CatalogSuffix[] = "_UnstreamQMV_WEQ";

enum class Level { Information, Warning, Error };

// Text beyond 2047 characters is cut off. The finished text goes out through "%s", so that percent
// signs in it aren't read as a format again.
void Write(const ZMOSysTrace* trace, Level level, const char* format, va_list arguments) {
  if (!trace) return;
  char text[2048];
  std::vsnprintf(text, sizeof text, format, arguments);
  if (level == Level::Information) trace->Info("%s", text);
  if (level == Level::Warning) trace->Warning("%s", text);
  if (level == Level::Error) trace->Error(__FILE__, __LINE__, "%s", text);
}

// No value means that the entry is missing. An entry with empty text still counts as found and
// ends the search in LookupCatalogValue.
std::optional<std::string> Find(const std::string& catalog, const std::string& key) {
  QORUnicodeString value;
  if (!QORRscCatalog::BuildResource(catalog.c_str(), key.c_str(), value)) return {};
  return value.ConvertToChar();
}

}  // namespace

TranslationContext::TranslationContext(const QORIShaderDesc& description, QORIPhysicalMaterial& material)
    : description(description), material(material), catalog(description.name + CatalogSuffix) {
  ZMOSysTraceCreate__(_trace, "QORVisRmaVisuTranslatorOVL");
  Info("Using catalog %s, shader description %s", catalog.c_str(), description.name.c_str());
}

TranslationContext::~TranslationContext() {
  ZMOSysTraceDestroy__(_trace);
}

std::optional<std::string> TranslationContext::LookupCatalogValue(const std::string& key) const {
  std::set<std::string> visited;
  // The nearest catalog wins. A name that is already in the set ends the loop, so catalogs that
  // inherit from each other in a circle give no value instead of looping forever.
  for (std::string current = catalog; visited.insert(current).second;) {
    if (const std::optional value = Find(current, key)) {
      Info("Value %s found in %s", key.c_str(), current.c_str());
      return value;
    }
    const std::optional parent = Find(current, "InheritsFrom");
    if (!parent) break;
    // Catalogs name their parent without the suffix.
    current = *parent + CatalogSuffix;
    Info("Value %s not found, continuing in %s", key.c_str(), current.c_str());
  }
  return {};
}

const ShaderDescParameter* TranslationContext::FindShaderParameter(const std::string& name) const {
  const auto found = std::ranges::find(description.parameters, name, &ShaderDescParameter::name);
  // An empty name gives null even if a parameter has an empty name. The pointer leads into the
  // description's own list.
  return name.empty() || found == description.parameters.end() ? nullptr : &*found;
}

// A macro, because va_start must stand in the variadic function itself. It relies on the last
// named parameter being called format.
#define WriteArguments(level)              \
  va_list arguments;                       \
  va_start(arguments, format);             \
  Write(_trace, level, format, arguments); \
  va_end(arguments)

void TranslationContext::Info(const char* format, ...) const {
  WriteArguments(Level::Information);
}

void TranslationContext::Warning(const char* format, ...) const {
  WriteArguments(Level::Warning);
}

void TranslationContext::Error(const char* format, ...) const {
  WriteArguments(Level::Error);
}

void TranslationContext::Report(bool succeeded, const char* format, ...) const {
  WriteArguments(succeeded ? Level::Information : Level::Error);
}

void TranslationContext::SetAlphaMode(KLT::AlphaMode::Type mode, const char* how) const {
  Report(SUCCEEDED(material.SetAlphaMode(mode)), "Alpha Mode %s to %s", how, KLT::GetName(mode));
}

void TranslationContext::SetMappingOperator(KLT::MappingOperator::Type type) const {
  Report(SUCCEEDED(material.SetMappingOperator(type)), "Mapping Operator updated to e%s", KLT::GetName(type));
}

void TranslationContext::Rescale(Placement& placement, const std::array<float, 2>& size) const {
  constexpr float Percent = 0.01f;
  const std::array previous = placement.scale;
  // The old scale counts as a percentage of the size: 50 with a size of 4 gives 50 * 0.01 * 4 = 2.
  for (int i = 0; i < 2; ++i) placement.scale[i] = previous[i] * Percent * size[i];
  Info("Scale computed for OVL { previous = %s, next = %s }", Print(previous).c_str(),
       Print(placement.scale).c_str());
}

void TranslationContext::SetPlacement(const Placement& placement) const {
  const auto& [flip, scale, offset, rotation] = placement;
  // Each row is divided by its own scale, so neither scale may be zero. Without rotation or flip,
  // scales of 2 and 4 give the rows (0.5, 0) and (0, 0.25). The offset is passed on unscaled.
  const float cos = std::cos(rotation[0]), sin = std::sin(rotation[0]);
  const float axes[2][2] = {{flip[0] * cos / scale[0], flip[1] * sin / scale[0]},
                            {-flip[0] * sin / scale[1], flip[1] * cos / scale[1]}};
  Report(SUCCEEDED(material.SetUvTransformation(QOR3x3Matrix(axes, QORMathPoint2Df(offset[0], offset[1])))),
         "UvTransformation updated");
}

bool TranslationContext::ReadNumbers(const std::string& text, std::span<float> numbers) {
  const char* at = text.c_str();
  for (float& number : numbers) {
    char* end;
    const float read = std::strtof(at, &end);
    // strtof skips white space but no commas: for two numbers "1 2" succeeds, while "1,2" stores 1
    // and then fails. Text after the last number is ignored.
    if (end == at) return false;
    number = read;
    at = end;
  }
  return true;
}

std::string TranslationContext::PrintList(std::span<const float> numbers) {
  std::string text;
  // Print gets a span of one number here and formats it itself, so the two methods don't call each
  // other endlessly.
  for (const float& number : numbers) text += (text.empty() ? "( " : ", ") + Print({&number, 1});
  return text + " )";
}

std::string TranslationContext::Print(std::span<const float> numbers) {
  if (numbers.size() != 1) return PrintList(numbers);
  // Enough for the largest float, which takes 44 characters with its sign and three decimals.
  char text[64];
  std::snprintf(text, sizeof text, "%.3f", numbers[0]);
  return text;
}
