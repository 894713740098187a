#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "ambiance/QORVisEnvBlock.h"

// Reads the texts in which the predefined environments and styles are written down:
//
//   Name OtherName < Base       a preset: the blocks of its base, and what differs from them
//     kind:label member=value   a new block, or changes to the one of that kind and label; lines go on freely
//     kind:label<other          a new block that starts as a copy of one of its kind
//     kind:start*               changes to all whose label starts so
//     -kind:label               the base's block is left out
//
// Numbers are separated by commas. A value may depend on the process: "a|b" is with and without the driver's
// gamma correction, "a/b" normally and while a session is recorded or replayed, "a~b" normally and in test
// mode. A block with "if=0" is left out. Names in lower case are only bases; "#" starts a comment.
//
// A member that starts with "s_" is a texture of the block's bag, with "u_" a value or a colour. Other
// parameters tell their type: "state:", "rgb:", "option:" (on, value), "uv:" (scale, offset, rotation).
class QORVisPresetTable {
 public:
  struct Conditions {
    bool gamma = false, capture = false, test = false;
  };

  class Block {
   public:
    std::string_view GetKind() const { return _name.substr(0, _name.find(':')); }
    // Of a member that isn't one of the block's class; none when it isn't set.
    std::vector<float> GetNumbers(std::string_view member) const;
    // Sets the members that it names with the prefix.
    void Fill(const QORVisFields& fields, std::string_view prefix = {}) const;
    template <class Data>
    Data Make(Data data = {}) const {
      Fill(data.Fields());
      return data;
    }

   private:
    friend class QORVisPresetTable;

    std::string_view _name;
    std::vector<std::pair<std::string_view, std::string_view>> _settings;  // the last one of a member counts
  };

  // The text lives as long as the blocks do.
  explicit constexpr QORVisPresetTable(std::string_view text) : _text(text) {}

  std::optional<std::vector<Block>> Find(std::string_view name, const Conditions& conditions) const;

 private:
  bool Collect(std::string_view name, const Conditions& conditions, std::vector<Block>& blocks) const;
  // Answers the places of the blocks that the settings after the word are for.
  static std::vector<size_t> Select(std::string_view word, std::vector<Block>& blocks);

  std::string_view _text;
};
