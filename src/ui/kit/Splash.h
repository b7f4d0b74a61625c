#pragma once

#include <QWidget>

/// The picture that shows while the program starts.
class CLMSplash : public QWidget
{
public:
    CLMSplash();

    /// Painted when it returns.
    void Show();
    void Hide() { hide(); }

protected:
    void paintEvent(QPaintEvent* event) override;
};
