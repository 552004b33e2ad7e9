#include "FilterBarView.h"

#include "BfStringsManager.h"
#include "FocusFrame.h"
#include "IBmApplication.h"
#include "Icons.h"
#include "TextLabel.h"
#include "Texts.h"

#include <QComboBox>
#include <QPainter>
#include <QPushButton>

#include <algorithm>
#include <span>

namespace {

constexpr int labelStart = 8;
constexpr int listSpacing = 16; // behind the label
constexpr int listEnd = 255;
constexpr int clearStart = 262;
constexpr int clearWidth = 64;
constexpr QSize lineSize{2, Look::infoBarHeight - 6};
constexpr int lineStart = clearStart + clearWidth + 9;
constexpr int labelButtonsStart = 344;
constexpr int labelButtonPitch = 40;
constexpr int rawButtonFromRight = 250;
constexpr int countWidth = 180;
constexpr int countFromRight = 20;
constexpr int top = (Look::infoBarHeight - Look::controlHeight) / 2;

constexpr int rawButton = BC_LABEL_COUNT; // in m_buttons, after those of the colour labels
struct ButtonCodes
{
    xpint32 on;
    xpint32 off;
};
constexpr ButtonCodes buttonCodes[] = {
    {FILTER_LABEL_RED, FILTER_LABEL_RED_OFF},
    {FILTER_LABEL_GREEN, FILTER_LABEL_GREEN_OFF},
    {FILTER_LABEL_BLUE, FILTER_LABEL_BLUE_OFF},
    {FILTER_RAW_ONLY, FILTER_RAW_OFF},
};

// Each entry of the list carries its filter code. Those for pictures without a camera or lens name have codes
// that only this file knows.
constexpr xpint32 noModelName = FILTER_MODEL_NAME - 1;
constexpr xpint32 noLensName = FILTER_LENS_NAME - 1;
struct Entry
{
    const char* text; // null for a separator
    xpint32 filterCode;
};
constexpr Entry fixedEntries[] = {
    {"NoFilter", FILTER_RATING_ANY},
    {nullptr, 0},
    {"FindUnrated", FILTER_UNRATED},
    {"FindOneStarOrMore", FILTER_RATING_AT_LEAST_1},
    {"FindTwoStarOrMore", FILTER_RATING_AT_LEAST_1 + 1},
    {"FindThreeStarOrMore", FILTER_RATING_AT_LEAST_1 + 2},
    {"FindFourStarOrMore", FILTER_RATING_AT_LEAST_4},
    {"FindOneStar", FILTER_RATING_EXACT_1},
    {"FindTwoStars", FILTER_RATING_EXACT_1 + 1},
    {"FindThreeStars", FILTER_RATING_EXACT_1 + 2},
    {"FindFourStars", FILTER_RATING_EXACT_1 + 3},
    {"FindFiveStars", FILTER_RATING_EXACT_5},
};

QString GetToolText(const char* key)
{
    return GetText(QByteArray("MenuThumbnail/Tool/") + key);
}

class FilterButton : public QAbstractButton
{
public:
    FilterButton(const BcPixmapButtonManager& pictures, int column, const char* name, QWidget* parent)
        : QAbstractButton(parent), m_pictures(pictures), m_column(column)
    {
        if (const XpPixmapBase* const picture = m_pictures.GetImage(0, column))
            setFixedSize(picture->width, picture->height);
        setCheckable(true);
        setFocusPolicy(Qt::TabFocus);
        setToolTip(GetText(name));
        setAccessibleName(toolTip());
        new FocusFrame(this);
    }

protected:
    void paintEvent(QPaintEvent*) override
    {
        const unsigned state = (isDown() ? 2 : 0) + (isChecked() ? 1 : 0);
        QPainter painter(this);
        painter.drawPixmap(0, 0,
                           Icons::Draw(m_pictures.GetName(state, m_column), size(), devicePixelRatioF()));
    }

private:
    const BcPixmapButtonManager& m_pictures;
    const int m_column;
};

void AddNames(QComboBox& list, const char* withoutName, xpint32 filterCode,
              const std::vector<XpString>& names)
{
    list.insertSeparator(list.count());
    list.addItem(GetToolText(withoutName), filterCode - 1);
    for (const XpString& name : names)
        list.addItem(ToQString(name), filterCode);
}

} // namespace

FilterBarView::FilterBarView(QWidget* parent)
    : QWidget(parent), m_label(new TextLabel(GetToolText("Filter"), TextLabel::Quiet, this)),
      comboFilterType(new QComboBox(this)), clearButton(new QPushButton(GetToolText("Clear"), this)),
      m_count(new TextLabel({}, TextLabel::Quiet, this)),
      m_buttons{new FilterButton(m_buttonPictures, 1, "MenuThumbnail/Tool/FindColorLabelRed", this),
                new FilterButton(m_buttonPictures, 2, "MenuThumbnail/Tool/FindColorLabelGreen", this),
                new FilterButton(m_buttonPictures, 3, "MenuThumbnail/Tool/FindColorLabelBlue", this),
                new FilterButton(m_buttonPictures, 4, "MenuThumbnail/View/RawFileFilter", this)}
{
    setFixedHeight(Look::infoBarHeight);
    for (const auto& [text, filterCode] : fixedEntries) {
        if (text)
            comboFilterType->addItem(GetToolText(text), filterCode);
        else
            comboFilterType->insertSeparator(comboFilterType->count());
    }
    // The arrow keys and the wheel belong to the thumbnails, also after a choice.
    comboFilterType->setFocusPolicy(Qt::TabFocus);
    clearButton->setFocusPolicy(Qt::TabFocus);
    m_count->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    connect(comboFilterType, &QComboBox::activated, this, &FilterBarView::comboBoxSelectionDidChange);
    connect(clearButton, &QPushButton::clicked, this, &FilterBarView::btClearPressed);
    for (size_t i = 0; i < m_buttons.size(); ++i)
        connect(m_buttons[i], &QAbstractButton::clicked, this, [this, i] { RunFilter(i); });
    comboFilterType->setAccessibleName(m_label->text());
    resetControls();
}

void FilterBarView::resizeEvent(QResizeEvent*)
{
    const int listStart = labelStart + m_label->sizeHint().width() + listSpacing;
    m_label->setGeometry(labelStart, top, listStart - labelStart, Look::controlHeight);
    comboFilterType->setGeometry(listStart, top, listEnd - listStart, Look::controlHeight);
    clearButton->setGeometry(clearStart, top, clearWidth, Look::controlHeight);
    for (int i = 0; i < rawButton; ++i)
        m_buttons[size_t(i)]->move(labelButtonsStart + labelButtonPitch * i, top);
    m_buttons[rawButton]->move(width() - rawButtonFromRight, top);
    m_count->setGeometry(width() - countFromRight - countWidth, top, countWidth, Look::controlHeight);
}

void FilterBarView::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(0, height() - 1, width(), 1, Look::line);
    painter.drawPixmap(QPoint(lineStart, (height() - lineSize.height()) / 2),
                       Icons::Draw("SeparatorLine", lineSize, devicePixelRatioF()));
}

// What the user chooses

void FilterBarView::comboBoxSelectionDidChange()
{
    const xpint32 code = comboFilterType->currentData().toInt();
    if (CBcThumbnailBrowser* const browser = BfGetThumbnailBrowser()) {
        if (code == noModelName || code == noLensName)
            browser->SetFilter(code + 1);
        else
            browser->SetFilter(code, ToXpString(comboFilterType->currentText()));
    }
    ShowChoice();
}

void FilterBarView::btClearPressed()
{
    clearButton->clearFocus(); // or the next button would get the focus, and Return would press it
    resetControls();
    if (CBcThumbnailBrowser* const browser = BfGetThumbnailBrowser())
        browser->ClearFilter();
}

void FilterBarView::ShowAll()
{
    m_buttons[rawButton]->setChecked(false);
    resetControls();
    if (CBcThumbnailBrowser* const browser = BfGetThumbnailBrowser())
        browser->ShowAll();
}

void FilterBarView::RunFilter(size_t button)
{
    const ButtonCodes& codes = buttonCodes[button];
    if (CBcThumbnailBrowser* const browser = BfGetThumbnailBrowser())
        browser->SetFilter(m_buttons[button]->isChecked() ? codes.on : codes.off);
    ShowChoice();
}

// What is shown

bool FilterBarView::IsFilterOn() const
{
    const auto labels = std::span(m_buttons).first(rawButton);
    return comboFilterType->currentIndex() != 0 || std::ranges::any_of(labels, &QAbstractButton::isChecked);
}

void FilterBarView::ShowChoice()
{
    ShowNames();
    clearButton->setEnabled(IsFilterOn());
    ShowCount(m_folder);
    update();
    BmCheckCommandUI(); // the menus tick the same filters
}

void FilterBarView::ShowCount(const BcFolderStatus& folder)
{
    m_folder = folder;
    QString text;
    const bool isLoaded = folder.state == BC_FOLDER_LOADED;
    if (folder.state == BC_FOLDER_LOADING)
        text = folder.total == 0
                   ? GetText("FilterBar/ReadingFolder")
                   : ToQString(BfFormatString("FilterBar/Reading", folder.loaded, folder.total));
    else if (isLoaded && folder.total > 0 && (IsFilterOn() || isShowRawOnly()))
        text = ToQString(BfFormatString("FilterBar/NumberOfFiles", folder.displayed, folder.total));
    else if (isLoaded)
        text = GetPictureCount(folder.total);
    m_count->setText(text);
}

void FilterBarView::resetControls()
{
    comboFilterType->setCurrentIndex(0);
    for (int i = 0; i < rawButton; ++i)
        m_buttons[size_t(i)]->setChecked(false);
    ShowChoice();
}

std::vector<FilterBarView::RatingFilter> FilterBarView::GetRatingFilters() const
{
    constexpr size_t entriesBefore = 2; // "no filter" and a separator
    const int chosen = comboFilterType->currentData().toInt();
    std::vector<RatingFilter> filters;
    for (const auto& [text, filterCode] : std::span(fixedEntries).subspan(entriesBefore))
        filters.push_back({GetToolText(text), filterCode, filterCode == chosen});
    return filters;
}

void FilterBarView::updateControl(int control)
{
    m_buttons.at(size_t(control - 2))->toggle();
    ShowChoice();
}

void FilterBarView::selectFilterValue(int filterCode)
{
    if (const int index = comboFilterType->findData(filterCode); index >= 0)
        comboFilterType->setCurrentIndex(index);
    ShowChoice();
}

void FilterBarView::selectFilterName(int filterCode, const XpString& name)
{
    for (int i = comboFilterType->findData(filterCode - 1); i < comboFilterType->count(); ++i) {
        const int code = comboFilterType->itemData(i).toInt();
        if ((code == filterCode || code == filterCode - 1) &&
            comboFilterType->itemText(i).compare(ToQString(name), Qt::CaseInsensitive) == 0) {
            comboFilterType->setCurrentIndex(i);
            break;
        }
    }
    ShowChoice();
}

void FilterBarView::validateFilter(int* section, int* index) const
{
    const int code = comboFilterType->currentData().toInt();
    const bool isModel = code == noModelName || code == FILTER_MODEL_NAME;
    const bool isLens = code == noLensName || code == FILTER_LENS_NAME;
    *section = isModel ? 1 : isLens ? 2 : 0;
    *index = -1;
    if (*section)
        *index =
            comboFilterType->currentIndex() - comboFilterType->findData(isModel ? noModelName : noLensName);
}

bool FilterBarView::buttonState(int button) const
{
    return button >= 0 && button < rawButton && m_buttons[size_t(button)]->isChecked();
}

bool FilterBarView::isShowRawOnly() const
{
    return m_buttons[rawButton]->isChecked();
}

void FilterBarView::setShowRawOnly(bool isRawOnly)
{
    m_buttons[rawButton]->setChecked(isRawOnly);
    RunFilter(rawButton);
}

void FilterBarView::setDrawModelLensName(bool isChanged)
{
    if (isChanged)
        ShowChoice();
}

// Lists the cameras and lenses of the folder, and the chosen one even if no picture has it any more.
void FilterBarView::ShowNames()
{
    const CBcThumbnailBrowser* const browser = BfGetThumbnailBrowser();
    if (!browser)
        return;
    const int code = comboFilterType->currentData().toInt();
    const QString text = comboFilterType->currentText();
    const int fixedCount = int(std::size(fixedEntries));
    while (comboFilterType->count() > fixedCount)
        comboFilterType->removeItem(comboFilterType->count() - 1);
    const auto addNames = [&](const char* withoutName, xpint32 filterCode, std::vector<XpString> names) {
        if (code == filterCode && std::ranges::find(names, ToXpString(text)) == names.end())
            names.push_back(ToXpString(text));
        AddNames(*comboFilterType, withoutName, filterCode, names);
    };
    addNames("FindNoModelName", FILTER_MODEL_NAME, browser->GetModelNames());
    addNames("FindNoLensName", FILTER_LENS_NAME, browser->GetLensNames());
    comboFilterType->setMaxVisibleItems(comboFilterType->count());
    int index = comboFilterType->count() - 1;
    while (index >= 0 &&
           (comboFilterType->itemData(index).toInt() != code || comboFilterType->itemText(index) != text))
        --index;
    comboFilterType->setCurrentIndex(index);
}
