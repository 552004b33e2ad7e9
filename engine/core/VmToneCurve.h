#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

namespace quor_velmic {

struct VmCurvePoint
{
    double x = 0;
    double y = 0;
    bool operator==(const VmCurvePoint&) const = default;
};

// A tone curve that the user draws: a few control points (0 to 1), a smooth curve of Bezier segments through
// them, and a lookup table that is sampled when it is asked for. Copies share the table until one of them is
// edited. Any threads may copy the curve, ask for its table and read it at the same time; an edit needs the
// curve for itself.
class VmToneCurve
{
public:
    VmToneCurve();
    VmToneCurve(const VmToneCurve& other);
    VmToneCurve& operator=(const VmToneCurve& other);

    int GetPointCount() const { return static_cast<int>(m_points.size()); }
    VmCurvePoint* GetPoint(int i) { return &m_points[i]; }
    const VmCurvePoint* GetPoint(int i) const { return &m_points[i]; }
    const std::vector<VmCurvePoint>& GetPoints() const { return m_points; }
    // The control polygon: 3n - 2 points for n control points; 3k is control point k, the two after it are
    // the handles of its segment.
    const std::vector<VmCurvePoint>& GetBezierPoints() const { return m_bezierPoints; }

    // Inserts a point in x order and returns its index. A point on the x of another one is moved aside by 1 %
    // of the gap to its neighbour.
    int AddPoint(const VmCurvePoint& point);
    // Replaces all points by at least two others and sorts them. Those with the same x keep their order.
    void SetPoints(std::vector<VmCurvePoint> points);
    // SetPoint and RemovePoint ignore an index that doesn't exist.
    void SetPoint(unsigned i, const VmCurvePoint& point);
    void RemovePoint(unsigned i);
    void Reset();
    bool IsIdentity() const;

    // The table of n entries (the engine uses 65536): entry i is the output, 0 to 65535, for the input
    // i / (n - 1). Valid until the next edit or call with another n; null when it can't be made.
    const uint16_t* GetLut(int n);
    // The entry at the index, limited to the table; 0 when no table has been built.
    int Lookup(int index) const;

    // The nearest control point within 0.1, or -1.
    int HitTestPoint(const VmCurvePoint& point) const;
    bool HitTestCurve(const VmCurvePoint& point);

private:
    using Table = std::vector<uint16_t>;

    void BuildBezierPoints();
    void Sample(Table& table) const;

    std::vector<VmCurvePoint> m_points;
    std::vector<VmCurvePoint> m_bezierPoints;
    mutable std::mutex m_mutex; // guards the next two, as several threads may copy and read the curve
    std::shared_ptr<const Table> m_table;
    bool m_changed = true; // since the table was sampled
};

} // namespace quor_velmic
