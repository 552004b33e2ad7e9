#pragma once

#include <QPainterPath>

class QTransform;

namespace quor_velmic {
class VmToneCurve;
}

// The line of a tone curve, which goes on flat to both edges. The curve lies between 0 and 1, with the lights
// at the top: `toView` brings it to its place.
QPainterPath GetToneCurvePath(const quor_velmic::VmToneCurve& curve, const QTransform& toView);
