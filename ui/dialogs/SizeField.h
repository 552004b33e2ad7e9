#pragma once

#include "NumberField.h"

// A field for the width or height of a picture in pixels, at most 10000. Only digits can be typed.
class SizeField : public NumberField
{
    Q_OBJECT

public:
    explicit SizeField(QWidget* parent = nullptr);

    void ShowSize(int size);

signals:
    // Sent with each change while the user types; 0 for an empty field.
    void SizeEdited(int size);

private:
    void Correct(const QString& typed);
};
