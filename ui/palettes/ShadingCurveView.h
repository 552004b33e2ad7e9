#pragma once

#include "VmShadingCorrection.h"

#include <QWidget>

// How much a picture is darkened by its lens, along a line through its centre: at the bottom not at all, and
// higher where it is darker. Two marks show the radius of the central zone.
class ShadingCurveView : public QWidget
{
    Q_OBJECT

public:
    explicit ShadingCurveView(QWidget* parent = nullptr);

    void Show(int centralRadius, int centralStrength, int peripheralStrength);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    quor_velmic::VmShadingCorrection m_correction;
};
