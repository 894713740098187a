/*
 * Gathers fragments in a chain for each pixel and mixes them into the picture from far to near.
 * SetPicture comes first, then Begin, Add for each fragment, and End. Bands share no fragments,
 * colours or depths, which is what lets End mix them in parallel. The depths of what was mixed
 * without hiding anything are kept apart until they are forgotten.
 */
#include "SoftLayers.h"

#include <algorithm>
#include <utility>

#include "SoftColor.h"
#include "SoftRaster.h"
#include "threading/QORParallelFor.h"

void SoftLayers::SetPicture(uint32_t* colors, float* depths, size_t pixelCount, size_t bandSize) {
  _colors = colors;
  _depths = depths;
  _bandSize = bandSize;
  _bands.clear();
  // Rounded up: 100 pixels in bands of 30 need 4. Begin takes the number of bands from here.
  _mixedDepths.assign((pixelCount + bandSize - 1) / bandSize, {});
}

void SoftLayers::Add(size_t place, float z, uint32_t color, bool hides) {
  // Of a band. What comes after that many lies above them, however far it is.
  constexpr size_t LeastLimit = 1 << 20, MostLayers = 32;
  // The division is done in 32 bits, so places and the band size must fit in these.
  const size_t band = static_cast<uint32_t>(place) / static_cast<uint32_t>(_bandSize);
  auto& [fragments, lastHiding, lasts] = _bands[band];
  if (fragments.size() >= std::max(LeastLimit, MostLayers * _bandSize)) Mix(band);
  // Index 0 is taken by an empty fragment, so that a 0 in lasts or next can mean the end of a
  // chain.
  if (fragments.empty()) fragments.resize(1), lasts.resize(_bandSize);
  uint32_t& last = lasts[place - band * _bandSize];
  fragments.push_back({last, z, color});
  last = static_cast<uint32_t>(fragments.size() - 1);
  // Mix treats all fragments up to this index as hiding, not just those added so.
  if (hides) lastHiding = last;
}

void SoftLayers::End() {
  std::vector<size_t> bands;
  size_t count = 0;
  for (size_t band = 0; band < _bands.size(); ++band) {
    if (_bands[band].fragments.size() > 1) bands.push_back(band);
    count += _bands[band].fragments.size();
  }
  constexpr size_t LeastFragments = 1 << 14;  // that are worth the effort
  if (count >= LeastFragments)
    QORParallelFor(bands.size(), [&](size_t i) { Mix(bands[i]); });
  else
    for (const size_t band : bands) Mix(band);
  constexpr size_t MostKept = 1 << 18;  // for the next picture
  for (Band& band : _bands)
    if (band.fragments.capacity() > MostKept) band = {};
}

void SoftLayers::Mix(size_t band) {
  auto& [fragments, lastHiding, lasts] = _bands[band];
  std::vector<Fragment> chain;
  uint32_t* const colors = &_colors[band * _bandSize];
  float* const depths = &_depths[band * _bandSize];
  std::vector<float>& mixed = _mixedDepths[band];
  for (size_t place = 0; place < lasts.size(); ++place) {
    // Taking the start of the chain also clears it, so lasts is ready for more once the band is
    // mixed.
    uint32_t next = std::exchange(lasts[place], 0);
    if (next == 0) continue;
    chain.clear();
    for (; next != 0; next = fragments[next].next)
      chain.push_back({next, fragments[next].z, fragments[next].color});
    // Of two at one depth the later one comes to lie above; here each has its own number.
    std::ranges::sort(
        chain, [](const Fragment& a, const Fragment& b) { return a.z != b.z ? a.z > b.z : a.next < b.next; });
    if (lastHiding != 0) {
      const auto hides = [last = lastHiding](const Fragment& fragment) { return fragment.next <= last; };
      // Since then something may have come before them.
      std::erase_if(chain, [&](const Fragment& each) { return hides(each) && each.z >= depths[place]; });
      const auto nearest = std::ranges::find_if(chain.rbegin(), chain.rend(), hides);
      if (nearest != chain.rend()) depths[place] = nearest->z;
    }
    for (const Fragment& fragment : chain) colors[place] = SoftColor::Mix(colors[place], fragment.color);
    // A depth is noted only if the nearest fragment hides nothing; a hiding one has already left
    // its own in the picture.
    if (chain.empty() || chain.back().next <= lastHiding) continue;
    if (mixed.empty()) mixed.resize(lasts.size(), SoftRaster::Nowhere);
    mixed[place] = std::min(mixed[place], chain.back().z);
  }
  fragments.resize(1);
  lastHiding = 0;
}

void SoftLayers::ForgetDepths() {
  for (std::vector<float>& depths : _mixedDepths) depths.clear();
}

// The pixels must all lie in one band, as only that of the first is looked up.
void SoftLayers::ForgetDepths(size_t first, size_t count) {
  std::vector<float>& depths = _mixedDepths[first / _bandSize];
  if (!depths.empty()) std::fill_n(&depths[first % _bandSize], count, SoftRaster::Nowhere);
}

void SoftLayers::AddDepths(std::vector<float>& nearest) const {
  size_t first = 0;
  for (const std::vector<float>& mixed : _mixedDepths) {
    // A band without depths adds nothing but still moves first on. The last band may be longer
    // than what remains of the picture, hence the minimum.
    const size_t count = std::min(mixed.size(), nearest.size() - first);
    for (size_t i = 0; i < count; ++i) nearest[first + i] = std::min(nearest[first + i], mixed[i]);
    first += _bandSize;
  }
}
