#pragma once

#include "kit/VistaDialog.h"

#include <map>

enum class SyncMode : std::int32_t;
class QRadioButton;

/// Whether the windows follow each other: all, none, or each as it was told.
class CLMBookSyncDialog : public CLMVistaDialog
{
    Q_OBJECT

public:
    explicit CLMBookSyncDialog(QWidget* parent);

    void accept() override;

private:
    std::map<SyncMode, QRadioButton*> m_modes;
};
