#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "System/QORSysTypes.h"
#include "ambiance/QORVisEnvBlock.h"

class QORSysPreferenceRepository;
class QORUnicodeString;
class QORVisEffectData;

// Stores environments, ambiances and styles among the user's preferences, reads them back, or turns them into
// the source text that builds them. One walk serves both ways of writing: it opens levels, writes values and
// closes the levels. A key is the names of the open levels and of the value, joined by dots.
//
// A streamer lives for one operation, and saves what was written at its end.
class QOR_EXPORT QORVisStreamer {
 public:
  static constexpr const char* EnvironmentRepository = "VisInfiniteEnvironment_CustomEnvOVL";

  // A level that is open as long as this lives.
  class Level {
   public:
    Level(QORVisStreamer& streamer, const QORString& name, const char* typeText = nullptr)
        : _streamer(streamer) {
      streamer.PushKey(name.CastToCharPtr(), typeText);
    }
    Level(QORVisStreamer& streamer, const char* name, unsigned index, const char* typeText = nullptr)
        : _streamer(streamer) {
      streamer.PushIndexedKey(name, index, typeText);
    }
    Level(const Level&) = delete;
    Level& operator=(const Level&) = delete;
    ~Level() { _streamer.EndCall(_call, _count); }

    void EndWith(const char* call, int count = 1) { _call = call, _count = count; }

   private:
    QORVisStreamer& _streamer;
    const char* _call = nullptr;
    int _count = 0;
  };

  // Does nothing until it is opened or begins a dump.
  QORVisStreamer() = default;
  explicit QORVisStreamer(const char* repositoryName) { Open(repositoryName); }
  QORVisStreamer(const QORVisStreamer&) = delete;
  QORVisStreamer& operator=(const QORVisStreamer&) = delete;
  ~QORVisStreamer();

  void Open(const char* repositoryName);
  void BeginDump(const QORUnicodeString& className);
  // Answers the text so far, and goes on from the new one.
  QORUnicodeString TakeCode(const QORUnicodeString& newText);

  // In a dump a level with a type declares a variable, or with a text that starts with "_" is that member of
  // the variable below; one without stands for the same as the level below.
  void PushKey(const char* name, const char* typeText = nullptr);
  void PushIndexedKey(const char* name, unsigned index, const char* typeText = nullptr);
  // Closes a level. A dump first calls the operation with the variables of the innermost levels.
  void EndCall(const char* callName = nullptr, int count = 0);

  // 0, and no change, for a value that is absent, of another type or not finite.
  int ReadInt(const char* name, int& value);
  int ReadUInt(const char* name, unsigned& value);
  int ReadBool(const char* name, bool& value);
  int ReadFloat(const char* name, float& value);
  int ReadString(const char* name, QORString& value);
  int ReadColor(const char* name, QORVisColor& value);
  int ReadColorf(const char* name, QORVisColorf& value);
  int ReadDirection(const char* name, QORMathDirectionf& value);
  int ReadVector(const char* name, QORMathVectorf& value);
  int ReadPosition(const char* name, QORMathPoint& value);
  int ReadMatrix(const char* name, QOR4x4Matrix& value);
  // A stored count, cut down to what the repository can hold.
  unsigned LimitCount(unsigned count);

  // A dump has only the values with the text of a member; "direct" makes one an argument of a call.
  int WriteInt(const char* name, int value, const char* member = nullptr, const char* enumText = nullptr);
  int WriteUInt(const char* name, unsigned value, const char* member = nullptr,
                const char* enumText = nullptr);
  int WriteBool(const char* name, bool value, const char* member = nullptr, const char* enumText = nullptr) {
    return WriteUInt(name, value, member, enumText);
  }
  int WriteFloat(const char* name, float value, const char* member = nullptr);
  int WriteDouble(const char* name, double value, const char* member = nullptr);
  int WriteString(const char* name, const QORString& value, const char* member = nullptr);
  int WriteColor(const char* name, const QORVisColor& value, const char* member = nullptr);
  int WriteColorf(const char* name, const QORVisColorf& value, const char* member = nullptr);
  int WriteDirection(const char* name, const QORMathDirectionf& value, const char* member = nullptr);
  int WriteVector(const char* name, const QORMathVectorf& value, const char* member = nullptr);
  int WriteVector2D(const char* name, const QORMathVector2Df& value, const char* member = nullptr);
  int WritePosition(const char* name, const QORMathPoint& value, const char* member = nullptr);
  int WritePosition2D(const char* name, const QORMathPoint2D& value, const char* member = nullptr);
  int WriteMatrix(const char* name, const QOR4x4Matrix& value, const char* member = nullptr);
  // A string literal.
  static std::string Quote(const QORString& text);
  // Only dumped.
  void WriteCode(const std::string& text) { Emit(Direct, text); }
  int WriteComment(const char* text);
  int WriteSectionComment(const char* text);

  // The fields that have a key. Reading answers how many were there.
  int ReadFields(const QORVisFields& fields);
  void WriteFields(const QORVisFields& fields);
  // A bag at the current level; textures that came from no file are left out, and reported. In block form the
  // member is a setter.
  int ReadParameters(QORVisParameters& parameters);
  int WriteParameters(const QORVisParameters& parameters, const char* member = nullptr, int blockForm = 0);
  // The name by which a texture can be stored; empty, and reported, when it has none.
  static QORString GetFileOf(const IVisTexturePtr& texture);
  // In a dump a block ends with this call, which takes the bag as "parameters".
  int WriteParametersFor(const QORVisParameters& parameters, const std::string& call);
  int ReadEffectData(const char* name, QORVisEffectData& effect);
  int WriteEffectData(const char* name, const QORVisEffectData& effect);
  // The level "Effects", without its gaps.
  std::vector<QORVisEffectData> ReadEffects();
  void WriteEffects(const std::vector<QORVisEffectData>& effects);

  // The list of the objects in the repository. Other applications may change it too: each change is made to
  // what they have left, and saved at once.
  unsigned ReadTotal();
  HRESULT ReadName(unsigned index, QORString& name);
  HRESULT FindName(const QORString& name);
  void AddName(const QORString& name);
  // Also deletes what is stored under it.
  HRESULT RemoveName(const QORString& name);
  void ClearNames() { WriteUInt("Total", 0); }
  HRESULT SwapNames(unsigned first, unsigned second);
  QORString ReadDefaultName(const QORString& fallback, const QORString& suffix);
  void WriteDefaultName(const QORString& name, const QORString& suffix);

 private:
  enum Mode { Idle, Settings, Dump };
  static constexpr size_t MaxLevels = 20;
  static constexpr const char* Direct = "direct";  // for a value that is an argument of a call in a dump

  // Empty where nothing can be stored.
  std::string GetKey(const char* name) const;
  // The same in the older layout, if the open object still lies in that.
  std::string GetKeyToRead(const char* name) const;
  bool HasKeysBelow(const std::string& object) const;
  void ChangeNames(const std::function<void()>& change);
  void RemoveObject(const QORString& name, const std::vector<QORString>& kept);
  std::string GetVariable() const { return _levels.empty() ? "" : _levels.back(); }
  template <class T>
  int Load(const char* name, T* values, int count);
  template <class T>
  int Store(const char* name, const T* values, int count);
  template <class T>
  int WriteTuple(const char* name, const char* type, std::initializer_list<T> values, const char* member);
  void Emit(const char* member, const std::string& value);
  void BeginMember(const char* member);

  int ReadField(const QORVisField& field);
  void WriteField(const QORVisField& field);
  template <class T>
  int ReadInteger(const QORVisField& field, T& value);
  void WriteInteger(const QORVisField& field, uint32_t value, bool isSigned, const char* member);
  void ReadParameter(QORVisParameters& parameters);
  int WriteBag(const QORVisParameters& parameters, const std::string& prefix);
  void WriteParameterValue(const QORVisParameters& parameters, const char* name, int type);

  Mode _mode = Idle;
  std::vector<std::string> _levels;  // their keys, or what stands for them in source text
  std::string _plainObject;          // the outermost level in the older layout; empty for others
  std::string _code;
  unsigned _variables = 0;
  QORSysPreferenceRepository* _repository = nullptr;
  std::optional<unsigned> _keyCount;
  bool _written = false;
};
