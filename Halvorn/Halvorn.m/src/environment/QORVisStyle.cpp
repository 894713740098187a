/*
 * Builds a style from an ordered chain of effects and a list of colour modifiers, and applies both
 * to the data of an infinite environment. Create asks the factory for a predefined style first and
 * then turns to the settings; both ways fill the style through AddEffect and AddBgColorModifier.
 * Edits of the chain mark the style through SetModify, the getters don't. Read and Write are
 * counterparts over a QORVisStreamer, and the dump of source text uses the same Write. The static
 * functions at the end work on the stored styles alone.
 */
#include "environment/QORVisStyle.h"

#include <algorithm>
#include <string>

#include "System/QORCheck.h"
#include "ambiance/QORVisInfiniteEnvironmentExtendedData.h"
#include "ambiance/QORVisStreamer.h"
#include "environment/QORVisStyleFactory.h"

QORImplementClass(QORVisStyle, QORVisInfiniteEnvironmentOverload);

namespace {

// Reading, saving and deleting all go through this one name. Styles stored under it would no
// longer be found if the text changed.
constexpr const char* Repository = "VisStyleOVL";

}  // namespace

QORVisStyle::QORVisStyle(const QORString& id) : _id(id) {}

QORVisStyle::~QORVisStyle() = default;

// A predefined identifier hides a stored style of the same name, because the factory is asked
// first. An unknown one is no failure: the style comes back empty, but carries the identifier.
QORVisStyle* QORVisStyle::Create(const QORString& id) {
  if (id.IsEmpty() || id == "None") return nullptr;
  if (QORVisStyle* const predefined = QORVisStyleFactory::Create(id)) return predefined;
  auto* const style = new QORVisStyle(id);
  QORVisStreamer streamer;
  InitStreamer(streamer);
  if (SUCCEEDED(streamer.FindName(id))) style->Read(streamer, id);
  return style;
}

void QORVisStyle::Overload(QORVisInfiniteEnvironmentExtendedData& data) const {
  for (const auto& effect : _effects) effect->ApplicateOverload(data);
  // Only a fully opaque ground is touched: 255 becomes 254, while 254 or 100 stay as they are.
  if (QORVisColor& ground = data.Plane(0)._color; ground.Alpha() == 255) ground.SetAlpha(254);
  // The style owns its modifiers through unique_ptr, so the data get clones with a lifetime of
  // their own.
  for (const auto& modifier : _modifiers) data.AddBgColorModifier(modifier->Clone());
}

void QORVisStyle::AddBgColorModifier(QORVisColorModifier* modifier) {
  // A pointer that is held already would get a second unique_ptr and be deleted twice. It is
  // ignored like null, and the style isn't marked as modified.
  if (!modifier || std::ranges::count(_modifiers, modifier, &std::unique_ptr<QORVisColorModifier>::get))
    return;
  _modifiers.emplace_back(modifier);
  SetModify();
}

int QORVisStyle::AddEffect(const QORVisEffectData& effect) {
  // Taken before the push, so it is the index of the new effect: 0 in an empty chain, 2 after two
  // others.
  const int index = static_cast<int>(_effects.size());
  _effects.push_back(QORHandler<QORVisEffectOverload>::Adopt(QORVisEffectOverload::Create(effect, 0)));
  AfterEdit(_effects.back()->ModifyPosition(QORVisAfterAll));
  return index;
}

// Marks the style even if the result is a failure, and passes the result on unchanged, so that an
// edit fits into one expression.
HRESULT QORVisStyle::AfterEdit(HRESULT result) {
  SetModify();
  return result;
}

HRESULT QORVisStyle::RemoveEffect(unsigned index) {
  if (!Has(index)) return E_FAIL;
  // Later effects move up by one: once index 1 of three is removed, the former 2 is reached as 1.
  _effects.erase(_effects.begin() + index);
  return AfterEdit(S_OK);
}

void QORVisStyle::RemoveAllEffects() {
  _effects.clear();
  SetModify();
}

HRESULT QORVisStyle::SwapEffects(unsigned first, unsigned second) {
  if (!Has(first) || !Has(second)) return E_FAIL;
  std::swap(_effects[first], _effects[second]);
  return AfterEdit(S_OK);
}

// As in the edits below, Has keeps an index beyond the chain from reaching the vector, and the
// style then stays unmarked.
HRESULT QORVisStyle::Activate(unsigned index, bool on) {
  return Has(index) ? AfterEdit(_effects[index]->Activate(on)) : E_FAIL;
}

HRESULT QORVisStyle::ModifyRecursivity(unsigned index, unsigned passes) {
  return Has(index) ? AfterEdit(_effects[index]->ModifyRecursivity(passes)) : E_FAIL;
}

HRESULT QORVisStyle::ModifyEffectParameters(unsigned index, const QORVisParameters& parameters) {
  return Has(index) ? AfterEdit(_effects[index]->ModifyParameters(parameters)) : E_FAIL;
}

HRESULT QORVisStyle::ModifyEffectParamValue(unsigned index, const char* name, float value) {
  return Has(index) ? AfterEdit(_effects[index]->ModifyParamValue(name, value)) : E_FAIL;
}

HRESULT QORVisStyle::ModifyEffectParamValue(unsigned index, const char* name, const QORVisColorf& color) {
  return Has(index) ? AfterEdit(_effects[index]->ModifyParamValue(name, color)) : E_FAIL;
}

HRESULT QORVisStyle::ModifyEffectParamValue(unsigned index, const char* name, const QORString& textureFile) {
  return Has(index) ? AfterEdit(_effects[index]->ModifyParamValue(name, textureFile)) : E_FAIL;
}

HRESULT QORVisStyle::GetEffectData(unsigned index, QORVisEffectData& effect) const {
  return Has(index) ? _effects[index]->GetData(effect) : E_FAIL;
}

HRESULT QORVisStyle::GetEffectParameters(unsigned index, QORVisParameters& parameters) const {
  return Has(index) ? _effects[index]->GetParameters(parameters) : E_FAIL;
}

HRESULT QORVisStyle::GetEffectParamName(unsigned index, unsigned parameter, QORString& name) const {
  return Has(index) ? _effects[index]->GetParamName(parameter, name) : E_FAIL;
}

HRESULT QORVisStyle::GetEffectParamValue(unsigned index, const char* name, float& value, float& lower,
                                         float& upper, float& step) const {
  return Has(index) ? _effects[index]->GetParamValue(name, value, lower, upper, step) : E_FAIL;
}

HRESULT QORVisStyle::GetEffectParamValue(unsigned index, const char* name, QORVisColorf& color) const {
  return Has(index) ? _effects[index]->GetParamValue(name, color) : E_FAIL;
}

HRESULT QORVisStyle::GetEffectParamValue(unsigned index, const char* name, QORString& textureFile) const {
  return Has(index) ? _effects[index]->GetParamValue(name, textureFile) : E_FAIL;
}

void QORVisStyle::InitStreamer(QORVisStreamer& streamer) {
  streamer.Open(Repository);
}

static std::string GetNumberKey(size_t index) {
  return "Value" + std::to_string(index);
}

void QORVisStyle::Read(QORVisStreamer& streamer, const QORString& id) {
  const QORVisStreamer::Level level(streamer, id);
  streamer.ReadString("Name", _name);
  // Appends to the effects that are there already; Create calls this on a new style.
  for (const QORVisEffectData& effect : streamer.ReadEffects()) AddEffect(effect);
  ReadModifiers(streamer);
}

void QORVisStyle::ReadModifiers(QORVisStreamer& streamer) {
  const QORVisStreamer::Level all(streamer, "Modifiers");
  unsigned count = 0;
  streamer.ReadUInt("Num", count);
  for (unsigned i = 0; i < streamer.LimitCount(count); ++i) {
    const QORVisStreamer::Level level(streamer, "Modifier", i);
    QORString kind;
    streamer.ReadString("Kind", kind);
    std::vector<float> numbers;
    // The numbers have no stored count, the first missing key ends them. With Value0, Value1 and
    // Value3 stored, two are read.
    for (float number; streamer.ReadFloat(GetNumberKey(numbers.size()).c_str(), number);)
      numbers.push_back(number);
    // A null from Create is dropped by AddBgColorModifier, and the loop goes on with the next
    // modifier.
    AddBgColorModifier(QORVisColorModifier::Create(kind.CastToCharPtr(), numbers));
  }
}

void QORVisStyle::WriteModifiers(QORVisStreamer& streamer) const {
  const QORVisStreamer::Level all(streamer, "Modifiers");
  unsigned count = 0;
  std::vector<float> numbers;
  for (const auto& modifier : _modifiers) {
    const char* const kind = modifier->GetKind(numbers);
    if (!QORCheckTrue(kind, "Style: a modifier of this class can't be stored")) continue;
    // The count rises only for modifiers that are written, so the numbering has no gaps: if the
    // second of three has no kind, the levels are 0 and 1, and Num is 2.
    const QORVisStreamer::Level level(streamer, "Modifier", count++);
    streamer.WriteString("Kind", kind);
    for (size_t i = 0; i < numbers.size(); ++i) streamer.WriteFloat(GetNumberKey(i).c_str(), numbers[i]);
  }
  streamer.WriteUInt("Num", count);
}

void QORVisStyle::Write(QORVisStreamer& streamer, const QORString& id) const {
  const QORVisStreamer::Level level(streamer, id);
  streamer.WriteUInt("Version", 0);
  streamer.WriteString("Name", _name);
  streamer.WriteSectionComment("Effects");
  std::vector<QORVisEffectData> effects;
  for (const auto& effect : _effects) effect->GetData(effects.emplace_back());
  streamer.WriteEffects(effects);
  WriteModifiers(streamer);
}

void QORVisStyle::SaveToSettings(const QORString& id) const {
  if (id.IsEmpty()) return;
  QORVisStreamer streamer(Repository);
  // Create reads a style only if FindName succeeds, so the name is entered along with the values.
  streamer.AddName(id);
  Write(streamer, id);
}

void QORVisStyle::DumpCCode(QORUnicodeString& code) const {
  QORVisStreamer streamer;
  streamer.BeginDump("QORVisStyle");
  Write(streamer, "");
  code = streamer.TakeCode("");
}

unsigned QORVisStyle::GetStyleNumberInSettings() {
  return QORVisStreamer(Repository).ReadTotal();
}

HRESULT QORVisStyle::GetStyleIDFromSettings(unsigned index, QORString& id, QORString& name) {
  QORVisStreamer streamer(Repository);
  // The identifier read here is also the level to open for the name, so after a failure the name
  // stays untouched.
  if (FAILED(streamer.ReadName(index, id))) return E_FAIL;
  const QORVisStreamer::Level level(streamer, id);
  streamer.ReadString("Name", name);
  return S_OK;
}

HRESULT QORVisStyle::IsPresentInSettings(const QORString& id) {
  return QORVisStreamer(Repository).FindName(id);
}

void QORVisStyle::DeleteInSettings(const QORString& id) {
  QORVisStreamer(Repository).RemoveName(id);
}

void QORVisStyle::DeleteAllInSettings() {
  QORVisStreamer(Repository).ClearNames();
}

HRESULT QORVisStyle::SwapInSettings(unsigned first, unsigned second) {
  return QORVisStreamer(Repository).SwapNames(first, second);
}
