/*
 * Compares pictures by counting the pixels whose colour has no match near the same place in the
 * other, so that small shifts at edges pass. It also takes known differences apart into rules, and
 * matches them against the words that a scene records while it plays its calls. LeaveOutKnown
 * thins out the calls until no rule applies, and IsLeftOut asks the rules about a question's own
 * words. The rest reads points, colours and the window from a stage, or changes how a scene is
 * placed and shown.
 */
#include "Question.h"

#include <algorithm>

#include "Known.h"
#include "geometry/QOR4x4Matrix.h"
#include "picking/PickSupport.h"
#include "reps/QOR3DBagRep.h"
#include "support/Roads.h"

bool ShowsNear(const Picture& picture, int x, int y, uint32_t color, int levels) {
  for (int j = std::max(y - 1, 0); j <= std::min(y + 1, Stage::Height - 1); ++j)
    for (int i = std::max(x - 1, 0); i <= std::min(x + 1, Stage::Width - 1); ++i)
      if (LooksAs(color, picture[j * Stage::Width + i], levels)) return true;
  return false;
}

namespace {

// Where two faces meet, either may show. Their shades change on the way to the next pixel of each.
bool IsOtherSide(const Picture& a, const Picture& b, int x, int y) {
  constexpr int Shades = 20;
  const int pixel = y * Stage::Width + x;
  // Colours must differ by more than twice the tolerance: were they alike within Shades, the pixel
  // itself would satisfy both searches.
  return !LooksAs(a[pixel], b[pixel], 2 * Shades) && ShowsNear(a, x, y, b[pixel], Shades) &&
         ShowsNear(b, x, y, a[pixel], Shades);
}

int CountStrangeIn(const Picture& a, const Picture& b, int width) {
  const auto isStrange = [&](int x, int y) {
    const int pixel = y * Stage::Width + x;
    return a[pixel] != b[pixel] && !ShowsNear(b, x, y, a[pixel]) && !IsOtherSide(a, b, x, y);
  };
  int count = 0;
  // Squares overlap: with a width of 2, a strange block of 3 by 3 counts 4 times, and a line one
  // pixel thick not at all.
  for (int y = 0; y + width <= Stage::Height; ++y)
    for (int x = 0; x + width <= Stage::Width; ++x) {
      bool isWhole = true;
      for (int i = 0; i < width * width && isWhole; ++i) isWhole = isStrange(x + i % width, y + i / width);
      count += isWhole;
    }
  return count;
}

using Words = std::vector<Scene::Word>;

std::vector<std::string_view> Split(std::string_view text, char separator) {
  std::vector<std::string_view> parts;
  // "a|b" has parts at 0 and 2, then 4 ends the loop. For the last part, substr cuts the overlong
  // count to what is left. An empty text gives one empty part. The parts are views, so the text
  // must outlive them.
  for (size_t begin = 0; begin <= text.size(); begin += parts.back().size() + 1)
    parts.push_back(text.substr(begin, text.find(separator, begin) - begin));
  return parts;
}

// A known difference, taken apart once.
struct Rule {
  explicit Rule(const KnownDifference& known) : question(known.question) {
    for (const std::string_view word : Split(known.words, ' ')) {
      const bool isMissing = word.starts_with('!');
      words.push_back({isMissing, Split(word.substr(isMissing), '|')});
    }
  }
  struct Wanted {
    bool isMissing;
    std::vector<std::string_view> anyOf;
  };
  std::string_view question;
  std::vector<Wanted> words;
};

const std::vector<Rule>& GetRules() {
  static const std::vector<Rule> rules(knownDifferences.begin(), knownDifferences.end());
  return rules;
}

const Scene::Word* Find(const Words& words, const std::vector<std::string_view>& anyOf) {
  const auto isWanted = [&](std::string_view text) {
    return std::ranges::any_of(anyOf, [&](std::string_view wanted) {
      // A name has to end where the text ends or its value begins: "as" finds "as=bend", but not
      // "aside".
      return text.starts_with(wanted) && (text.size() == wanted.size() || text[wanted.size()] == '=');
    });
  };
  const auto found = std::ranges::find_if(words, [&](const Scene::Word& word) {
    const std::string_view text = word.text;
    // A choice is also found without its kind: "cylinder.as=bend" matches "cylinder.as" as well as
    // "as".
    return isWanted(text) || (!word.choice.empty() && isWanted(text.substr(text.find('.') + 1)));
  });
  return found == words.end() ? nullptr : &*found;
}

// What a rule switches off, or null.
const Scene::Word* Find(const Words& words, const Rule& rule) {
  const Scene::Word* first = nullptr;
  for (const Rule::Wanted& wanted : rule.words) {
    const Scene::Word* const found = Find(words, wanted.anyOf);
    // Fails when a wanted word is absent or an unwanted one present. A rule with nothing but
    // unwanted words therefore ends in null too.
    if ((found == nullptr) != wanted.isMissing) return nullptr;
    if (!first) first = found;
  }
  return first;
}

}  // namespace

int CountStrange(const Picture& a, const Picture& b, int width) {
  if (a == b) return 0;  // as nearly always
  // One pass misses what only the other picture shows: a lone dot in a is strange from a, but from
  // b its background is found right beside it. The larger count is taken, so one change isn't
  // added up twice.
  return std::max(CountStrangeIn(a, b, width), CountStrangeIn(b, a, width));
}

Answer Compare(const NamedPicture& a, const NamedPicture& b, const std::string& where, int width) {
  const int strange = CountStrange(a.second, b.second, width);
  if (strange <= StrangeAtMost) return Answer();
  return Answer{std::to_string(strange) + " pixels differ" + where, {a, b}};
}

uint32_t GetPlainColor(const Stage& stage, int x, int y, int reach) {
  const uint32_t color = stage.At(x, y);
  for (int i = -reach; i <= reach; ++i)
    for (int j = -reach; j <= reach; ++j)
      if (stage.At(x + i, y + j) != color) return 0;
  return color;
}

std::vector<QORMathPoint> Click(Scene& scene) {
  std::vector<QORMathPoint> hits;
  // None in the middle: there cuts often run exactly through the cursor, and hold it on either side.
  for (int y = 4; y < Stage::Height; y += 10)
    for (int x = 5; x < Stage::Width; x += 10) {
      const Pick pick(scene.stage.GetSupport(), static_cast<float>(x), static_cast<float>(y), 1);
      // A miss gets a point too, so that an index stands for the same pixel in the lists of two
      // scenes.
      hits.push_back(pick.Best() ? pick.Best()->GetGlobalIntersectionPoint() : QORMathPoint());
    }
  return hits;
}

Window GetWindow(Stage& stage) {
  int left, bottom, width, height;
  stage.GetViewpoint().GetGLViewport(left, bottom, width, height);
  if (width == 0) return {0, 0, Stage::Width, Stage::Height};
  // The viewport counts rows from the bottom, pictures from the top: with a Height of 100, a
  // bottom of 10 and a height of 30 give rows 60 to 90.
  return {left, Stage::Height - bottom - height, left + width, Stage::Height - bottom};
}

void TakeFarAway(Scene& scene, double distance) {
  const QOR4x4Matrix way(QORMathVector(0, 1, 0), QORMathVector(0, 0, 1), QORMathVector(1, 0, 0),
                         QORMathVector(distance, -distance, distance / 2));
  QOR3DBagRep& root = scene.GetRoot();
  root.SetMatrix(root.GetMatrix() ? *root.GetMatrix() * way : way);
  QOR3DViewpoint& viewpoint = scene.stage.GetViewpoint();
  viewpoint.GetBagOnTop()->SetMatrix(way);
  viewpoint *= way;
}

void ShowAs(Stage& stage, int viewMode) {
  constexpr int Looks = QORViewFaces | QORViewEdges | QORViewMaterials | QORViewFixedBits;
  stage.GetSupport().SetViewMode(Looks, 0);
  stage.GetSupport().SetViewMode(viewMode, 1);
}

Calls LeaveOutKnown(const std::set<std::string_view>& questions, Calls calls) {
  for (bool isLeft = true; isLeft;) {
    isLeft = false;
    // Played anew in each round, because the words of the last scene no longer fit once a call or
    // a choice is gone. That is also why the loop over the rules breaks after one match.
    const Scene scene(calls);
    for (const Rule& rule : GetRules()) {
      if (!questions.contains(rule.question) && rule.question != "*") continue;
      const Scene::Word* const word = Find(scene.GetWords(), rule);
      if (!word) continue;
      const auto call = std::ranges::find(calls, word->place, &Call::place);
      if (word->choice.empty())
        calls.erase(call);
      else
        call->plain.insert(word->choice);
      isLeft = true;
      break;
    }
  }
  return calls;
}

bool IsLeftOut(const std::string& question, const Scene& scene, const std::vector<std::string>& words) {
  Words all;
  // These come first and have a place below any call's, so Find prefers them to the scene's words,
  // and the sign of the place tells whose word it found.
  for (const std::string& word : words) all.push_back({-1, "", word});
  std::ranges::copy(scene.GetWords(), std::back_inserter(all));
  return std::ranges::any_of(GetRules(), [&](const Rule& rule) {
    const Scene::Word* const first = rule.question == question ? Find(all, rule) : nullptr;
    return first && first->place < 0;
  });
}
