#pragma once

#include <QAccessibleWidget>

#include <vector>

class ThumbnailView;

// The thumbnails as screen readers know them: a list of those on the screen, with their names and marks.
class ThumbnailAccess : public QAccessibleWidget
{
public:
    // Has the toolkit make one for each ThumbnailView, as soon as a screen reader asks.
    static void Install();

    explicit ThumbnailAccess(ThumbnailView& view);
    ~ThumbnailAccess() override;

    int childCount() const override;
    QAccessibleInterface* child(int index) const override;
    int indexOfChild(const QAccessibleInterface* child) const override;
    QAccessibleInterface* childAt(int x, int y) const override;
    QAccessibleInterface* focusChild() const override;

private:
    ThumbnailView& m_view;
    // One for each place on the screen, whatever picture is there.
    mutable std::vector<QAccessibleInterface*> m_places;
};
