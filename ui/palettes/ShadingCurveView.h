#pragma once

#include "VmShadingCorrection.h"

#include <QWidget>

// Draws how much a lens darkens the picture, along a line through its centre: the higher the curve, the
// darker. Two marks show the radius of the central zone.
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
