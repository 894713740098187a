/*
 * Turns a preset's text into blocks of settings and these into the fields of data classes. Find
 * has Collect scan the text: it takes in the bases first, lets Select pick the blocks that each
 * word is for, and appends the settings with their conditions already decided. Nothing is
 * overwritten on the way, so the last setting of a member wins, both in Fill and in GetNumbers.
 * Names and values stay views into the table's text; they are converted only when a block is read.
 */
#include "environment/QORVisPresetTable.h"

#include <algorithm>
#include <charconv>
#include <utility>

#include "System/QORCheck.h"
#include "ambiance/QORVisParameters.h"

namespace {

using Text = std::string_view;

// Without the empty ones.
std::vector<Text> Split(Text text, char separator) {
  std::vector<Text> parts;
  while (!text.empty()) {
    const Text part = text.substr(0, text.find(separator));
    if (!part.empty()) parts.push_back(part);
    // The last part has no separator behind it, and remove_prefix must not go beyond the end.
    text.remove_prefix(std::min(text.size(), part.size() + 1));
  }
  return parts;
}

// Before and after the first separator.
std::pair<Text, Text> Cut(Text text, char separator) {
  const size_t at = text.find(separator);
  return {text.substr(0, at), at == text.npos ? Text() : text.substr(at + 1)};
}

// "|" is cut first and so binds loosest: "1|2/3" without gamma becomes "2/3", and then "3" while
// capturing.
Text Choose(Text value, const QORVisPresetTable::Conditions& conditions) {
  for (const auto& [separator, second] :
       {std::pair{'|', !conditions.gamma}, {'/', conditions.capture}, {'~', conditions.test}}) {
    if (value.find(separator) != value.npos)
      value = second ? Cut(value, separator).second : Cut(value, separator).first;
  }
  return value;
}

// A part that can't be read leaves its zero in place, so the later numbers keep their positions.
// Only missing ones at the end get the filler: "1,2" with atLeast 4 and missing 1 gives 1, 2, 1,
// 1.
std::vector<float> ToNumbers(Text text, size_t atLeast = 0, float missing = 0) {
  std::vector<float> numbers;
  for (const Text part : Split(text, ','))
    QORCheckTrue(std::from_chars(part.begin(), part.end(), numbers.emplace_back()).ptr == part.end());
  numbers.resize(std::max(numbers.size(), atLeast), missing);
  return numbers;
}

QORVisColorf ToColor(Text text) {
  const std::vector<float> n = ToNumbers(text, 4, 1);
  return {n[0], n[1], n[2], n[3]};
}

template <class T>
void Assign(const QORVisField& field, T& member, Text text) {
  if constexpr (std::is_arithmetic_v<T>) {
    // The end of a code's text is enough to name it: "Soft" finds "ModeSoft". Codes are tried
    // before numbers.
    const auto code =
        std::ranges::find_if(field.codes, [text](const auto& c) { return Text(c.text).ends_with(text); });
    member = code != field.codes.end() ? static_cast<T>(code->value) : static_cast<T>(ToNumbers(text, 1)[0]);
  } else if constexpr (std::same_as<T, QORString>) {
    member = QORString(text);
  } else if constexpr (std::same_as<T, QORVisColor>) {
    const std::vector<float> n = ToNumbers(text, 4, 255);
    member = {static_cast<int>(n[0]), static_cast<int>(n[1]), static_cast<int>(n[2]), static_cast<int>(n[3])};
  } else if constexpr (std::same_as<T, QORVisColorf>) {
    member = ToColor(text);
  } else if constexpr (std::same_as<T, QORMathDirectionf>) {
    member = T(ToNumbers(text, 3).data());
  } else {
    // Types without a written form end here, and the member keeps its value.
    QORCheckTrue(false, field.member);
  }
}

bool IsParameter(Text member) {
  return member.starts_with("u_") || member.starts_with("s_") || member.find(':') != member.npos;
}

void SetParameter(QORVisParameters& bag, Text member, Text value) {
  const auto [type, typed] = Cut(member, ':');
  // The bag takes C strings, and a view into the text has no terminating zero.
  const std::string text(typed.empty() ? member : typed);
  const char* const name = text.c_str();
  if (member.starts_with("s_")) {
    bag.SetParamTexture(name, QORString(value));
    return;
  }
  // Padded with zeros to five, the most that a type reads, so "option:x=1" switches x on with
  // value 0.
  const std::vector<float> n = ToNumbers(value, 5);
  if (type == "state")
    bag.SetParamState(name, static_cast<int>(n[0]));
  else if (type == "option")
    bag.SetParamShaderOption(name, n[0] != 0, static_cast<unsigned>(n[1]));
  else if (type == "uv")
    bag.SetParamUVTransfo(name, {n[0], n[1]}, {n[2], n[3]}, n[4]);
  else if (type == "rgb")
    bag.SetParamColorRGB(name, ToColor(value));
  else if (value.find(',') != value.npos)
    bag.SetParamColorRGBA(name, ToColor(value));
  else
    bag.SetParamValue(name, n[0]);
}

}  // namespace

// Searched from the back, since a preset's own settings stand behind those of its base. An unset
// member gives an empty list, which differs from one set to 0.
std::vector<float> QORVisPresetTable::Block::GetNumbers(Text member) const {
  const auto found = std::find_if(_settings.rbegin(), _settings.rend(),
                                  [member](const auto& s) { return s.first == member; });
  return ToNumbers(found == _settings.rend() ? Text() : found->second);
}

void QORVisPresetTable::Block::Fill(const QORVisFields& fields, Text prefix) const {
  for (auto [member, value] : _settings) {
    if (!member.starts_with(prefix)) continue;
    member.remove_prefix(prefix.size());
    // "if" is for Find. A dot left after the prefix marks a member of a nested part, which needs a
    // Fill with its own prefix: "a.b" is skipped without one and sets b with "a.".
    if (member == "if" || member == "adjusted" || member.find('.') != member.npos) continue;
    const auto field = std::ranges::find_if(fields, [member = member](const QORVisField& f) {
      // Parameters have no field of their own; they all go to the first bag among the fields.
      return IsParameter(member) ? std::holds_alternative<QORVisParameters*>(f.value) : member == f.member;
    });
    if (!QORCheckTrue(field != fields.end(), std::string(member).c_str())) continue;
    if (IsParameter(member))
      SetParameter(*std::get<QORVisParameters*>(field->value), member, value);
    else
      std::visit([&, value = value](auto* target) { Assign(*field, *target, value); }, field->value);
  }
}

std::optional<std::vector<QORVisPresetTable::Block>> QORVisPresetTable::Find(
    Text name, const Conditions& conditions) const {
  std::vector<Block> blocks;
  // Collect would find names in lower case too, so they are refused here. An unknown preset gives
  // no value, while one whose blocks are all left out gives an empty list.
  if (name.empty() || name[0] < 'A' || name[0] > 'Z' || !Collect(name, conditions, blocks)) return {};
  // Done after collecting, so that a preset can bring back a base's block with "if=1". With
  // "if=1/0" a block is missing only while capturing.
  std::erase_if(blocks, [](const Block& block) { return block.GetNumbers("if") == std::vector{0.f}; });
  return blocks;
}

bool QORVisPresetTable::Collect(Text name, const Conditions& conditions, std::vector<Block>& blocks) const {
  bool found = false;
  // Places instead of pointers, because Select may add a block and move the others. They outlive
  // the line, so settings can go on in the next one.
  std::vector<size_t> selected;
  for (const Text commented : Split(_text, '\n')) {
    const Text line = Cut(commented, '#').first;
    if (line.empty()) continue;
    if (line[0] != ' ') {
      // The next heading ends the preset; a later one of the same name is never reached.
      if (found) break;
      const auto [names, bases] = Cut(line, '<');
      found = std::ranges::count(Split(names, ' '), name);
      if (!found) continue;
      // Bases fill the same blocks before the preset's own lines are read, so these can change or
      // drop them. Each is searched from the top of the text and must not lead back to this
      // preset.
      for (const Text base : Split(bases, ' ')) QORCheckTrue(Collect(base, conditions, blocks));
    } else if (found) {
      for (const Text word : Split(line, ' ')) {
        const auto [member, value] = Cut(word, '=');
        // A word without a value names a block; the settings after it go there until the next such
        // word.
        if (value.empty()) {
          selected = Select(word, blocks);
          continue;
        }
        for (const size_t i : selected) blocks[i]._settings.emplace_back(member, Choose(value, conditions));
      }
    }
  }
  return found;
}

std::vector<size_t> QORVisPresetTable::Select(Text word, std::vector<Block>& blocks) {
  const bool drops = word.starts_with('-');
  const auto [name, model] = Cut(word.substr(drops), '<');
  const auto fits = [name = name](const Block& block) {
    return name.ends_with('*') ? block._name.starts_with(name.substr(0, name.size() - 1))
                               : block._name == name;
  };
  if (drops) {
    QORCheckTrue(std::erase_if(blocks, fits) > 0);
    // With nothing selected, settings that follow a dropped block go nowhere.
    return {};
  }
  std::vector<size_t> selected;
  for (size_t i = 0; i < blocks.size(); ++i) {
    if (fits(blocks[i])) selected.push_back(i);
  }
  // Existing blocks are changed as they are, and a model after "<" then has no effect.
  if (!selected.empty()) return selected;
  Block added;
  added._name = name;
  for (const Block& block : blocks) {
    // Only the label is written after "<", so the kind must match: "light:b<a" copies "light:a" as
    // it is now, and later changes to that one don't follow.
    if (!model.empty() && block.GetKind() == added.GetKind() && Cut(block._name, ':').second == model)
      added._settings = block._settings;
  }
  blocks.push_back(std::move(added));
  return {blocks.size() - 1};
}
