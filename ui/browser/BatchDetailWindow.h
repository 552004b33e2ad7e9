#pragma once

#include "BfExportParameters.h"
#include "ExportControls.h"

#include <QDialog>

// How a batch writes the files of one type: bits, colour space and quality. exec answers whether the user has
// confirmed the choice.
class BatchDetailWindow : public QDialog
{
    Q_OBJECT

public:
    BatchDetailWindow(const BfExportParameters& parameters, QWidget* parent);

    // With the choice.
    BfExportParameters GetParameters() const;

private:
    const BfExportParameters m_parameters; // as they were
    ExportControls m_controls;
};
