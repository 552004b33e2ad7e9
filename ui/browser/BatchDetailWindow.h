#pragma once

#include "BfExportParameters.h"
#include "ExportControls.h"

#include <QDialog>

// The dialog for how a batch writes files of one type: bits, colour space and quality.
class BatchDetailWindow : public QDialog
{
    Q_OBJECT

public:
    BatchDetailWindow(const BfExportParameters& parameters, QWidget* parent);

    // Returns the parameters with what the user has chosen.
    BfExportParameters GetParameters() const;

private:
    const BfExportParameters m_parameters; // as they were when the dialog opened
    ExportControls m_controls;
};
