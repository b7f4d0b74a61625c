#pragma once

#include <QWidget>

/// The picture that shows while the program starts. It lies above all other windows, so it goes while one of them asks
/// something.
class CLMSplash : public QWidget
{
public:
    CLMSplash();

    /// Painted when it returns.
    void Show();
    void Hide() { hide(); }

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
};
