/*
 * Checks how graphic materials and their applications report changes and deletions, and how the
 * dispatcher behaves when subscribers interfere with each other or run on several threads. Changes
 * are observed in two ways: a Listener hooks into the callbacks of one publisher and records
 * notification types, while subscribers of the dispatcher are called through virtual methods. In
 * the recorded types, 0 stands for a changed material and 1 for a changed mapping. The order of
 * declarations matters throughout, since listeners must end before their publishers and threads
 * before what they use.
 */
#include <atomic>
#include <gtest/gtest.h>
#include <latch>
#include <thread>
#include <vector>

#include "System/QORCallbackManager.h"
#include "base/QORVisualizationScheduler.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMappingOperator.h"
#include "materials/QORMaterialApplicationOperations.h"
#include "materials/QORMaterialIBLParameters.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialMapping.h"
#include "materials/VisMaterialNotifDispatcher.h"
#include "materials/l_QORGraphicMaterial.h"
#include "support/Held.h"
#include "textures/QORTexturePixelImage.h"

namespace {

using Operations = QORMaterialApplicationOperations;
using Types = std::vector<int>;

// Takes down the types of the material notifications that a publisher sends.
class Listener {
 public:
  explicit Listener(QOREventSubscriber* publisher) : _publisher(publisher) {
    AddCallback(this, publisher, QORMaterialNotification::ClassName(), &Listener::Hear);
  }
  // Unregistering goes through the publisher, so a listener has to be declared after the object it
  // listens to and is then destroyed first.
  ~Listener() { RemoveSubscriberCallbacks(this, _publisher); }
  // Empties the record as well, so that the next check sees just what came after this one.
  Types Take() { return std::exchange(_types, {}); }

 private:
  void Hear(const char*, void*, QORNotification* notification, void*, int) {
    // The cast relies on the subscription, which asks for notifications of this class by name.
    _types.push_back(static_cast<QORMaterialNotification*>(notification)->GetMaterialNotificationType());
  }

  QOREventSubscriber* const _publisher;
  Types _types;
};

// Counts deletions of all materials and applications, not those of chosen ones, so objects left
// over from elsewhere would be counted too if they died during its lifetime.
class Deaths : public VisMaterialNotifDispatcher::Subscriber {
 public:
  Deaths() {
    SubscribeForAllMaterialUpdates();
    SubscribeForAllMaterialApplicationUpdates();
  }
  void OnMaterialDeleted(QORGraphicMaterial*) override { ++materials; }
  void OnMaterialApplicationDeleted(VisMaterialApplication*) override { ++applications; }

  int materials = 0, applications = 0;
};

Held<QORTexturePixelImage> MakeImage(unsigned char alpha) {
  // All four channels get the same value, not alpha alone: 2 x 2 pixels of 4 bytes make 16 equal
  // bytes.
  const std::vector<unsigned char> pixels(2 * 2 * 4, alpha);
  return Held<QORTexturePixelImage>(new QORTexturePixelImage(2, 2, RGBA, pixels.data()));
}

TEST(QORGraphicMaterial, PassesOnWhatItsPartsSayForAsLongAsItHoldsThem) {
  const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
  const auto image = MakeImage(255);
  Listener listener(material.get());
  material->SetTextureImage(image.get());
  // Setting the same image again must stay silent. The expected 0 comes from the first call and
  // the 1 from the image's own notification, which the material passes on.
  material->SetTextureImage(image.get());
  image->SendMaterialNotification(QORMaterialMappingChanged);
  EXPECT_EQ((Types{0, 1}), listener.Take());
  const Held<QORMappingOperator> mapping(new QORMappingOperator);
  material->SetMappingOperator(mapping.get());
  mapping->SendMaterialNotification(QORMaterialChanged);
  EXPECT_EQ((Types{1, 0}), listener.Take());

  Held<QORGraphicMaterial> copy(material->Clone());
  EXPECT_EQ(image.get(), copy->GetTextureImage());
  // A mipmap filter has no meaning for magnification, so it is expected back as plain linear
  // below. The listener is not attached to the copy and hears of this through the assignment, as a
  // single 0.
  copy->SetTextureFilter(QORTextureLinearMipMapLinear, QORTextureNearest);
  *material = *copy;
  EXPECT_EQ(Types{0}, listener.Take());
  QORTextureFilter magnification, minification;
  material->GetTextureFilter(magnification, minification);
  EXPECT_EQ(QORTextureLinear, magnification);
  EXPECT_EQ(QORTextureNearest, minification);

  // The copy holds the same image, so it has to go too before the material is the last one that
  // could pass anything on. Clean itself is expected to tell nothing.
  copy.reset();
  material->Clean();
  image->SendMaterialNotification(QORMaterialChanged);
  mapping->SendMaterialNotification(QORMaterialChanged);
  EXPECT_EQ(Types{}, listener.Take());
}

TEST(QORGraphicMaterial, IsTransparentByItsCoefficientOrItsTexture) {
  const struct {
    int active;
    float transparency;
    int alpha;  // -1: no texture
    QORTextureFunction function;
    // The coefficient counts while the properties are active: 0.3 gives 1 in the first case and 0
    // in the second. An image with alpha 100 makes the material transparent even when they are
    // inactive, unless the function is decal.
    int expected;
  } cases[] = {{1, 0.3f, -1, QORTextureModulate, 1},
               {0, 0.3f, -1, QORTextureModulate, 0},
               {1, 0, 255, QORTextureModulate, 0},
               {0, 0, 100, QORTextureModulate, 1},
               {0, 0, 100, QORTextureDecal, 0}};
  for (const auto& test : cases) {
    const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
    material->SetMaterialPropertiesActivation(test.active);
    material->SetCoefficient(QORTransparency, test.transparency);
    material->SetTextureFunction(test.function);
    if (test.alpha >= 0) material->SetTextureImage(MakeImage(test.alpha).get());
    // The index of the failing case is printed, as the cases have no names.
    EXPECT_EQ(test.expected, material->GetLetter().IsTransparent()) << &test - cases;
  }
}

TEST(QORGraphicMaterial, OutlivesItsLastReferenceUntilTheFrameIsDrawn) {
  using Scheduler = QORVisualizationScheduler;
  // This reference keeps the scheduler alive for the whole test; the last line gives it back.
  Scheduler::CreateInstance()->AddRef();
  Deaths deaths;
  // From here on, objects that lose their last reference are kept until the unlocking, which is
  // why no deletion is counted at first.
  Scheduler::LockCachedDestructions();
  auto* const light = new QORMaterialIBLParameters;
  light->Release();
  (new QORGraphicMaterial)->Release();
  // The temporary application and the temporary holder both end with this statement. That accounts
  // for the one application and, with the material released above, for the two materials expected
  // later.
  QORMaterialApplication(Held<QORGraphicMaterial>(new QORGraphicMaterial).get(), 1, 0);
  EXPECT_EQ(0, deaths.materials + deaths.applications);
  // The address alone is looked up among the stored objects; the test no longer owns a reference
  // to it.
  EXPECT_TRUE(Scheduler::IsStoredIBLParameters(light));
  Scheduler::UnlockCachedDestructions();
  EXPECT_EQ(2, deaths.materials);
  EXPECT_EQ(1, deaths.applications);
  Scheduler::GetInstance()->Release();
}

// The meddler destroys the next subscriber and causes another deletion while the first one is
// still being told. The last subscriber must nevertheless hear of both, hence the count of 2.
TEST(VisMaterialNotifDispatcher, ASubscriberMayEndAnotherAndMakeMaterials) {
  class Meddler : public VisMaterialNotifDispatcher::Subscriber {
   public:
    void OnMaterialDeleted(QORGraphicMaterial*) override {
      next.reset();
      (new QORGraphicMaterial)->Release();
    }
    std::unique_ptr<Deaths> next;
  } meddler;
  auto* const material = new QORGraphicMaterial;
  // Subscribing to this one material keeps the nested deletion from calling the meddler again,
  // which would otherwise create materials without end.
  meddler.SubscribeForMaterialUpdates(material);
  // Created after the meddler has subscribed and before the last one, so that it stands between
  // the two when it is destroyed.
  meddler.next = std::make_unique<Deaths>();
  const Deaths last;
  material->Release();
  EXPECT_EQ(2, last.materials);
}

TEST(VisMaterialNotifDispatcher, ASubscriberLeavesOnceOtherThreadsHaveLeftIt) {
  struct Slow : VisMaterialNotifDispatcher::Subscriber {
    void OnMaterialUpdated(QORGraphicMaterial*, const QORNotification*) override {
      isCalled = true;
      isCalled.notify_all();
      // Leaves time for an unregistering that does not wait to return early; hasLeft would then
      // still be false at the check.
      std::this_thread::sleep_for(std::chrono::milliseconds(20));
      hasLeft = true;
    }
    std::atomic<bool> isCalled{false}, hasLeft{false};
  } slow;
  const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
  slow.SubscribeForMaterialUpdates(material.get());
  // Declared after the subscriber and the material, so the thread is joined before either is
  // destroyed.
  const std::jthread other([&] { material->SetCoefficient(QORShininess, 0.25f); });
  // Makes sure the callback is already running on the other thread; unregistering earlier could
  // simply prevent the call and prove nothing.
  slow.isCalled.wait(false);
  VisMaterialNotifDispatcher::GetInstance().UnregisterSubscriber(&slow);
  EXPECT_TRUE(slow.hasLeft);
}

// Three callbacks on three threads each take off the next rival, which is itself inside its
// callback. If they all waited for one another, none would return. There is no expectation in the
// body: the test passes when the threads can be joined.
TEST(VisMaterialNotifDispatcher, SubscribersMayTakeEachOtherOff) {
  struct Rival : VisMaterialNotifDispatcher::Subscriber {
    explicit Rival(std::latch& called) : areCalled(called) {}
    void OnMaterialUpdated(QORGraphicMaterial*, const QORNotification*) override {
      // Holds the callbacks until all three are running, so that the circle is really closed.
      areCalled.arrive_and_wait();
      VisMaterialNotifDispatcher::GetInstance().UnregisterSubscriber(other);
    }
    std::latch& areCalled;
    Rival* other = nullptr;
  };
  std::latch areCalled(3);
  Rival rivals[] = {Rival(areCalled), Rival(areCalled), Rival(areCalled)};
  const Held<QORGraphicMaterial> materials[] = {Held<QORGraphicMaterial>(new QORGraphicMaterial),
                                                Held<QORGraphicMaterial>(new QORGraphicMaterial),
                                                Held<QORGraphicMaterial>(new QORGraphicMaterial)};
  // Declared last, so the threads are joined before the materials, rivals and latch go away.
  std::vector<std::jthread> threads;
  for (int i = 0; i < 3; ++i) {
    // Forms a ring: 0 takes off 1, 1 takes off 2, and 2 takes off 0.
    rivals[i].other = &rivals[(i + 1) % 3];
    rivals[i].SubscribeForMaterialUpdates(materials[i].get());
  }
  // The loop variable is a reference, so a lambda captures the array element behind it and may
  // outlive the iteration.
  for (const auto& material : materials)
    threads.emplace_back([&] { material->SetCoefficient(QORShininess, 0.25f); });
}

TEST(QORMaterialApplication, ChangesTheMappingOfOneSlotOnly) {
  QORMaterialApplication application;
  VisMaterialApplication& impl = *application.GetVisuImpl();
  constexpr auto Default = VisMaterialEnum::eUVSlot_Default, Custom = VisMaterialEnum::eUVSlot_Custom1;
  // The mapping asked for exists already, so its index 0 comes back and the default mappings stay
  // as they were.
  EXPECT_EQ(0, impl.AddMapping(VisMappingOperatorInfo(QORUnicodeString("DEFAULT_TC_SET")), -1));
  EXPECT_EQ(1, impl.GetMappingOnUVSlot(VisMaterialEnum::eUVSlot_Sticker));
  EXPECT_TRUE(impl._IsDefaultMappingInfo());

  // Both slots now share mapping 0. Moving the default slot must therefore separate them, or the
  // custom slot would be shifted as well.
  impl.SetMappingOnUVSlot(Custom, 0);
  Operations::UVTransformation shift;
  shift.ApplyTranslation(2, 0);
  Operations::SetUVTransform(&application, Default, shift);
  // Taken before the reset, the copy has to keep the shift of 2 while the original returns to
  // identity.
  const QORMaterialApplication copy(application);
  Operations::ResetMapping(&application, Default);
  EXPECT_EQ(2, Operations::GetUVTransform(&copy, Default).GetTranslation().x);
  EXPECT_TRUE(Operations::GetUVTransform(&copy, Custom).IsIdentity());
  EXPECT_TRUE(Operations::GetUVTransform(&application, Default).IsIdentity());
}

TEST(QORMaterialApplication, TellsOfItsOwnChangesAndOfThoseOfItsMaterial) {
  const Held<QORGraphicMaterial> first(new QORGraphicMaterial), second(new QORGraphicMaterial);
  QORMaterialApplication application(first.get(), 1, 0);
  Listener listener(application.GetVisuImpl()->GetCallbackManager());
  // Neither this call nor the scale of -1 may lead to a notification.
  application.SetLayer(0);
  application.SetUVScale(-1);
  EXPECT_EQ(Types{}, listener.Take());
  first->SetColor(QORDiffuseColor, 1, 0, 0);
  application.SetGraphicMaterial(second.get());
  // The application has let go of this material, so the two zeros come from the earlier colour
  // change and from the exchange of materials.
  first->SetColor(QORDiffuseColor, 0, 1, 0);
  EXPECT_EQ((Types{0, 0}), listener.Take());

  // The path also runs the other way: a mapping change at the application is heard at its
  // material.
  Listener atMaterial(second.get());
  application.GetVisuImpl()->SetMappingOnUVSlot(VisMaterialEnum::eUVSlot_Lightmap, 0);
  EXPECT_EQ(Types{1}, atMaterial.Take());
}

}  // namespace
