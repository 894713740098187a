/*
 * Keeps the visualization settings in an array of atomics that mirrors the repository, so that
 * reading takes no lock. A table gives each attribute its key, kind, default and limits, and the
 * code for loading, checking and storing works from it. Setters check the value, then Store writes
 * the repository and the cache and, once the mutex is free, tells those who depend on the setting.
 * Initialize rebuilds the whole cache in layers, at construction, after a rollback or reset and
 * when the repository reports an update.
 */
#include "settings/QORVizVisualizationSettingCtrl.h"

#include <algorithm>
#include <cstddef>
#include <deque>
#include <limits>
#include <new>
#include <type_traits>

#include "System/QORGetEnv.h"
#include "System/QORRecord.h"
#include "System/QORReportsAfterLock.h"
#include "composites/QORSGOptionManager.h"
#include "graph/QORSettingChange.h"

QORImplementClass(QORVizVisualizationSettingCtrl, QORSysSettingController);

namespace {

using Settings = QORVizVisualizationSettingCtrl;

constexpr const char* repositoryName = "VisualizationRepository";

// Decides how a value travels to and from the repository: as one uint32_t, as one float, or as an
// array of three components. In the cache each kind fits into 32 bits.
enum class Kind : uint8_t { Number, Float, Color };

struct Row {
  static constexpr double infinity = std::numeric_limits<double>::infinity();

  const char* names[3];  // attribute, key, null: as a parameter map has them
  Kind kind;
  Settings::Group group;
  // A double holds every uint32_t and every float exactly, so one field serves numbers, floats and
  // packed colours.
  double initial;
  double smallest = -infinity;
  double greatest = infinity;
};

// The variadic part is the initial value, which the smallest and the greatest may follow. Limits
// that are left out stay infinite.
#define Value(Type, Name, Key, Group, ...)                   \
  {{#Name, Key, nullptr},                                    \
   std::is_same_v<Type, float> ? Kind::Float : Kind::Number, \
   Settings::Group,                                          \
   __VA_ARGS__},
#define Color(Name, Key, Group, Initial) {{#Name, Key, nullptr}, Kind::Color, Settings::Group, Initial},
// Rows are found by rows[attribute], so they must stand in the order of the enum Attribute. Both
// come from the same two lists; the assertion below compares only the counts.
constexpr Row rows[] = {QORVisualizationAttributes(Value, Color) QORFurtherVisualizationAttributes(Value)};
#undef Value
#undef Color
static_assert(std::size(rows) == Settings::AttributeCount);

// The maps lead from attributes to keys when attributes are reset by name.
const QORSysParamMap* MakeParamMaps() {
  static QORSysParamMap* chain = nullptr;
  // A deque leaves its elements in place when it grows, so the addresses of earlier maps stay
  // valid. It is never destroyed, like the controller that uses the maps.
  static auto& maps = *new std::deque<QORSysParamMap>;
  for (const Row& row : rows) maps.emplace_back(&chain, row.names);
  return chain;
}

// What is kept of them, beside what is read anew by each frame, pick or edit.
constexpr struct {
  Settings::Attribute attribute;
  QORSettingUse use;
} uses[] = {{Settings::AllZBufferElementMode, QORSettingUse::RecordedLook},
            {Settings::BorderEdgesMode, QORSettingUse::RecordedLook},
            {Settings::BorderEdgesRGB, QORSettingUse::RecordedLook},
            {Settings::BorderEdgesThickness, QORSettingUse::RecordedLook},
            {Settings::NoZBufferSelectionMode, QORSettingUse::RecordedLook},
            {Settings::OpaqueFaces, QORSettingUse::RecordedLook},
            {Settings::AxisSystemLength, QORSettingUse::SymbolLength},
            {Settings::Viz3DAccuracyMode, QORSettingUse::Accuracy},
            {Settings::Viz3DFixedAccuracy, QORSettingUse::Accuracy},
            {Settings::Viz3DProportionnalAccuracy, QORSettingUse::Accuracy}};

bool IsReplaying() {
  const QORRecord* const record = QORRecord::GetMain();
  return record && record->IsReplay();
}

// Older repositories keep some settings in one array.
void ReadFormerBlock(const QORSettingRepository& repository, uint32_t* values) {
  constexpr struct {
    int place;
    Settings::Attribute attribute;
  } places[] = {{22, Settings::Outline},
                {23, Settings::CompassConfiguration},
                {33, Settings::AnimationEdgeMode},
                {36, Settings::HiddenEdgeMode},
                {37, Settings::UndoMode},
                {44, Settings::IsoparGenerationMode},
                {57, Settings::SharpeSmoothEdgesRatio},
                {74, Settings::AxisSystemLength}};
  constexpr int size = 85;
  uint32_t block[size];
  // Only an array of exactly 85 numbers is taken; otherwise the values stay as they are. Place 74,
  // for instance, goes to AxisSystemLength.
  if (repository.IsPresent("Integers", "int") != size) return;
  repository.ReadSetting("Integers", block, size);
  for (const auto [place, attribute] : places) values[attribute] = block[place];
}

}  // namespace

// Constant initialisation makes this null before any dynamic initialiser runs, so a static
// constructor elsewhere may call Get and is led to Make.
constinit std::atomic<QORVizVisualizationSettingCtrl*> QORVizVisualizationSettingCtrl::_instance{nullptr};

// Threads that arrive together wait until one has run the constructor, then each stores the same
// pointer. The release store pairs with the acquire load in Get: whoever sees the pointer also
// sees a filled cache. While the constructor runs, _instance is still null, so nothing called from
// there may call Get, which would enter the initialisation of made again.
QORVizVisualizationSettingCtrl& QORVizVisualizationSettingCtrl::Make() {
  alignas(QORVizVisualizationSettingCtrl) static std::byte place[sizeof(QORVizVisualizationSettingCtrl)];
  const QORReportsAfterLock reports;  // of a damaged file: a sink may ask for settings
  static auto* const made = new (place) QORVizVisualizationSettingCtrl;
  _instance.store(made, std::memory_order_release);
  return *made;
}

QORVizVisualizationSettingCtrl::QORVizVisualizationSettingCtrl() : QORSysSettingController(repositoryName) {
  SetParamMaps(MakeParamMaps());
  // Subscribed before the first load, so that a change in between leads to another Initialize
  // instead of being missed.
  AddCallback(this, QORSysSettingRepository::GetRepository(repositoryName),
              QORSysSettingRepository::QORSysSettingRepository_Updated(),
              &QORVizVisualizationSettingCtrl::OnRepositoryUpdated);
  Initialize();
}

void QORVizVisualizationSettingCtrl::OnRepositoryUpdated(const char*, void*, QORNotification*, void*, int) {
  Initialize();
}

HRESULT QORVizVisualizationSettingCtrl::GetSettingController(const IID& iid, void** out) {
  return out ? Get().QueryInterface(iid, out) : E_FAIL;
}

const char* QORVizVisualizationSettingCtrl::GetKey(Attribute attribute) {
  return rows[attribute].names[1];
}

// Readers go on meanwhile: they meet the former value of a setting or the new one.
HRESULT QORVizVisualizationSettingCtrl::Initialize() {
  uint32_t values[AttributeCount];
  bool hasChanged[AttributeCount];
  {
    // Held from reading the repository until the cache is filled; otherwise a Store in between
    // could be overwritten with an older value.
    const std::lock_guard lock(_mutex);
    ApplyDefaultValues(values);
    LoadFromRepository(values);
    // In a new controller the cache holds zeros, so the first time each value other than 0 counts
    // as changed.
    for (int i = 0; i < AttributeCount; ++i)
      hasChanged[i] = _values[i].exchange(values[i], std::memory_order_relaxed) != values[i];
  }
  // Told without the lock, because a listener that sets a setting gets to Store, which locks the
  // same mutex.
  TellChanges(hasChanged);
  return S_OK;
}

// A use is told once for each changed attribute: new values of BorderEdgesMode and OpaqueFaces
// tell RecordedLook twice.
void QORVizVisualizationSettingCtrl::TellChanges(const bool* hasChanged) {
  for (const auto [attribute, use] : uses) {
    if (hasChanged[attribute]) QORTellSettingChange(use);
  }
}

void QORVizVisualizationSettingCtrl::ApplyDefaultValues(uint32_t* values) {
  for (int i = 0; i < AttributeCount; ++i) values[i] = GetDefault(Attribute(i));
}

void QORVizVisualizationSettingCtrl::LoadFromRepository(uint32_t* values) {
  // The former array comes first, so that a setting stored under its own key outweighs it.
  ReadFormerBlock(*QORSettingRepository::GetRepository(repositoryName), values);
  for (int i = 0; i < AttributeCount; ++i) ReadStored(Attribute(i), values[i]);
  // Needs the level of detail, which the loop above has just read.
  values[StaticCull] = ReadCull(StaticCull, values[StaticLOD]);
  values[DynamicCull] = ReadCull(DynamicCull, values[DynamicLOD]);
  ApplyFormerDefaults(values);
}

void QORVizVisualizationSettingCtrl::ReadStored(Attribute attribute, uint32_t& value) const {
  // Both are chosen anew by each process.
  if (attribute == OcclusionCullingMode || (attribute == ShaderMode && !IsReplaying())) return;
  const char* const key = GetKey(attribute);
  if (rows[attribute].kind == Kind::Float) {
    float number;
    if (ReadAttr(key, &number)) value = std::bit_cast<uint32_t>(number);
  } else if (rows[attribute].kind == Kind::Color) {
    uint32_t color[3];
    if (ReadAttr(key, color, 3) != 3) return;
    // A component above 255 would spill into its neighbour when packed; 300 becomes 255.
    for (uint32_t& component : color) component = std::min(component, 0xFFu);
    value = color[0] << 16 | color[1] << 8 | color[2];
  } else {
    // The number isn't compared with the limits of its row here; the reader for QORVizSettingMode
    // does so at each call.
    ReadAttr(key, &value);
  }
}

// As long as nobody has chosen the size from which on elements are drawn, it follows from the level of
// detail. It isn't stored then: it would pass for the user's choice, which outweighs later levels and the
// administrator's size.
uint32_t QORVizVisualizationSettingCtrl::ReadCull(Attribute cull, uint32_t levelOfDetail) const {
  uint32_t stored;
  if (ReadAttr(GetKey(cull), &stored)) return stored;
  const auto level = std::bit_cast<float>(levelOfDetail);
  // The fraction is dropped and the result lies between 2 and 400: 5.7 gives 5, 1.5 gives 2 and
  // 1000 gives 400.
  return level >= 2 ? static_cast<uint32_t>(std::min(level, 400.f)) : 2;
}

uint32_t QORVizVisualizationSettingCtrl::GetDefault(Attribute attribute) {
  const Row& row = rows[attribute];
  float number = static_cast<float>(row.initial);
  if (row.kind == Kind::Float) return std::bit_cast<uint32_t>(number);
  if (attribute != LDHTargetFramerate) return static_cast<uint32_t>(row.initial);
  // The option manager may replace the row's default. The clamp comes before the conversion, since
  // converting a negative or too large float to uint32_t is undefined.
  GetSGOptionValueFromDefaultContext(LDH_TARGET_FPS, number);
  return static_cast<uint32_t>(std::clamp(number, 0.f, 1e6f));
}

HRESULT QORVizVisualizationSettingCtrl::Rollback() {
  QORSysSettingController::Rollback();
  // The base class knows nothing of the cache, so it is filled again here.
  return Initialize();
}

HRESULT QORVizVisualizationSettingCtrl::ResetToAdminValues(const char* const* attributes, int count) {
  QORSysSettingController::ResetToAdminValues(attributes, count);
  return Initialize();
}

// These are attribute names, not keys, as ResetToAdminValues takes them. The pointers lead to
// string literals and stay valid.
std::vector<const char*> QORVizVisualizationSettingCtrl::GetAttributeNames(Group group) {
  std::vector<const char*> names;
  for (const Row& row : rows) {
    if (row.group == group) names.push_back(row.names[0]);
  }
  return names;
}

void QORVizVisualizationSettingCtrl::WriteDefaults() {
  // This stores StaticCull and DynamicCull too, so they no longer follow the level of detail
  // afterwards. Each Store locks for itself, so readers may meet a mixture meanwhile.
  for (int i = 0; i < AttributeCount; ++i) Store(Attribute(i), GetDefault(Attribute(i)));
  // These two differ from what holds as long as nothing is stored.
  Store(OpaqueFaces, 1);
  Store(GhostedTransparencyValue, 0);
}

void QORVizVisualizationSettingCtrl::Read(Attribute attribute, QORVizSettingMode& mode) const {
  const uint32_t value = Read(attribute);
  // Zero passes even where the smallest value is greater. With limits of 1 to 5, a stored 7 leaves
  // the output alone, while 0 gets through and becomes 1 for TransparencyMode.
  if (value != 0 && (value < rows[attribute].smallest || value > rows[attribute].greatest)) return;
  mode = QORVizSettingMode{attribute == TransparencyMode && value == 0 ? 1 : value};
}

HRESULT QORVizVisualizationSettingCtrl::Write(Attribute attribute, QORVizSettingMode mode) {
  uint32_t value = static_cast<uint32_t>(mode);
  if (attribute == TransparencyMode && value == 0) value = 1;
  const bool exists = value >= rows[attribute].smallest && value <= rows[attribute].greatest;
  // A mode outside the limits is stored as 0, whereas the overload for numbers refuses it with
  // E_FAIL.
  return Store(attribute, exists ? value : 0);
}

HRESULT QORVizVisualizationSettingCtrl::Write(Attribute attribute, uint32_t value) {
  const double greatest =
      attribute == AccuratePickingWindowSize ? Read(PickingWindowSize) : rows[attribute].greatest;
  return value >= rows[attribute].smallest && value <= greatest ? Store(attribute, value) : E_FAIL;
}

// An accuracy that is written is also the one that holds from then on.
HRESULT QORVizVisualizationSettingCtrl::Write(Attribute attribute, float value) {
  const bool is3D = attribute == Viz3DFixedAccuracy || attribute == Viz3DProportionnalAccuracy;
  const bool is2D = attribute == Viz2DFixedAccuracy || attribute == Viz2DProportionnalAccuracy;
  const double smallest = is3D && QORGetEnv("QOR_ALLOWED_ACCURACY_10-3") ? 0.001f : rows[attribute].smallest;
  // Written as a negated conjunction so that a NaN, which fails each comparison, is refused as
  // well.
  if (!(value >= smallest && value <= rows[attribute].greatest)) return E_FAIL;
  // The comparison yields the mode: 1 for the fixed accuracy, 0 for the proportional one.
  if (is3D) Store(Viz3DAccuracyMode, attribute == Viz3DFixedAccuracy);
  if (is2D) Store(Viz2DAccuracyMode, attribute == Viz2DFixedAccuracy);
  return Store(attribute, std::bit_cast<uint32_t>(value));
}

HRESULT QORVizVisualizationSettingCtrl::Store(Attribute attribute, uint32_t value) {
  const char* const key = GetKey(attribute);
  std::unique_lock lock(_mutex);
  int written;
  if (rows[attribute].kind == Kind::Float) {
    const auto number = std::bit_cast<float>(value);
    written = WriteAttr(key, &number);
  } else if (rows[attribute].kind == Kind::Color) {
    const uint32_t color[] = {value >> 16, value >> 8 & 0xFF, value & 0xFF};
    written = WriteAttr(key, color, 3);
  } else {
    written = WriteAttr(key, &value);
  }
  // When the repository refuses the value, the cache keeps the former one and nobody is told.
  if (written <= 0) return E_FAIL;
  bool hasChanged[AttributeCount] = {};
  hasChanged[attribute] = _values[attribute].exchange(value, std::memory_order_relaxed) != value;
  // ReadCull returns a size that is stored, so only one that nobody chose moves along: a new level
  // of 8 then gives 8.
  if (attribute == StaticLOD) _values[StaticCull] = ReadCull(StaticCull, value);
  if (attribute == DynamicLOD) _values[DynamicCull] = ReadCull(DynamicCull, value);
  lock.unlock();
  TellChanges(hasChanged);
  return S_OK;
}

HRESULT QORVizVisualizationSettingCtrl::GetBackFaceCullingMode(bool& on) const {
  const uint32_t mode = Read(BackFaceCullingMode);
  // Modes 1 and 2 are on, 0 and 3 off. Above 3 the output stays as it was, though the answer is
  // still S_OK.
  if (mode <= 3) on = mode == 1 || mode == 2;
  return S_OK;
}

HRESULT QORVizVisualizationSettingCtrl::SetBackFaceCullingMode(bool on) {
  const uint32_t mode = Read(BackFaceCullingMode);
  if (mode > 3) return Store(BackFaceCullingMode, 0);
  // Stays within the pair 0 and 1 or the pair 3 and 2: switching on leads from 3 to 3 - 1 = 2,
  // switching off from 2 to 3 - 0 = 3.
  return Store(BackFaceCullingMode, mode <= 1 ? on : 3 - on);
}
