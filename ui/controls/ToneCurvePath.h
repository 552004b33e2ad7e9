#pragma once

#include <QPainterPath>

class QTransform;

namespace quor_velmic {
class VmToneCurve;
}

// Returns the line of a tone curve, which goes on flat to both edges. The curve has coordinates from 0 (dark)
// to 1 (light), and `toView` brings it to its place.
QPainterPath GetToneCurvePath(const quor_velmic::VmToneCurve& curve, const QTransform& toView);
