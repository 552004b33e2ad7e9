#pragma once

#include <cstdint>

namespace quor_velmic {

template <class T>
struct VmSizeT
{
    T width = 0;
    T height = 0;

    friend bool operator==(const VmSizeT&, const VmSizeT&) = default;
};

template <class T>
struct VmPointT
{
    T x = 0;
    T y = 0;

    friend bool operator==(const VmPointT&, const VmPointT&) = default;
};

// A rectangle that covers its right column and its bottom row too: a default one covers one pixel.
template <class T>
class VmRectT
{
public:
    VmRectT() = default;
    VmRectT(T l, T t, T r, T b) : left(l), top(t), right(r), bottom(b) {}

    T GetWidth() const { return right - left + 1; }
    T GetHeight() const { return bottom - top + 1; }
    T GetCenterX() const { return (left + right) / 2; }
    T GetCenterY() const { return (top + bottom) / 2; }
    VmSizeT<T> GetSize() const { return {GetWidth(), GetHeight()}; }
    bool IsEmpty() const { return right < left || bottom < top; }

    void Inflate(T l, T t, T r, T b)
    {
        left -= l;
        top -= t;
        right += r;
        bottom += b;
    }
    void Inflate(T dx, T dy) { Inflate(dx, dy, dx, dy); }
    void Inflate(T d) { Inflate(d, d, d, d); }
    void Deflate(T l, T t, T r, T b) { Inflate(-l, -t, -r, -b); }
    void Deflate(T dx, T dy) { Deflate(dx, dy, dx, dy); }
    void Deflate(T d) { Deflate(d, d, d, d); }
    void OffsetRect(T dx, T dy) { Inflate(-dx, -dy, dx, dy); }

    bool IsInsideOf(T l, T t, T r, T b) const { return left >= l && top >= t && right <= r && bottom <= b; }
    bool IsInsideOf(const VmRectT& other) const
    {
        return IsInsideOf(other.left, other.top, other.right, other.bottom);
    }
    bool IsInsideOf(VmSizeT<T> size) const { return IsInsideOf(0, 0, size.width - 1, size.height - 1); }
    bool IsPointInRect(T x, T y) const { return left <= x && x <= right && top <= y && y <= bottom; }
    bool IsPointInRect(VmPointT<T> p) const { return IsPointInRect(p.x, p.y); }

    // Becomes the largest rectangle of its own aspect ratio that is centred inside `outer`.
    void FitInside(const VmRectT& outer) { Fit(outer, IsTallerThan(outer)); }
    // Becomes the smallest rectangle of its own aspect ratio that covers `inner` and has the same centre.
    void FitOutside(const VmRectT& inner) { Fit(inner, IsWiderThan(inner)); }

    friend bool operator==(const VmRectT&, const VmRectT&) = default;

    T left = 0;
    T top = 0;
    T right = 0;
    T bottom = 0;

private:
    int64_t CompareRatios(const VmRectT& other) const
    {
        return int64_t{GetWidth()} * other.GetHeight() - int64_t{GetHeight()} * other.GetWidth();
    }
    bool IsTallerThan(const VmRectT& other) const { return CompareRatios(other) < 0; }
    bool IsWiderThan(const VmRectT& other) const { return CompareRatios(other) > 0; }

    void Fit(const VmRectT& other, bool keepHeight)
    {
        const int64_t width = GetWidth();
        const int64_t height = GetHeight();
        // Without a side there is no ratio to keep.
        if (width <= 0 || height <= 0)
            return;
        const int64_t otherWidth = other.GetWidth();
        const int64_t otherHeight = other.GetHeight();
        if (keepHeight) {
            const int64_t fitted = width * otherHeight / height;
            left = static_cast<T>((otherWidth - fitted) / 2 + other.left);
            right = static_cast<T>(left + fitted - 1);
            top = other.top;
            bottom = other.bottom;
        } else {
            const int64_t fitted = height * otherWidth / width;
            top = static_cast<T>((otherHeight - fitted) / 2 + other.top);
            bottom = static_cast<T>(top + fitted - 1);
            left = other.left;
            right = other.right;
        }
    }
};

} // namespace quor_velmic
