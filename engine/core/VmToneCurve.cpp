#include "VmToneCurve.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <utility>

namespace quor_velmic {
namespace {

constexpr double hitDistance = 0.1;
constexpr int stepsPerSegment = 32;

VmCurvePoint operator+(const VmCurvePoint& a, const VmCurvePoint& b)
{
    return {a.x + b.x, a.y + b.y};
}
VmCurvePoint operator-(const VmCurvePoint& a, const VmCurvePoint& b)
{
    return {a.x - b.x, a.y - b.y};
}
VmCurvePoint operator*(const VmCurvePoint& a, double factor)
{
    return {a.x * factor, a.y * factor};
}
double Dot(const VmCurvePoint& a, const VmCurvePoint& b)
{
    return a.x * b.x + a.y * b.y;
}
double Length(const VmCurvePoint& a)
{
    return std::sqrt(Dot(a, a));
}

// Truncates to 0 ... last.
int Limited(double value, int last)
{
    return value > 0 ? static_cast<int>(std::min<double>(value, last)) : 0;
}

uint16_t OutputLevel(double y)
{
    return static_cast<uint16_t>(Limited(y * 65535, 65535));
}

// Shortens a handle that would reach past the neighbour, so that the curve never turns back.
VmCurvePoint LimitedHandle(const VmCurvePoint& handle, double gap)
{
    const double reach = std::abs(handle.x);
    return reach > 1e-10 && reach > gap ? handle * (gap / reach) : handle;
}

VmCurvePoint BezierAt(const VmCurvePoint* b, double t)
{
    const double s = 1 - t;
    const double w0 = s * s * s;
    const double w1 = 3 * (s * s) * t;
    const double w2 = 3 * s * (t * t);
    const double w3 = t * t * t;
    return {w0 * b[0].x + w1 * b[1].x + w2 * b[2].x + w3 * b[3].x,
            w0 * b[0].y + w1 * b[1].y + w2 * b[2].y + w3 * b[3].y};
}

bool IsNearSegment(const VmCurvePoint& p, const VmCurvePoint& start, const VmCurvePoint& end)
{
    const VmCurvePoint along = end - start;
    const double e = Dot(p - start, along) / Dot(along, along);
    return e >= 0 && e <= 1 && Length(start + along * e - p) < hitDistance;
}

} // namespace

VmToneCurve::VmToneCurve()
{
    Reset();
}

VmToneCurve::VmToneCurve(const VmToneCurve& other)
{
    *this = other;
}

VmToneCurve& VmToneCurve::operator=(const VmToneCurve& other)
{
    if (this == &other)
        return *this;
    m_points = other.m_points;
    m_bezierPoints = other.m_bezierPoints;
    const std::scoped_lock lock(other.m_mutex);
    m_table = other.m_table;
    m_changed = other.m_changed;
    return *this;
}

int VmToneCurve::AddPoint(const VmCurvePoint& point)
{
    VmCurvePoint added = point;
    auto place = m_points.end();
    if (m_points.size() >= 2) {
        place = std::ranges::find_if(m_points, [&](const VmCurvePoint& p) { return point.x <= p.x; });
        if (place == m_points.begin() && place->x == point.x) {
            added.x += 0.01 * (place[1].x - place[0].x);
            ++place;
        } else if (place != m_points.end() && place->x == point.x) {
            added.x -= 0.01 * (place[0].x - place[-1].x);
        }
    }
    const auto index = place - m_points.begin();
    m_points.insert(place, added);
    BuildBezierPoints();
    return static_cast<int>(index);
}

void VmToneCurve::SetPoints(std::vector<VmCurvePoint> points)
{
    std::ranges::stable_sort(points, {}, &VmCurvePoint::x);
    m_points = std::move(points);
    BuildBezierPoints();
}

void VmToneCurve::SetPoint(unsigned i, const VmCurvePoint& point)
{
    if (i >= m_points.size())
        return;
    m_points[i] = point;
    BuildBezierPoints();
}

void VmToneCurve::RemovePoint(unsigned i)
{
    if (i >= m_points.size())
        return;
    m_points.erase(m_points.begin() + i);
    BuildBezierPoints();
}

void VmToneCurve::Reset()
{
    m_points = {{0, 0}, {1, 1}};
    BuildBezierPoints();
}

bool VmToneCurve::IsIdentity() const
{
    return m_points.size() == 2 && m_points[0] == VmCurvePoint{0, 0} && m_points[1] == VmCurvePoint{1, 1};
}

void VmToneCurve::BuildBezierPoints()
{
    m_changed = true;
    m_bezierPoints.clear();
    if (m_points.size() < 2)
        return;
    m_bezierPoints.insert(m_bezierPoints.end(), 2, m_points.front());
    for (size_t i = 1; i + 1 < m_points.size(); ++i) {
        const VmCurvePoint& point = m_points[i];
        const VmCurvePoint before = m_points[i - 1] - point;
        const VmCurvePoint after = m_points[i + 1] - point;
        const double beforeLength = Length(before);
        const double afterLength = Length(after);
        VmCurvePoint handleBefore;
        VmCurvePoint handleAfter;
        // Points on top of each other have no direction: the curve then has a corner there.
        if (beforeLength > 0 && afterLength > 0) {
            const VmCurvePoint tangent =
                after * (beforeLength / afterLength) - before * (afterLength / beforeLength);
            const double length = Length(tangent);
            if (length > 0) {
                handleBefore = LimitedHandle(tangent * (-beforeLength / 3 / length), std::abs(before.x));
                handleAfter = LimitedHandle(tangent * (afterLength / 3 / length), std::abs(after.x));
            }
        }
        m_bezierPoints.push_back(point + handleBefore);
        m_bezierPoints.push_back(point);
        m_bezierPoints.push_back(point + handleAfter);
    }
    m_bezierPoints.insert(m_bezierPoints.end(), 2, m_points.back());
}

const uint16_t* VmToneCurve::GetLut(int n)
{
    const std::scoped_lock lock(m_mutex);
    const bool fits = m_table && !m_changed && m_table->size() == static_cast<size_t>(n);
    if (n > 0 && !m_bezierPoints.empty() && !fits) {
        m_table = nullptr;
        try {
            const auto table = std::make_shared<Table>(n);
            Sample(*table);
            m_table = table;
            m_changed = false;
        } catch (const std::bad_alloc&) {
            return nullptr;
        }
    }
    return m_table ? m_table->data() : nullptr;
}

void VmToneCurve::Sample(Table& table) const
{
    const int last = static_cast<int>(table.size()) - 1;
    VmCurvePoint previous{0, m_bezierPoints.front().y};
    for (size_t segment = 0; segment + 3 < m_bezierPoints.size(); segment += 3) {
        for (int step = 1; step <= stepsPerSegment; ++step) {
            const VmCurvePoint sample =
                BezierAt(&m_bezierPoints[segment], static_cast<double>(step) / stepsPerSegment);
            const double slope = (sample.y - previous.y) / (sample.x - previous.x);
            const int first = Limited(previous.x * last, last);
            const int end = Limited(sample.x * last, last);
            if (first <= end)
                table[first] = OutputLevel(previous.y);
            for (int a = 1; a <= end - first; ++a)
                table[first + a] = OutputLevel(a * slope / last + previous.y);
            previous = sample;
        }
    }
    if (previous.x < 1)
        std::fill(table.begin() + Limited(last * previous.x, last), table.end(), OutputLevel(previous.y));
}

int VmToneCurve::Lookup(int index) const
{
    const std::scoped_lock lock(m_mutex);
    if (!m_table)
        return 0;
    return (*m_table)[std::clamp(index, 0, static_cast<int>(m_table->size()) - 1)];
}

int VmToneCurve::HitTestPoint(const VmCurvePoint& point) const
{
    int nearest = -1;
    double best = hitDistance * hitDistance;
    for (int i = 0; i < GetPointCount(); ++i) {
        const VmCurvePoint offset = m_points[i] - point;
        if (Dot(offset, offset) < best) {
            best = Dot(offset, offset);
            nearest = i;
        }
    }
    return nearest;
}

bool VmToneCurve::HitTestCurve(const VmCurvePoint& point)
{
    constexpr int last = 65535;
    const uint16_t* table = GetLut(last + 1);
    if (!table)
        return false;
    constexpr int reach = static_cast<int>(hitDistance * last);
    const int step = std::max(reach / 4, 1);
    const int centre = static_cast<int>(last * std::clamp(point.x, -1.0, 2.0));
    const auto curveAt = [&](int i) -> VmCurvePoint {
        return {static_cast<double>(i) / last, table[i] / 65535.0};
    };
    for (int a = centre - reach; a < centre + reach; a += step) {
        const int start = std::clamp(a, 0, last);
        const int end = std::clamp(a + step, 0, last);
        if (start != end && IsNearSegment(point, curveAt(start), curveAt(end)))
            return true;
    }
    return false;
}

} // namespace quor_velmic
