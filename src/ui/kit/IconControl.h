#pragma once

#include <QAbstractButton>

/// A picture of 48 pixels to click on, as settings pages have them.
class CLMIconControl : public QAbstractButton
{
public:
    explicit CLMIconControl(const QIcon& icon, QWidget* parent = nullptr);

    QSize sizeHint() const override { return iconSize(); }

protected:
    void paintEvent(QPaintEvent* event) override;
};
