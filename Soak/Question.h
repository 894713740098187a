#pragma once

#include <map>
#include <string>
#include <utility>
#include <vector>

#include "Scene.h"

using Picture = std::vector<uint32_t>;  // of a Stage

using NamedPicture = std::pair<std::string, Picture>;

// What was found: nothing when all is right.
struct Answer {
  std::string difference;
  std::vector<NamedPicture> pictures;
};

// Something that holds for any scene. Each has a source in questions/, which says
//   const Question roads("roads", [](const Calls& calls) { Scene scene(calls); … return Answer(); });
struct Question {
  using Ask = Answer (*)(const Calls& calls);
  Question(const char* name, Ask ask) { GetAll()[name] = ask; }
  static std::map<std::string, Ask>& GetAll() {
    static std::map<std::string, Ask> all;
    return all;
  }
};

// Whether a pixel, or one beside it, has about this colour.
bool ShowsNear(const Picture& picture, int x, int y, uint32_t color);
// Pixels that show what is nowhere near in the other picture, one way or the other. With a width
// of 2, lines don't count.
int CountStrange(const Picture& a, const Picture& b, int width = 1);
// Rims may lie beside their place, and slivers be left out.
inline constexpr int StrangeAtMost = 8;
// Tells when there are more; `where` ends the sentence.
Answer Compare(const NamedPicture& a, const NamedPicture& b, const std::string& where = "", int width = 1);

// The colour that a pixel and those around it have, 0 for several.
uint32_t GetPlainColor(const Stage& stage, int x, int y, int reach = 2);
// That of the background, and of what belongs to no part.
inline constexpr uint32_t Nothing = 0xFF;

// The pixels that the viewpoint draws to; the ends aren't among them.
struct Window {
  int left, top, right, bottom;
};
Window GetWindow(Stage& stage);

// Moves all of a scene so far away, with its camera.
void TakeFarAway(Scene& scene, double distance);

// Shows in a view mode, and in no other that it had.
void ShowAs(Stage& stage, int viewMode);

// The calls without what Known.cpp switches off for a question.
Calls LeaveOutKnown(const std::string& question, Calls calls);
// Whether it switches off something that the question itself chooses, which these words name.
bool IsLeftOut(const std::string& question, const Scene& scene, const std::vector<std::string>& words);
