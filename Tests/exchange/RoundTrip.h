#pragma once

#include <gtest/gtest.h>
#include <memory>
#include <string>

#include "exchange/QORExportToStrov.h"
#include "exchange/QORStrovReader.h"
#include "graph/QORRep.h"

struct RepDestroyer {
  void operator()(QORRep* rep) const { rep->Destroy(); }
};
using Scene = std::unique_ptr<QORRep, RepDestroyer>;

// Keeps what the reader prints, such as the sections that a small scene lacks, off the screen.
struct Printed {
  Printed() { testing::internal::CaptureStdout(); }
  ~Printed() { Take(); }
  std::string Take() { return std::exchange(_isOpen, false) ? testing::internal::GetCapturedStdout() : ""; }

 private:
  bool _isOpen = true;
};

inline std::string ToStream(QORRep* root, const QORStrovExportSettings& settings = {},
                            QORSupport* support = nullptr) {
  char* bytes = nullptr;
  uint64_t size = 0;
  EXPECT_EQ(QORExportToStrov().Export(root, support, settings, bytes, size), S_OK);
  std::string stream(bytes, size);
  ::operator delete(bytes);
  return stream;
}

inline Scene FromStream(const std::string& stream, std::string* printed = nullptr) {
  Printed output;
  QORRep* root = nullptr;
  QORStrovReader().Open(stream.data(), stream.size(), root);
  if (printed) *printed = output.Take();
  return Scene(root);
}

// The leaves below a rep, once for each path.
template <class Leaf>
std::vector<Leaf*> Leaves(QORRep& rep) {
  std::vector<Leaf*> leaves;
  if (auto* leaf = dynamic_cast<Leaf*>(&rep)) return {leaf};
  for (int i = 0; rep.GetChildren() && (*rep.GetChildren())[i]; ++i)
    std::ranges::copy(Leaves<Leaf>(*(*rep.GetChildren())[i]), back_inserter(leaves));
  return leaves;
}
