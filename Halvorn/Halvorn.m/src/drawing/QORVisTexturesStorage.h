#pragma once

#include <cstdint>

// What a driver notes about a texture that it has copied to its device.
class QORVisTexturesStorage {
 public:
  uint64_t GetID() const { return _id; }
  void SetID(uint64_t id) { _id = id; }
  int IsValid() const { return _isValid; }
  void SetValid(int valid) { _isValid = valid; }
  int IsWithMipmap() const { return _isWithMipmap; }
  void SetWithMipmap(int with) { _isWithMipmap = with; }

 private:
  uint64_t _id = 0;
  int _isValid = 0;
  int _isWithMipmap = 0;
};
