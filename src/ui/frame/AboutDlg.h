#pragma once

#include "kit/VistaDialog.h"

/// What the program is called, and which version it is.
class CLMAboutDlg : public CLMVistaDialog
{
public:
    explicit CLMAboutDlg(QWidget* parent);
};
