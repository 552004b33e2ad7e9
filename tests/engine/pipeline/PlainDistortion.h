#pragma once

#include "VmDistortionKernel.h"

#include <algorithm>
#include <cmath>

// Returns a sample of the picture after the distortion has been corrected.
inline uint16_t CorrectPlainly(const VmDistortionJob& job, int colour, int x, int y)
{
    const double cx = job.centreX, cy = job.centreY;
    const double step = std::sqrt(cx * cx + cy * cy) / (job.count - 1);
    const double* table = job.factors[colour];
    const double r = std::sqrt((cy - y) * (cy - y) + (cx - x) * (cx - x));
    double f = table[0];
    if (r != 0) {
        int i = 0;
        while (i != job.count - 2 && !(i * step < r && r <= (i + 1) * step))
            ++i;
        const double t = (r - i * step) * (1 / step);
        f = (table[i] + (table[i + 1] - table[i]) * t) * job.fillScale;
    }
    const int w = job.sourceWidth, h = job.sourceHeight;
    const auto at = [&](double column, double row) {
        return double(job.source[colour][int(row) * job.sourceStride + int(column)]);
    };
    const auto limit = [](double value, int size) { return std::clamp<double>(value, 0, size - 1); };
    if (f == 1.0)
        return at(limit(x - job.sourceLeft, w), limit(y - job.sourceTop, h));
    const double fx = (x - cx) * f + (cx - job.sourceLeft);
    const double fy = (y - cy) * f + (cy - job.sourceTop);
    const double x0 = limit(std::floor(fx), w), x1 = limit(std::floor(fx) + 1, w);
    const double y0 = limit(std::floor(fy), h), y1 = limit(std::floor(fy) + 1, h);
    return uint16_t(int((fy - y0) * ((x1 - fx) * at(x0, y1) + (fx - x0) * at(x1, y1)) +
                        (y1 - fy) * ((fx - x0) * at(x1, y0) + (x1 - fx) * at(x0, y0))));
}
