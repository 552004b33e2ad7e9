#include "ThumbnailAccess.h"

#include "Texts.h"
#include "ThumbnailView.h"

#include <algorithm>

namespace {

// Returns the stars and colour labels of a picture, as texts of the filter menu.
QStringList GetMarks(const BcThumbnailItem& item)
{
    constexpr const char* stars[] = {"FindOneStar", "FindTwoStars", "FindThreeStars", "FindFourStars",
                                     "FindFiveStars"};
    constexpr const char* labels[] = {"FindColorLabelRed", "FindColorLabelGreen", "FindColorLabelBlue"};
    const auto getText = [](const char* key) { return GetText(QByteArray("MenuThumbnail/Tool/") + key); };
    QStringList texts;
    const BcMarks marks = item.GetMarks();
    if (marks.rating > 0)
        texts << getText(stars[marks.rating - 1]);
    for (int i = 0; const char* const label : labels)
        if (marks.HasLabel(i++))
            texts << getText(label);
    return texts;
}

class Place : public QAccessibleInterface
{
public:
    Place(ThumbnailView& view, int index) : m_view(view), m_index(index) {}

    bool isValid() const override { return m_view.GetItemOnScreen(m_index) != nullptr; }
    QObject* object() const override { return nullptr; }
    QAccessibleInterface* parent() const override { return QAccessible::queryAccessibleInterface(&m_view); }
    QAccessibleInterface* child(int) const override { return nullptr; }
    QAccessibleInterface* childAt(int, int) const override { return nullptr; }
    int childCount() const override { return 0; }
    int indexOfChild(const QAccessibleInterface*) const override { return -1; }
    QRect rect() const override
    {
        const QRect place = m_view.GetPlaceOnScreen(m_index);
        return {m_view.mapToGlobal(place.topLeft()), place.size()};
    }
    QAccessible::Role role() const override { return QAccessible::ListItem; }
    QAccessible::State state() const override
    {
        QAccessible::State state;
        const XpSharedPtr<BcThumbnailItem> item = m_view.GetItemOnScreen(m_index);
        state.selectable = state.focusable = true;
        state.selected = item && item->m_bSelected;
        state.focused = item && item == m_view.browserController()->GetCurrentItem();
        return state;
    }
    QString text(QAccessible::Text text) const override
    {
        const XpSharedPtr<BcThumbnailItem> item = m_view.GetItemOnScreen(m_index);
        if (!item || text != QAccessible::Name)
            return {};
        return (QStringList(ToQString(item->GetFileName())) + GetMarks(*item)).join(", ");
    }
    void setText(QAccessible::Text, const QString&) override {}

private:
    ThumbnailView& m_view;
    const int m_index;
};

QAccessibleInterface* Make(const QString&, QObject* object)
{
    auto* const view = qobject_cast<ThumbnailView*>(object);
    return view ? new ThumbnailAccess(*view) : nullptr;
}

} // namespace

void ThumbnailAccess::Install()
{
    QAccessible::installFactory(Make); // once, however often it is called
}

ThumbnailAccess::ThumbnailAccess(ThumbnailView& view)
    : QAccessibleWidget(&view, QAccessible::List, GetText("Menu/View/Thumbnails")), m_view(view)
{
}

ThumbnailAccess::~ThumbnailAccess()
{
    for (QAccessibleInterface* const place : m_places)
        QAccessible::deleteAccessibleInterface(QAccessible::uniqueId(place));
}

int ThumbnailAccess::childCount() const
{
    return m_view.GetCountOnScreen();
}

QAccessibleInterface* ThumbnailAccess::child(int index) const
{
    if (index < 0 || index >= childCount())
        return nullptr;
    while (int(m_places.size()) <= index) {
        m_places.push_back(new Place(m_view, int(m_places.size())));
        QAccessible::registerAccessibleInterface(m_places.back());
    }
    return m_places[size_t(index)];
}

int ThumbnailAccess::indexOfChild(const QAccessibleInterface* child) const
{
    const auto found = std::ranges::find(m_places, child);
    return found == m_places.end() ? -1 : int(found - m_places.begin());
}

QAccessibleInterface* ThumbnailAccess::childAt(int x, int y) const
{
    for (int i = 0; i < childCount(); ++i)
        if (child(i)->rect().contains(x, y))
            return child(i);
    return nullptr;
}

QAccessibleInterface* ThumbnailAccess::focusChild() const
{
    for (int i = 0; i < childCount(); ++i)
        if (child(i)->state().focused)
            return child(i);
    return nullptr;
}
