#pragma once

#include "CBcThumbnailBrowser.h"
#include "IBmFilterBar.h"

#include <QWidget>

#include <array>

class QAbstractButton;
class QComboBox;
class QPushButton;
class TextLabel;

// The bar above the thumbnails: a list of ratings, cameras and lenses, buttons for the colour labels and for
// raw files, and how many pictures there are. The browser filters; the bar tells it what the user chooses,
// and shows what the menus have chosen.
class FilterBarView : public QWidget, public IBmFilterBar
{
    Q_OBJECT

public:
    explicit FilterBarView(QWidget* parent = nullptr);

    // Turns off all filters of the bar but that for raw files, as for a new folder. Tells the browser
    // nothing.
    void resetControls();
    void ShowCount(const BcFolderStatus& folder);
    // Turns off all filters, also in the browser.
    void ShowAll();

    std::vector<RatingFilter> GetRatingFilters() const override;
    void updateControl(int control) override;
    void selectFilterValue(int filterCode) override;
    void selectFilterName(int filterCode, const XpString& name) override;
    void validateFilter(int* section, int* index) const override;
    bool buttonState(int button) const override;
    bool isShowRawOnly() const override;
    void setShowRawOnly(bool isRawOnly) override;
    void btClearPressed() override;
    void setDrawModelLensName(bool isChanged) override;

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void comboBoxSelectionDidChange();
    void RunFilter(size_t button);
    void ShowChoice();
    void ShowNames();
    bool IsFilterOn() const; // other than that for raw files

    TextLabel* const m_label;
    QComboBox* const comboFilterType;
    QPushButton* const clearButton;
    TextLabel* const m_count;
    const BcPixmapButtonManager m_buttonPictures{4};
    std::array<QAbstractButton*, 4> m_buttons; // red, green, blue, raw files
    BcFolderStatus m_folder;
};
