#pragma once

#include <cstdlib>
#include <gtest/gtest.h>
#include <nlohmann/json.hpp>
#include <string>

#include "Image/QORPixelImage.h"
#include "System/QORHolder.h"
#include "textures/IVisTexture.h"
#include "textures/VisTextureFactory.h"
#include "units/UnitDocument.h"

// Owns its blocks.
struct Document : vis::unit::SerializedData {
  explicit Document(const std::string& text = "") { json = text.c_str(); }
  ~Document() {
    for (const vis::unit::BinaryBuffer& block : binaries) ::operator delete(block.data);
  }
  vis::unit::Json Root() const { return ParseDocument(*this); }
};

// Puts values of other kinds into each place of the document. That gives a code or an exception of the JSON
// library, and never worse.
void DamageEachValue(Document& document, auto read) {
  using vis::unit::Json;
  const Json whole = document.Root(), places = whole.flatten();
  int readable = 0;
  for (const auto& place : places.items())
    for (const char* value : {"null", "-7", "1e30", "99", "\"x\"", "[]", "{}", "true"}) {
      Json damaged = whole;
      damaged[Json::json_pointer(place.key())] = Json::parse(value);
      document.json = damaged.dump().c_str();
      testing::internal::CaptureStdout();
      testing::internal::CaptureStderr();
      try {
        readable += SUCCEEDED(read());
      } catch (const Json::exception&) {
      }
      testing::internal::GetCapturedStdout();
      testing::internal::GetCapturedStderr();
    }
  EXPECT_GT(readable, 0);
}
