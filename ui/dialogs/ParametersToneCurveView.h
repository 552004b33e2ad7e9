#pragma once

#include "BfDevelopmentParameters.h"

#include <QWidget>

// Draws the tone curves of a set of development settings: red, green and blue, and above them the luminance.
class ParametersToneCurveView : public QWidget
{
    Q_OBJECT

public:
    explicit ParametersToneCurveView(QWidget* parent = nullptr);

    void _initialize(const BfDevelopmentParameters& parameters);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    BfDevelopmentParameters m_parameters;
};
