#pragma once

#include <QLabel>

// A line of text. It is shown as it stands: names of files, lenses and profiles come from outside and are
// never read as HTML.
class TextLabel : public QLabel
{
    Q_OBJECT

public:
    enum Kind
    {
        Plain,
        Quiet,  // names of fields, remarks
        Strong, // headings within a palette
        Title,  // of a group, and the one sentence that matters
    };

    explicit TextLabel(const QString& text = {}, Kind kind = Plain, QWidget* parent = nullptr);
};
