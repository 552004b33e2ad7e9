#pragma once

#include "BfDevelopmentParameters.h"

#include <QDialog>

class ElidedLabel;
class ParametersToneCurveView;
class QPushButton;
class QTreeWidget;

// Shows one set of development settings, which it does not change: as a table, and with its tone curves. A
// modal window (exec), or one that floats above the lightbox and follows its picture.
class ParametersViewController : public QDialog
{
    Q_OBJECT

public:
    // Above a modal dialog it must be a child of that dialog.
    explicit ParametersViewController(QWidget* parent = nullptr);

    // Shows a copy of the settings, with their own name above the table.
    void setDataSet(const BfDevelopmentParameters& parameters);
    const BfDevelopmentParameters& getDataSet() const { return m_parameters; }
    // Shows another name above the table.
    void setTitle(const XpString& title);

    // Turns this into a window that floats above the lightbox, hidden at first. When the user closes it, the
    // lightbox is told.
    void setupLbDialog();

    void reject() override;

private:
    void AddRow(const XpString& name, const XpString& value);

    BfDevelopmentParameters m_parameters;
    ElidedLabel* m_textName;
    QTreeWidget* m_tableParameters;
    ParametersToneCurveView* m_viewToneCurve;
    QPushButton* m_buttonOk;
    bool m_bLbParam = false;
};
