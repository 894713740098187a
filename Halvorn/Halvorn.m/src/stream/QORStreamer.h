#pragma once

#include <algorithm>
#include <atomic>
#include <cstring>
#include <memory>
#include <string>
#include <typeinfo>
#include <unordered_map>
#include <utility>
#include <vector>

#include "System/QORSysTypes.h"
#include "stream/QORStreamerClassNames.h"

class QOR3DRep;
class QORCgfxKvfxConverter;
class QORGraphicAttributeSet;
class QORQMVContainer;
class QORQMVSetting;
class QORRep;
class QORResourceQMVContainer;
class QORSGContext;
class QORSGExtendedData;
class QORSGPlayRepData;
class QORSGVisuData;
class QORUnicodeString;
class QORVizPrimitive;
class QORVizUVRStreamOptions;

// Coder of the tessellated-geometry format: objects write themselves into a growing array of bytes, and read
// themselves back by the rules of the version the bytes were written with.
//
// Everything that is read may be damaged. A read past the end answers zeros and marks the streamer corrupted;
// reading goes on, and whoever builds something of it asks IsCorrupted at the end. A count from the stream
// passes CheckCount before it reaches an allocation or a loop, and a frame keeps one object's damage from the
// next.
class QOR_EXPORT QORStreamer {
 public:
  // For writing, in the current version.
  QORStreamer();
  // For reading. The bytes are borrowed.
  QORStreamer(const void* data, unsigned length, int version);
  // Reads the same as another one, or what follows, perhaps on another thread; with a writer it goes on
  // writing. It shares the objects of `first`, which must outlive it, and starts with its settings.
  QORStreamer(const void* data, unsigned length, QORStreamer& first);
  QORStreamer(const QORStreamer&) = delete;
  QORStreamer& operator=(const QORStreamer&) = delete;
  // Overwrites at the position, then appends.
  virtual void WriteData(const void* data, unsigned length);
  virtual ~QORStreamer();

  int GetCurrentVersion() const { return _version; }
  void SetCurrentVersion(int version) { _version = version; }
  bool IsCorrupted() const { return _corrupted; }
  void SetCorrupted() { _corrupted = true; }

  const char* GetBuffer() const { return _bytes; }
  // Whether the bytes are its own.
  int IsBufferAllocated() const { return _written != nullptr; }
  unsigned GetLength() const { return _length; }
  // So that a writer gets this long without moving its bytes.
  void Reserve(unsigned capacity);
  int GetCurrentPosition() const { return static_cast<int>(_position); }
  // A position beyond the end is ignored: to skip what a stream announces, use Advance.
  HRESULT SetCurrentPosition(unsigned position);
  void Advance(int64_t count);
  // To the start; a writer also loses its content.
  void Reset();
  // Bytes to the end, or to the end of the frame.
  unsigned GetRemaining() const { return _limit > _position ? _limit - _position : 0; }
  // Whether so many elements of at least this size can follow; marks the streamer corrupted otherwise.
  bool CheckCount(int64_t count, unsigned minimumBytes);
  // For what takes far more memory than bytes of the stream: the reader calls it before it makes such an
  // object, and the writer with the same size or more when it writes one. A file has a budget for them, see
  // QORQMVContainer; beyond it the streamer is corrupted and the answer false.
  bool Charge(uint64_t memory) { return (_charged += memory) < MaxUnsettled || SettleCharges(); }
  // Tells the file of the small charges that have gathered.
  bool SettleCharges();

  // Plain values.
  void WriteChar(char v) { Write(v); }
  void WriteUChar(unsigned char v) { Write(v); }
  void WriteShort(short v) { Write(v); }
  void WriteUShort(unsigned short v) { Write(v); }
  void WriteLong(int v) { Write(v); }
  void WriteFloat(float v) { Write(v); }
  void WriteDouble(double v) { Write(v); }
  void WriteBoolean(unsigned char v) { Write<unsigned char>(v != 0); }
  void ReadChar(char& v) { Read(&v, 1); }
  void ReadUChar(unsigned char& v) { Read(&v, 1); }
  void ReadShort(short& v) { Read(&v, 1); }
  void ReadUShort(unsigned short& v) { Read(&v, 1); }
  void ReadLong(int& v) { Read(&v, 1); }
  void ReadLong(float& v) { Read(&v, 1); }
  void ReadULong(unsigned& v) { Read(&v, 1); }
  void OldReadInt(int& v) { Read(&v, 1); }
  void ReadFloat(float& v) { Read(&v, 1); }
  void ReadDouble(double& v) { Read(&v, 1); }
  unsigned char ReadBoolean();

  // Arrays without their count.
  void WriteChar(const char* v, int count) { Write(v, count); }
  void WriteUChar(const unsigned char* v, int count) { Write(v, count); }
  void WriteShort(const short* v, int count) { Write(v, count); }
  void WriteUShort(const unsigned short* v, int count) { Write(v, count); }
  void WriteInt(const int* v, int count) { Write(v, count); }
  void WriteFloat(const float* v, int count) { Write(v, count); }
  void WriteDouble(const double* v, int count) { Write(v, count); }
  void ReadChar(char* v, int count) { Read(v, count); }
  void ReadUChar(unsigned char* v, int count) { Read(v, count); }
  void ReadData(char* v, int count) { Read(v, count); }
  void ReadShort(short* v, int count) { Read(v, count); }
  void ReadUShort(unsigned short* v, int count) { Read(v, count); }
  void ReadInt(int* v, int count) { Read(v, count); }
  void ReadFloat(float* v, int count) { Read(v, count); }
  void ReadDouble(double* v, int count) { Read(v, count); }

  // Small integers take one byte. One that was written with `force` keeps its room, and WriteIntAt can change
  // it later; the place is what GetLength answered before it was written.
  void WriteInt(int v, int force = 0) {
    _version < ShortIntVersion ? Write(v) : WriteCompact(static_cast<unsigned>(v), force != 0);
  }
  void WriteUInt(unsigned v) { _version < ShortUIntVersion ? Write(v) : WriteCompact(v, false); }
  void WriteIntAt(int v, int place);
  void ReadInt(int& v) { _version < ShortIntVersion ? Read(&v, 1) : ReadCompact(v); }
  void ReadUInt(unsigned& v) { _version < ShortUIntVersion ? Read(&v, 1) : ReadCompact(v); }

  // Bits share words of 32; bytes may come between them.
  void WriteBit(int v);
  int ReadBit();

  // The text read is a new one for the caller to free, never null.
  void WriteString(const char* text);
  void ReadString(char*& text);
  QORUnicodeString ReadString();
  void WriteAttribute(const QORGraphicAttributeSet& attributes);
  void ReadAttribute(QORGraphicAttributeSet& attributes);

  // Vertex numbers, as wide as the number of vertices asks for; 0 means unknown.
  void SetNumberOfVertices(int count) { _vertexCount = count; }
  int GetNumberOfVertices() const { return _vertexCount; }
  void packc(int vertex);
  void unpackc(int& vertex);
  // Each number is multiplied before it is stored.
  void unpackc(unsigned char* vertices, int count, int factor) { Unpack(vertices, count, factor); }
  void unpackc(unsigned short* vertices, int count, int factor) { Unpack(vertices, count, factor); }
  void unpackc(int* vertices, int count, int factor) { Unpack(vertices, count, factor); }
  // Writes what `vertexAt` answers for 0 to count - 1.
  template <class F>
  void PackVertices(unsigned count, F vertexAt);

  // Components of vertices.
  void WriteVerticesArray(const float* v, int count) { Write(v, count); }
  void ReadVerticesArray(float* v, int count) { Read(v, count); }
  void WriteNormalsArray(const float* v, int count) { Write(v, count); }
  void ReadNormalsArray(float* v, int count) { Read(v, count); }
  void WriteVerticesQuantArray(const unsigned short* v, int count) { Write(v, count); }
  void ReadVerticesQuantArray(unsigned short* v, int count) { Read(v, count); }
  // Texture coordinates may change their number of components on the way: the first ones are kept, missing
  // ones are 0.
  void WriteTexturesArray(const float* v, int vertices, int components, int writtenComponents);
  void ReadTexturesArray(float* v, int vertices, int components, int writtenComponents);
  void SkipTexturesArray(int vertices, int writtenComponents) {
    Advance(int64_t{4} * vertices * writtenComponents);
  }

  // A frame is a body behind its length. No read passes the end of the frame that was entered last.
  struct Frame {
    unsigned end, outerLimit;
  };
  int BeginFrame();
  void EndFrame(int frame);
  void EnterFrame(Frame& frame);
  void LeaveFrame(const Frame& frame);

  // Objects that several others share are written once and named by an index afterwards; -1 stands for none.
  // An entry knows its type and keeps its object alive as long as the streamer lives, so that a damaged index
  // yields null and never an object of another kind.
  int FindIndex(const void* object);
  template <class T>
  int RegisterObject(T* object) {
    return Register(Share(object, true));
  }
  // Whether anybody besides its writer holds it.
  static bool IsShared(auto& object) {
    object.AddRef();
    return object.Release() > 1;
  }
  // Writes the index of the object. True when it is a new one, which must follow.
  template <class T>
  bool WriteSharedIndex(T* object) {
    const int known = FindIndex(object);
    WriteInt(known >= 0 ? known : RegisterObject(object));
    return known < 0;
  }
  // When reading: 1 for an index that was seen, 0 for the next new one, whose object must be read and added
  // now.
  int IsValidIndex(int index);
  template <class T>
  T* GetMultiRefObject(int index) const {
    const SharedObject* shared = Shared(index);
    return shared && shared->type && *shared->type == typeid(T) ? static_cast<T*>(shared->object) : nullptr;
  }
  template <class T>
  void AddMultiRefObject(T* object, int index) {
    Store(Share(object, true), index);
  }
  // Takes over the caller's reference.
  template <class T>
  void AddMultiRefObjectToBeReleased(T* object, int index) {
    Store(Share(object, false), index);
  }

  // The other side of WriteSharedIndex: `read` makes a new object, with a reference that the streamer takes
  // over. Null for none.
  template <class T>
  T* ReadShared(T* read(QORStreamer&)) {
    int index;
    ReadInt(index);
    if (!IsValidIndex(index)) AddMultiRefObjectToBeReleased(read(*this), index);
    return GetMultiRefObject<T>(index);
  }

  // A part is a frame that another thread may read: it only names shared objects of its own, or of parts with
  // a lower stage, which must have been read before.
  struct Part {
    unsigned begin, end;
    int firstObject, objectCount;
    unsigned stage;
  };
  int BeginPart();
  void EndPart(int frame);
  // Makes room for the objects of the next part and skips it.
  void FindPart(Part& part);
  // From now on this streamer reads the part, whichever one found it.
  void EnterPart(const Part& part);

  // What the reps find out about the file they go to or come from. All may be null, none is owned.
  QORQMVSetting* GetQMVSettings() const { return _settings; }
  void SetQMVSettings(QORQMVSetting* settings) { _settings = settings; }
  QORSGExtendedData* GetSGExtendedData() const { return _extendedData; }
  void SetSGExtendedData(QORSGExtendedData* data) { _extendedData = data; }
  QORSGContext* GetSGContext() const { return _context; }
  void SetSGContext(QORSGContext* context) { _context = context; }
  QORQMVContainer* GetQMVContainer() const { return _container; }
  void SetQMVContainer(QORQMVContainer* container) { _container = container; }
  QORVizUVRStreamOptions* GetUVR() const { return _uvOptions; }
  void SetUVR(QORVizUVRStreamOptions* options) { _uvOptions = options; }
  // The extended data, if it lists materials that stay outside of the stream.
  QORSGVisuData* GetVisuData() const;
  // Where the file keeps pictures and the like; made when it is missing. Null without a file.
  QORResourceQMVContainer* GetResourceQMVContainer();
  // Completes the materials that came with effects, when the first of the streamers of a scene ends.
  QORCgfxKvfxConverter* GetCgfxKvfxConverter();

  // Whether a rep is written with its scene: all are, unless the form of a rep before them says otherwise.
  int RepToSave(const QORRep* rep) const;
  void SetRepToSave(const QORRep& rep, int isSaved);
  // Tells the failure reporter that something is left out or missing: once a scene for each text and detail.
  // Answers whether this was the first time.
  bool ReportLoss(const char* text, const char* detail = "");
  // Primitives of the current rep that no reader would take: its sets hold empty ones in their places.
  void SetUnreadable(std::vector<const QORVizPrimitive*> primitives) {
    _unreadable = std::move(primitives);
    std::ranges::sort(_unreadable);
  }
  bool IsUnreadable(const QORVizPrimitive* primitive) const {
    return std::ranges::binary_search(_unreadable, primitive);
  }
  // What is written in place of an object that many others share: made once, for all of them.
  template <class T, class F>
  T* GetSubstitute(const T& object, F make) {
    SharedObject& substitute = _objects->substitutes[&object];
    if (!substitute.object) substitute = Share(make(), false);
    return static_cast<T*>(substitute.object);
  }
  // True once the scene is complete: for what other threads can find while it is read.
  std::shared_ptr<const std::atomic<bool>> GetEndFlag() const { return _objects->hasEnded; }

  // The box that bounds and vertices of the current rep may be quantised in, if the flag is set. The other
  // streamers of the container get it on request.
  void SetCurrentRepBoundingBox(const float min[3], const float max[3], int flag, int propagate = 0);
  // Answers the flag.
  int GetCurrentRepBoundingBox(float min[3], float max[3]) const;
  // Whether the scene graph wants this rep packed, see QORSGPlayRepData; only leaves are.
  int IsBBOXCompressionAllowed(QOR3DRep& rep) const;
  // Around all vertices that may be quantised.
  static void ComputeCurrentRepBoundingBox(QOR3DRep& rep, float min[3], float max[3]);
  // The data that says how reps are packed, or null.
  const QORSGPlayRepData* GetPlayRepData() const;

  // The class of the next rep or primitive: an entry of the table, or null for a code that stands for no
  // class. Very old streams hold the name itself: then the text is a new one to be freed.
  const char* ReadClassName(int& isNew);
  // Always a new text to be freed, or null.
  void ReadClassName(char*& name);
  static constexpr QORStreamerClassNames _classNames{};

  // Room for a record's own use; what is not given back goes with the streamer.
  void* CreateTemporaryBuffer(size_t size);
  void ReleaseTemporaryBuffer(void* buffer);

  // Reverse the bytes of a value, which is taken from the source if there is one.
  template <class T>
  static void Convert(T& value, const void* source = nullptr) {
    if (source) std::memmove(&value, source, sizeof value);
    char* const bytes = reinterpret_cast<char*>(&value);
    std::reverse(bytes, bytes + sizeof value);
  }
  static void ConvertShort(short& v, const void* source = nullptr) { Convert(v, source); }
  static void ConvertUShort(unsigned short& v, const void* source = nullptr) { Convert(v, source); }
  static void ConvertInt(int& v, const void* source = nullptr) { Convert(v, source); }
  static void ConvertLong(int32_t& v, const void* source = nullptr) { Convert(v, source); }
  static void ConvertFloat(float& v, const void* source = nullptr) { Convert(v, source); }
  static void ConvertDouble(double& v, const void* source = nullptr) { Convert(v, source); }

  // Values of 2, 4 and 8 bytes are reversed on reading.
  int GetConversion() const { return _conversion; }
  void SetConversion(int on) { _conversion = on != 0; }
  // Primitives write their own geometry.
  int LightDataStreaming() const { return _lightData; }
  void SetLightDataStreaming(int on) { _lightData = on != 0; }
  int LightSceneGraph() const { return _lightSceneGraph; }
  void SetLightSceneGraph(int on) { _lightSceneGraph = on != 0; }
  int SmartLoading() const { return _smartLoading; }
  void SetSmartLoading(int on) { _smartLoading = on != 0; }
  int GetBEStatus() const { return _boundingElementStatus; }
  void SetBEStatus(int status) { _boundingElementStatus = status; }

 private:
  // First versions with integers of one byte, signed and unsigned.
  static constexpr int ShortIntVersion = 1100600, ShortUIntVersion = 1101410;
  static constexpr unsigned char FourBytesFollow = 255;
  // Threads would wait for each other if each charge went to the file at once.
  static constexpr uint64_t MaxUnsettled = 1 << 16;

  struct SharedObject {
    void* object = nullptr;
    const std::type_info* type = nullptr;
    void (*release)(void*) = nullptr;
    unsigned stage = 0;  // of the part that brought it
  };
  struct SharedObjects {
    ~SharedObjects();
    std::vector<SharedObject> list;
    std::unordered_map<const void*, int> indices;  // for writers
    std::unordered_map<const QORRep*, int> repsToSave;
    std::unordered_map<const void*, SharedObject> substitutes;
    std::vector<std::string> losses;
    std::shared_ptr<QORCgfxKvfxConverter> converter;  // flushed as it goes
    const std::shared_ptr<std::atomic<bool>> hasEnded = std::make_shared<std::atomic<bool>>(false);
  };

  template <class T>
  static SharedObject Share(T* object, bool addReference) {
    SharedObject shared{object, &typeid(T), nullptr};
    if constexpr (requires { object->AddRef(), object->Release(); }) {
      if (object && addReference) object->AddRef();
      if (object) shared.release = [](void* held) { static_cast<T*>(held)->Release(); };
    }
    return shared;
  }
  int Register(const SharedObject& shared);
  void Store(SharedObject shared, int index);
  bool AddEntry();
  const SharedObject* Shared(int index) const;

  // Advances by `length` bytes that the caller fills; null when they don't fit.
  char* Extend(uint64_t length) {
    if (_position + length > _capacity && !Grow(length)) [[unlikely]]
      return nullptr;
    char* const place = _written + _position;
    _position += static_cast<unsigned>(length);
    if (_position > _length) _length = _limit = _position;
    return place;
  }
  bool Grow(uint64_t length);
  template <class T>
  void Write(T value) {
    if (char* const place = Extend(sizeof value)) std::memcpy(place, &value, sizeof value);
  }
  template <class T>
  void Write(const T* values, int count) {
    char* const place =
        values && count > 0 ? Extend(uint64_t{sizeof(T)} * static_cast<unsigned>(count)) : nullptr;
    if (place) std::memcpy(place, values, sizeof(T) * static_cast<size_t>(count));
  }
  void WriteCompact(unsigned v, bool keepsRoom) {
    if (!keepsRoom && v < FourBytesFollow) return Write(static_cast<unsigned char>(v));
    Write(FourBytesFollow);
    Write(v);
  }

  template <class T>
  void Read(T* values, int count) {
    if (count <= 0) return;
    const uint64_t size = uint64_t{sizeof(T)} * static_cast<unsigned>(count);
    if (_position + size > _limit || (sizeof(T) > 1 && _conversion)) [[unlikely]]
      return ReadBytes(values, count, sizeof(T));
    const char* const source = _bytes + _position;
    _position += static_cast<unsigned>(size);
    std::memcpy(values, source, size);
  }
  // Also past the end, and in the other order of bytes.
  void ReadBytes(void* values, unsigned count, unsigned width);
  template <class T>
  void ReadCompact(T& v) {
    unsigned char first;
    Read(&first, 1);
    v = first;
    if (first == FourBytesFollow) Read(&v, 1);
  }
  int VertexWidth() const;
  template <class T>
  void Unpack(T* vertices, int count, int factor);

  char* _written = nullptr;  // from malloc; null when reading
  const char* _bytes = nullptr;
  unsigned _capacity = 0;
  unsigned _length = 0;
  unsigned _position = 0;
  unsigned _limit = 0;  // end of what may be read
  int _version;
  int _vertexCount = 0;
  unsigned _bitWord = 0;    // where the open word of bits lies, when writing; its bits, when reading
  unsigned _bitsUsed = 32;  // 32: no word is open
  uint64_t _charged = 0;
  bool _writing;
  bool _corrupted = false;
  bool _conversion = false;
  bool _lightData = true;
  bool _lightSceneGraph = false;
  bool _smartLoading = false;
  bool _hasRepBox = false;
  int _boundingElementStatus = 0;
  float _repBox[6] = {};

  SharedObjects _ownObjects;
  SharedObjects* _objects = &_ownObjects;
  int _objectCount = 0;  // entries that exist for this streamer
  Part _part{};          // the current one; its object count is -1 outside of parts

  QORQMVSetting* _settings = nullptr;
  QORSGExtendedData* _extendedData = nullptr;
  QORSGContext* _context = nullptr;
  QORQMVContainer* _container = nullptr;
  QORVizUVRStreamOptions* _uvOptions = nullptr;
  std::vector<const QORVizPrimitive*> _unreadable;
  std::vector<std::unique_ptr<char[]>> _temporaryBuffers;
};

inline bool QORStreamer::CheckCount(int64_t count, unsigned minimumBytes) {
  // Where the product could overflow it is too large anyway.
  const uint64_t size = static_cast<uint64_t>(std::min(count, int64_t{UINT32_MAX})) * minimumBytes;
  if (count >= 0 && size <= GetRemaining()) return true;
  SetCorrupted();
  return false;
}

inline unsigned char QORStreamer::ReadBoolean() {
  unsigned char value;
  ReadUChar(value);
  return value != 0;
}

inline int QORStreamer::BeginFrame() {
  const int frame = GetCurrentPosition();
  Write(0);
  _bitsUsed = 32;
  return frame;
}

inline void QORStreamer::EndFrame(int frame) {
  const unsigned end = _position;
  _position = frame;
  Write(end - frame - 4);
  _position = end;
  _bitsUsed = 32;
}

inline void QORStreamer::EnterFrame(Frame& frame) {
  unsigned length;
  ReadULong(length);
  if (!CheckCount(length, 1)) length = GetRemaining();
  frame = {_position + length, _limit};
  _limit = frame.end;
  _bitsUsed = 32;
}

inline void QORStreamer::LeaveFrame(const Frame& frame) {
  _position = frame.end;
  _limit = frame.outerLimit;
  _bitsUsed = 32;
}

template <class F>
void QORStreamer::PackVertices(unsigned count, F vertexAt) {
  const auto pack = [&](auto width) {
    auto* byte = reinterpret_cast<unsigned char*>(Extend(uint64_t{width} * count));
    for (unsigned i = 0; byte && i < count; ++i) {
      const unsigned vertex = vertexAt(i);
      for (unsigned shift = 8 * width; shift > 0;)
        *byte++ = static_cast<unsigned char>(vertex >> (shift -= 8));
    }
  };
  switch (VertexWidth()) {
    case 1:
      return pack(std::integral_constant<unsigned, 1>());
    case 2:
      return pack(std::integral_constant<unsigned, 2>());
    case 3:
      return pack(std::integral_constant<unsigned, 3>());
    default:
      for (unsigned i = 0; i < count; ++i) WriteInt(static_cast<int>(vertexAt(i)));
  }
}
