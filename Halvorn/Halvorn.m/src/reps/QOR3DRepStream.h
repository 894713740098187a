#pragma once

class QOR3DRep;

// Whether the part of every 3D rep in streams differs from that of a new rep, but for bounds and composites.
// Who leaves that part out loses it.
bool QORHasStreamedSettings(QOR3DRep& rep);
