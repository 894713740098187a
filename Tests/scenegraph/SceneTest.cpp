/*
 * Checks the scene graph by its visible effects: return codes, callbacks heard, pixels drawn and
 * references left behind. A Stage supplies the viewpoint and its graph, Editing opens the nested
 * transactions on that graph, and the tests change cameras, lights, actors, maps and ambiances
 * through them. Listener turns callbacks into one comma-separated string, so a single comparison
 * fixes both which events came and in what order. Stage is declared before Editing, so that the
 * transactions close while the graph still exists. Reps registered as actors stay with the test,
 * which destroys them by hand.
 */
#include <gmock/gmock.h>

#include "ambiance/QORVisAmbiance.h"
#include "format/QORReadWriteQmv.h"
#include "graph/QORRepWeakRef.h"
#include "picking/PickSupport.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QORVizBasePathElementRep.h"
#include "scenegraph/QORSGVisuSceneTransaction.h"
#include "scenegraph/QORSGVisuTransactionImpl.h"
#include "scenegraph/QORSceneGraph.h"
#include "scenegraph/QORSceneGraphImpl.h"
#include "scenegraph/QORVisActor.h"
#include "scenegraph/QORVisAreaLight.h"
#include "scenegraph/QORVisCamera.h"
#include "scenegraph/QORVisPunctualLights.h"
#include "scenegraph/QORVisReflectionProbe.h"
#include "scenegraph/QORVisReflectionSystem.h"
#include "scenegraph/QORVisSceneImpl.h"
#include "shapes/QOR3DSimpleShapeReps.h"
#include "support/Held.h"
#include "support/ImageSupport.h"
#include "support/OwnProcess.h"
#include "support/ReportCapture.h"
#include "support/Stage.h"
#include "textures/IVisTexture.h"
#include "textures/VisTextureFactory.h"

using testing::ElementsAre;

namespace {

// Colors are packed with red in the top byte and green in the next, so Red >> 24 and Green >> 16 &
// 0xFF both give 0xFF. Black is what a pixel holds where nothing is drawn.
constexpr uint32_t Black = 0x000000FF, Red = 0xFF0000FF, Green = 0x00FF00FF;
const QORMathDirectionf X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);
const QORVisColorf White = QORVisLight::kWhite;

// Makes a texture from a one-pixel image. The results of two separate calls are expected to
// compare equal, which the probe check relies on.
IVisTexturePtr MakeTexture() {
  return VisTextureFactory::CreateTexture(Make(1, 1, RGB, {1, 2, 3}).Get(), false, true);
}

// Writes down all that it hears.
struct Listener final : QORVisCamera::CallbackItf,
                        QORVisLight::CallbackItf,
                        QORVisReflectionSystem::CallbackItf,
                        QORVisSceneImpl::CallbackItf {
  // Joins events with ", " and puts a space before each number, so Hear("to actor", 1, 2) after
  // another event appends ", to actor 1 2".
  void Hear(const char* what, auto... numbers) {
    heard += (std::string(heard.empty() ? "" : ", ") + what);
    ((heard += " " + std::to_string(numbers)), ...);
  }
  // Empties the record as it hands it over, so that the next check sees only events heard since
  // this one.
  std::string Take() { return std::exchange(heard, {}); }

  // The sender is ignored here and in the light and system callbacks: two cameras with the same
  // event would read alike in the record.
  void OnCameraEvent(const QORVisCamera*, QORVisCamera::EEvent event) override { Hear("camera", event); }
  void OnLightEvent(const QORVisLight*, QORVisLight::EEvent event) override { Hear("light", event); }
  void OnReflectionSystemEvent(const QORVisReflectionSystem*, uint32_t event, const void*) override {
    Hear("system", event);
  }
  void OnSceneDestroyed() override { Hear("end"); }
  void OnCameraRegistered(uint32_t id) override { Hear("+camera", id); }
  void OnCameraUnregistered(uint32_t id) override { Hear("-camera", id); }
  void OnActiveCameraChanged(uint32_t id) override { Hear("active camera", id); }
  void OnAmbianceRegistered(uint32_t id) override { Hear("+ambiance", id); }
  void OnAmbianceUnregistered(uint32_t id) override { Hear("-ambiance", id); }
  void OnActiveAmbianceChanged(uint32_t id) override { Hear("active ambiance", id); }
  void OnActorAdded(uint32_t id) override { Hear("+actor", id); }
  void OnActorRemoved(uint32_t id) override { Hear("-actor", id); }
  void OnLightRegistered(uint32_t id) override { Hear("+light", id); }
  void OnLightUnregistered(uint32_t id) override { Hear("-light", id); }
  void OnLightAttachedToCamera(uint32_t light, uint32_t id) override { Hear("to camera", light, id); }
  void OnLightAttachedToActor(uint32_t light, uint32_t id) override { Hear("to actor", light, id); }
  void OnLightDetached(uint32_t id) override { Hear("detached", id); }
  void OnReflectionSystemChanged() override { Hear("reflections"); }

  std::string heard;
};

// Open transactions on the scene of a stage.
struct Editing {
  // The scene transaction is created from the visual one, so that must be opened first; the
  // destructor closes them in the opposite order.
  explicit Editing(Stage& stage) : graph(*stage.GetViewpoint().GetSceneGraph()) {
    graph.CreateVisuTransaction(visu);
    visu->CreateSceneTransaction(scene);
  }
  ~Editing() {
    visu->CloseSceneTransaction(scene);
    graph.CloseTransaction(visu);
  }
  QORSGVisuSceneTransaction* operator->() const { return scene; }
  QORVisSceneImpl& GetScene() const { return *graph.GetVisScene()->GetImpl(); }

  QORSceneGraph& graph;
  QORSGVisuTransaction* visu = nullptr;
  QORSGVisuSceneTransaction* scene = nullptr;
};

// Orthogonalize keeps the direction named by its first argument and turns the other until it is
// perpendicular. The pairs cover equal, opposite, null and nearly parallel input, where projecting
// alone would leave nothing usable; the result must still be two perpendicular unit vectors.
TEST(Space, KeepsOneDirectionAndFindsTheOther) {
  const QORMathDirectionf diagonal(1, 1, 1), null;
  const std::pair<QORMathDirectionf, QORMathDirectionf> pairs[] = {
      {X, X}, {diagonal, diagonal}, {diagonal, -diagonal}, {null, null}, {Z, null}, {X, {1, 1e-5f, 0}}};
  for (const auto& pair : pairs) {
    for (const unsigned kept : {QORVisSpace::fDirection, QORVisSpace::fUpDirection}) {
      auto [direction, up] = pair;
      QORVisSpace::Orthogonalize(kept, direction, up);
      EXPECT_NEAR(direction * up, 0, 1e-6);
      EXPECT_NEAR((direction ^ up).Norm(), 1, 1e-6);
      // A null direction cannot be kept, since the result must have length 1, so this holds only
      // for a real one.
      if (kept == QORVisSpace::fDirection && pair.first != null) {
        EXPECT_EQ(direction, pair.first);
      }
    }
  }
  QORMathDirectionf direction = X, up = X;
  QORVisSpace::Orthogonalize(QORVisSpace::fDirection, direction, up);
  // With both at X no perpendicular part is left, and Y is the substitute.
  EXPECT_EQ(up, Y);
  // Here up, still Y from the call before, is kept. Direction (-1, 1, 0) loses its y part and
  // becomes -X.
  QORVisSpace::Orthogonalize(QORVisSpace::fUpDirection, direction = {-1, 1, 0}, up);
  EXPECT_EQ(direction, -X);
}

// A refused value must leave no event, and an accepted one must give one, even if the stored value
// stays the same.
TEST(Camera, TellsOfWhatItAccepts) {
  Listener listener;
  QORVisPerspectiveCamera* const camera = QORVisPerspectiveCamera::Create({}, X, {1, 0, 1});
  // The given up direction (1, 0, 1) loses its part along the sight direction X, which leaves Z.
  EXPECT_EQ(camera->GetUpDirection(), Z);
  // The same listener is refused a second time; otherwise events would be heard twice.
  EXPECT_TRUE(camera->RegisterCallback(&listener) && !camera->RegisterCallback(&listener));
  EXPECT_FALSE(camera->SetAngle(90) || camera->SetAngle(NAN) || camera->SetNearDistance(2e5f) ||
               camera->SetFarDistance(NAN) || camera->SetBlades(-1) || camera->SetBladeRotation(INFINITY));
  camera->SetPosition({NAN, 0, 0});
  camera->SetAutoNearFarDistances(true);
  EXPECT_EQ(listener.Take(), "");
  // Rotation is brought into the range from 0 up to but not including 360: -30 gives 330 and 720
  // gives 0. The tiny negative is the hard case, because -1e-9f + 360 rounds to 360 in float and
  // must still end as 0.
  for (const auto& [set, kept] : {std::pair{-30.f, 330.f}, {720, 0}, {-1e-9f, 0}}) {
    camera->SetBladeRotation(set);
    EXPECT_EQ(camera->GetBladeRotation(), kept);
  }
  camera->SetFarDistance(10);
  camera->SetDirection(Z);
  // Releasing the last reference gives the final event, camera 3, so the record is taken
  // afterwards.
  camera->Release();
  EXPECT_EQ(listener.Take(), "camera 2, camera 2, camera 2, camera 1, camera 0, camera 3");
}

// The number beside each light is a mask: 1 for a position, 2 for a direction, 4 for an up
// direction. A tube has 7, a point light 1. The table also follows the order of the type values,
// since the loop compares GetType with a running count.
TEST(Light, HasThePartsOfItsShape) {
  const QORMathPoint place(1, 2, 3);
  const std::pair<QORVisLight*, unsigned> lights[] = {
      {QORVisPointLight::Create(place, 2, White), 1},
      {QORVisDirectionalLight::Create(X, 2, White), 2},
      {QORVisSpotLight::Create(place, X, 10, 20, 2, White), 3},
      {QORVisProfiledLight::Create(place, X, Y, MakeTexture(), 2, White), 7},
      {QORVisSphereLight::Create(place, 1, 2, White), 1},
      {QORVisDiskLight::Create(place, X, 1, 2, White), 3},
      {QORVisTubeLight::Create(place, X, Y, 1, 1, 2, White), 7},
      {QORVisRectangleLight::Create(place, X, Y, 1, 1, 2, White), 7}};
  for (int type = 0; const auto& [created, space] : lights) {
    const Held<QORVisLight> original(created), light(created->Clone());
    EXPECT_EQ(light->GetType(), type++);
    // 4294967294 is 0xFFFFFFFE, which is every bit but bit 0. The clone reports 254, or 0xFE, the
    // same pattern in the low eight bits.
    EXPECT_EQ(original->GetLightedChannels(), 4294967294u);
    EXPECT_EQ(light->GetLightedChannels(), 254u);
    EXPECT_EQ(light->GetStrength(), 2);
    EXPECT_EQ(light->GetPosition() == place, bool(space & 1));
    // Right is direction ^ up, here X ^ Y = Z, so it exists only with mask 7; the other lights
    // return the error direction.
    EXPECT_EQ(light->GetRightDirection(), space == 7 ? Z : QORVisLight::s_ErrorDir);
    // The setters return whether the light has that part, so the weighted sum rebuilds the mask. A
    // spot light accepts position and direction, 1 + 2 = 3. Setting both directions to Y also
    // forces the light to turn one of them away, which the next check looks at.
    EXPECT_EQ(light->SetPosition({}) + 2u * light->SetDirection(Y) + 4u * light->SetUpDirection(Y), space);
    EXPECT_EQ(light->GetDirection() * light->GetUpDirection(), 0);
  }
  // Invalid arguments give a null pointer, not a half-made light.
  EXPECT_FALSE(QORVisPointLight::Create(place, NAN, White));
  EXPECT_FALSE(QORVisProfiledLight::Create(place, X, Y, nullptr, 1, White));

  Listener listener;
  QORVisSpotLight* const spot = QORVisSpotLight::Create(place, X, 10, 20, 2, White);
  spot->RegisterCallback(&listener);
  // Channels 0 and 8 are outside the accepted range. Angles (20, 40) are refused while (40, 20)
  // pass below, although Create is given 10 before 20.
  EXPECT_FALSE(spot->SetAngles(20, 40) || spot->SetAngles(NAN, 0) || spot->ActivateOnChannel(0) ||
               spot->DeactivateOnChannel(8) || spot->SetStrength(0));
  EXPECT_TRUE(spot->SetAngles(40, 20) && spot->DeactivateOnChannel(3));
  // Clearing bit 3 takes 8 from 254.
  EXPECT_EQ(spot->GetLightedChannels(), 246u);
  spot->SetColor(White);
  spot->Release();
  EXPECT_EQ(listener.Take(), "light 5, light 0, light 4, light 6");
}

// Walks one scene through its whole life and compares the events at each stage. It is a plain
// function because the test below runs it twice. Listener and the weak reference stand outside the
// inner block, as they must outlive the stage to witness its end.
void TellInOrderAndEndWhole() {
  Listener listener;
  QORRep_WR emptyBag;
  {
    Stage stage;
    const Editing edit(stage);
    QORVisSceneImpl& scene = edit.GetScene();
    scene.RegisterCallback(&listener);
    const auto addCamera = [&] {
      return edit->RegisterCamera(Held<QORVisCamera>(QORVisOrthogonalCamera::Create({}, X, Z)).get());
    };
    addCamera(), addCamera();
    const Held<QORVisLight> light(QORVisPointLight::Create({}, 1, White));
    light->RegisterCallback(&listener);
    EXPECT_EQ(edit->RegisterLight(light.get()), 1u);
    // A light that is already registered gets 0 instead of a second id, and no event is heard.
    EXPECT_EQ(edit->RegisterLight(light.get()), 0u);
    edit.visu->GetImpl()->AttachLightToCamera(1, 1);
    edit->SetActiveCamera(1);
    EXPECT_EQ(edit->SetActiveCamera(1), S_FALSE);
    EXPECT_EQ(edit->SetActiveCamera(3), E_INVALIDARG);
    // Removing the active camera first resets the active id to 0, then reports the removal. The
    // light attached to it is let go without a "detached" event, so its attachment has to be asked
    // for.
    edit->UnregisterCamera(1);
    // The freed id 1 is used again before a new one is handed out: the two cameras become 1 and 3.
    addCamera(), addCamera();
    QORVisSceneImpl::EAttachType type;
    EXPECT_EQ(scene.GetLightAttachment(1, type), 0u);
    EXPECT_EQ(listener.Take(),
              "+camera 1, +camera 2, +light 1, to camera 1 1, active camera 1, active camera 0, -camera 1, "
              "+camera 1, +camera 3");

    edit->RegisterActor("first"), edit->RegisterActor("second"), edit->RegisterActor("third");
    // Actor 3 was registered by name, without a rep. The weak reference lets the last line see
    // whether the rep the scene gave it is gone.
    emptyBag = edit->GetRepFromID(3);
    const uint32_t map = edit->RegisterMap(MakeTexture(), QORVisMapUsage::eLightMap);
    // Attaching the light to actor 1 a second time is silent. Going on to actor 2 moves it, again
    // without a "detached" event.
    for (const uint32_t actor : {1, 1, 2}) {
      edit->AttachLightToActor(1, actor);
      edit->AttachMap(actor, map);
    }
    // The light has already moved to actor 2, so removing its former actor must not disturb the
    // attachment.
    edit->UnregisterActor(1);
    EXPECT_EQ(scene.GetLightAttachment(1, type), 2u);
    const uint32_t newer = edit->RegisterMap(MakeTexture(), QORVisMapUsage::eLightMap);
    edit->AttachMap(2, newer);
    // Actor 2 now carries the newer map. Unregistering the older one must not strip it, whereas
    // unregistering the newer one must.
    edit->UnregisterMap(map);
    EXPECT_TRUE(scene.GetActorFromID(2)->GetMap(QORVisActor::eLightMap));
    edit->UnregisterMap(newer);
    EXPECT_FALSE(scene.GetActorFromID(2)->GetMap(QORVisActor::eLightMap));
    // Destroying an actor directly has to keep the scene in step, just as UnregisterActor does:
    // its id disappears and "-actor 2" is heard.
    scene.GetActorFromID(2)->Destroy();
    EXPECT_THAT(edit.graph.GetVisScene()->GetActorIDs(), ElementsAre(3));
    EXPECT_EQ(listener.Take(),
              "+actor 1, +actor 2, +actor 3, to actor 1 1, to actor 1 2, -actor 1, -actor 2");

    edit->SetActiveAmbiance(edit->RegisterAmbiance(Held<QORVisAmbiance>(QORVisAmbiance::Create("a")).get()));
    EXPECT_FALSE(QORVisManualReflectionSystem::Create(1000));
    QORVisManualReflectionSystem* const system = QORVisManualReflectionSystem::Create(256);
    system->RegisterCallback(&listener);
    const Held<QORVisProbeShape> shape(QORVisProbeCylinderShape::Create({}, Z, 3, 2));
    // A height of 3 and a radius of 2 give pi * 2 * 2 * 3 = 12 pi; with the two swapped it would
    // be 18 pi.
    EXPECT_FLOAT_EQ(shape->ComputeVolume(), 12 * std::numbers::pi);
    for (const unsigned priority : {3, 4}) {
      const Held<QORVisReflectionProbe> probe(
          QORVisReflectionProbe::Create(*shape, 1, {}, MakeTexture(), priority, false));
      EXPECT_TRUE(IVisTexturePtr(probe->GetReflectionMap()) == MakeTexture());
      // Priority 3 is accepted and 4 is refused.
      EXPECT_EQ(system->InsertProbe(probe.get()), priority == 3);
    }
    edit.visu->GetImpl()->AttachReflectionSystem(system);
    // A system that is attached to a scene cannot be destroyed from outside.
    EXPECT_FALSE(QORVisReflectionSystem::Destroy(system));
    EXPECT_EQ(listener.Take(), "+ambiance 1, active ambiance 1, system 4, system 0, reflections");
  }
  // The remaining actor is reported before the end of the scene; the remaining cameras and the
  // ambiance leave without events. The light's own last event follows "end", although the local
  // Held let go earlier, so the scene holds its own reference until then.
  EXPECT_EQ(listener.Take(), "-actor 3, end, light 6, system 5, system 1, system 2");
  EXPECT_FALSE(emptyBag.GiveRep());
}

// An active ambiance hides the environment set on the support without overwriting it, so "Icy"
// returns on deactivation. Each ambiance is drawn twice to show that a second Draw does not undo
// the change.
TEST(Scene, ItsAmbianceCoversTheEnvironmentOfTheSupport) {
  Stage stage;
  stage.GetViewpoint().SetMain3DViewpoint(1);
  const Editing edit(stage);
  const auto shown = [&stage] {
    stage.Draw();
    return stage.GetSupport().GetInfiniteEnvironmentRootName();
  };
  stage.GetSupport().SetInfiniteEnvironment("Icy");
  for (const char* id : {"Mine", "Neon"}) {
    edit->SetActiveAmbiance(edit->RegisterAmbiance(Held<QORVisAmbiance>(QORVisAmbiance::Create(id)).get()));
    EXPECT_EQ(shown(), id);
    EXPECT_EQ(shown(), id);
  }
  edit->DeactivateAmbiance();
  EXPECT_EQ(shown(), "Icy");
}

TEST(Scene, TellsInOrderAndEndsWhole) {
  TellInOrderAndEndWhole();
  // Repeats the same walk with this setting at "0", where the counts of references must still come
  // out right.
  ExpectNoFailureWith("QORRep_AddRef_Release", "0", TellInOrderAndEndWhole);
}

// Before the graph is displayed there is no scene to edit: registering gives id 0 and the scene
// transaction fails. After SetDisplayed(1) the same transaction works.
TEST(Scene, ExistsOnlyWhileTheGraphIsDisplayed) {
  QOR3DBagRep *const root = QOR3DBagRep::CreateRep(), *const part = QOR3DBagRep::CreateRep();
  QORVisActor* actor;
  {
    QORSceneGraph graph;
    graph.AttachTo(root);
    QORSGVisuTransaction* visu;
    QORSGVisuSceneTransaction* scene = nullptr;
    graph.CreateVisuTransaction(visu);
    EXPECT_EQ(visu->RegisterActor(part), 0u);
    EXPECT_EQ(visu->CreateSceneTransaction(scene), E_FAIL);
    actor = QORVisActor::Create(graph.GetImpl(), part, "");
    graph.GetImpl()->SetDisplayed(1);
    // The root of the graph cannot become an actor within that graph.
    EXPECT_EQ(visu->RegisterActor(root), 0u);
    EXPECT_EQ(visu->RegisterActor(part), 1u);
    EXPECT_EQ(visu->UnregisterActor(2), E_FAIL);
    graph.CloseTransaction(visu);
  }
  // The graph has ended with its scope, and Delete answers false for an actor made on it.
  EXPECT_FALSE(QORVisActor::Delete(actor));
  root->Release();
  part->Destroy();
}

// Sets the same view once through a camera in the scene and once directly on a viewpoint, then
// compares all pixels. The eye lies 7.07 from the origin, while the corner (1, -1, 0) of the
// square is only about 6.08 deep, so the near plane at 6.5 cuts it off and a wrong near distance
// would show.
TEST(Scene, ActiveCameraGivesThePictureOfAViewpointSetByHand) {
  const QORMathPoint eye(3, -4, 5);
  const QORMathDirectionf sight(-3, 4, -5);
  const Held<QORVisCamera> camera(QORVisPerspectiveCamera::Create(eye, sight, Z));
  camera->SetAngle(20);
  camera->SetFocusDistance(7);
  camera->SetAutoNearFarDistances(false);
  camera->SetNearDistance(6.5f);
  camera->SetFarDistance(20);

  Stage followed, byHand(QORProjectionPerspective);
  followed.GetViewpoint().SetMain3DViewpoint(1);
  const Editing edit(followed);
  edit->SetActiveCamera(edit->RegisterCamera(camera.get()));
  QOR3DViewpoint& viewpoint = byHand.GetViewpoint();
  viewpoint.SetEyePosition(eye);
  viewpoint.SetSightDirection(sight);
  // Z is not perpendicular to the sight direction, so the up direction is read back from the
  // camera after its correction.
  viewpoint.SetUpDirection(camera->GetUpDirection());
  viewpoint.SetFocus(7);
  viewpoint.SetAngle(20);
  viewpoint.SetClippingMode(3);
  viewpoint.SetClippingValue(6.5f, 20);
  for (Stage* const stage : {&followed, &byHand}) {
    stage->Add(MakeSquare(0, 0, 0, 1, Red));
    stage->Draw();
  }
  // Two black pictures would also be equal, so the square has to be seen first.
  EXPECT_NE(followed.At(100, 75), Black);
  EXPECT_TRUE(followed.GetPixels() == byHand.GetPixels());
}

TEST(Actors, MoveTheirRepsInThePicture) {
  QOR3DRep *const red = MakeSquare(0, 0, 0, 0.2f, Red), *const green = MakeSquare(0, 0, 0, 0.2f, Green);
  Stage stage;
  const Editing edit(stage);
  const uint32_t parent = edit->RegisterActor(red), child = edit->RegisterActor(green, "child");
  // Draws, then reads the pixel at a world position: one unit is 50 pixels, the origin is at (100,
  // 75) and y points up, so (-1, 1) reads pixel (50, 25). Comparing red with green instead of
  // testing exact values keeps shading out of the answer.
  const auto shows = [&](int x, int y) {
    stage.Draw();
    const uint32_t color = stage.At(100 + 50 * x, 75 - 50 * y);
    return color == Black ? "nothing" : color >> 24 > (color >> 16 & 0xFF) ? "red" : "green";
  };
  edit->SetActorTransform(child, QOR4x4Matrix(QORMathVectorf(1, 0, 0)));
  EXPECT_STREQ(shows(1, 0), "green");
  {
    ReportCapture reports;
    QOR4x4Matrix transposed(QORMathVectorf(1, 0, 0));
    // Moves the translation from element (3, 0) to (0, 3), as in a transposed matrix. That gives
    // one report, and the square is drawn at the origin, without the translation.
    transposed.SetElement(3, 0, 0, 0), transposed.SetElement(0, 3, 1, 0);
    edit->SetActorTransform(child, transposed);
    EXPECT_EQ(reports.Texts().size(), 1u);
    EXPECT_STREQ(shows(0, 0), "green");
    edit->SetActorTransform(child, QOR4x4Matrix(QORMathVectorf(1, 0, 0)));
  }
  EXPECT_EQ(edit->AttachActor(child, parent), S_OK);
  // Either of these would make an actor its own ancestor.
  EXPECT_EQ(edit->AttachActor(parent, child), E_FAIL);
  EXPECT_EQ(edit->AttachActor(parent, parent), E_FAIL);
  // A quarter turn about z that takes X to Y, then a shift by -1 in x. The child's (1, 0, 0)
  // becomes (0, 1, 0) and then (-1, 1, 0), so green shows at (-1, 1).
  edit->SetActorTransform(parent, QOR4x4Matrix(Y, -X, Z, QORMathVectorf(-1, 0, 0)));
  EXPECT_STREQ(shows(-1, 0), "red");
  EXPECT_STREQ(shows(-1, 1), "green");

  QORVisActor* const actor = edit.GetScene().GetActorFromID(child);
  {
    const Pick pick(stage.GetSupport(), 50, 25, 0);
    ASSERT_TRUE(pick.Best());
    // The path is walked upward from the picked leaf: first the rep, then the actor that carries
    // it.
    pick.Best()->InitToLeafRep();
    EXPECT_EQ(pick.Best()->NextElement(), green);
    EXPECT_EQ(pick.Best()->NextElement(), actor);
  }
  QORUnicodeString id;
  QORRep* found;
  // The id must lead back to the same rep even though it hangs below an actor.
  edit.graph.GetImpl()->GetElementID(id, green);
  edit.graph.GetImpl()->GetElementFromID(id, found);
  EXPECT_EQ(found, green);

  {
    ReportCapture reports;
    char* bytes;
    int size;
    ASSERT_EQ(QORWriteQmv(edit.graph.GetRootRep(), bytes, size, 0, nullptr, 0), 0);
    EXPECT_EQ(reports.Texts().size(), 1u);
    Stage loaded;
    loaded.Add(static_cast<QOR3DRep*>(QORReadQmv(bytes, size)));
    // Freed before drawing, so the loaded rep must not depend on these bytes.
    std::free(bytes);
    loaded.Draw();
    EXPECT_TRUE(loaded.GetPixels() == stage.GetPixels());
  }

  QORVisActorProperties properties;
  properties.SetGeometryMode(QORVisActorProperties::EGeometryMode{3});
  EXPECT_EQ(edit->SetActorProperties(parent, properties), E_FAIL);
  properties.SetVisible(false);
  edit->SetActorProperties(child, properties);
  EXPECT_STREQ(shows(-1, 1), "nothing");
  properties.SetVisible(true);
  properties.DeactivateOnLightChannel(2);
  // Clearing bit 2 takes 4 from 0xFF.
  EXPECT_EQ(properties.GetLightChannels(), 0xFBu);
  properties.CreateOrGetMaterialOverride();
  edit->SetActorProperties(child, properties);
  edit->AttachMap(child, edit->RegisterMap(MakeTexture(), QORVisMapUsage::eLightMap));
  // The material override and the light map have to work together on one actor.
  EXPECT_TRUE(actor->GetMaterialApplication());
  EXPECT_FLOAT_EQ(actor->GetProperties().GetOrientedBox().GetHalfExtent(0), 0.2f);

  // Removing the parent takes red away but keeps the child, which falls back to its own transform
  // at (1, 0). It is already detached by then, hence S_FALSE below.
  edit->UnregisterActor(parent);
  EXPECT_STREQ(shows(-1, 0), "nothing");
  EXPECT_STREQ(shows(1, 0), "green");
  EXPECT_EQ(edit->DetachActor(child), S_FALSE);
  red->Destroy();
  green->Destroy();
  // The actor does not keep its rep alive: once green is destroyed, no rep is found for the id.
  EXPECT_FALSE(edit->GetRepFromID(child));
  EXPECT_STREQ(shows(1, 0), "nothing");
}

// Both spheres belong to one actor. Highlighting the picked path must change the left sphere at
// pixel (50, 75) and leave the right one at (150, 75) untouched.
TEST(Actors, LeadPathsToOnePartOfTheirRep) {
  QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
  for (const float x : {-1.f, 1.f}) bag->AddChild(*QOR3DSimpleSphereRep::CreateRep({x, 0, 0}, 0.3f, 12));
  Stage stage;
  const Editing edit(stage);
  edit->RegisterActor(bag);
  const Pick pick(stage.GetSupport(), 50, 75, 0);
  ASSERT_TRUE(pick.Best());
  stage.Draw();
  const uint32_t left = stage.At(50, 75), right = stage.At(150, 75);
  auto* const mark = new QORVizBasePathElementRep(pick.Best(), 1);
  mark->SetHighlightMode(1, 0);
  stage.GetViewpoint().AddRepForHighlight(mark);
  stage.Draw();
  EXPECT_NE(stage.At(50, 75), left);
  EXPECT_EQ(stage.At(150, 75), right);
  stage.GetViewpoint().RemoveRepFromHighlight(mark);
  mark->Destroy();
  bag->Destroy();
}

// Whatever went through the root for each actor would take minutes.
TEST(Actors, ComeAndGoInLinearTime) {
  QOR3DRep* const part = MakeSquare(0, 0, 0, 1, Red);
  {
    Stage stage;
    const Editing edit(stage);
    // One part serves as the rep of all these actors, and the ids must run on without gaps.
    // Scanning the earlier actors on each registration would add up to about 1.25 billion steps.
    for (uint32_t id = 1; id <= 50000; ++id) ASSERT_EQ(edit->RegisterActor(part), id);
  }
  // With the stage gone, no actor may still be linked to the part as a parent.
  EXPECT_EQ(part->GetNbParents(), 0);
  part->Destroy();
}

}  // namespace
