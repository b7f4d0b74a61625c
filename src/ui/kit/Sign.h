#pragma once

#include <QLabel>

namespace lm
{

/// An icon beside a text. It has the colours of the theme, also when that changes.
class Sign : public QLabel
{
public:
    explicit Sign(int size, QWidget* parent = nullptr);
    void setIcon(const QString& name);

protected:
    void changeEvent(QEvent* event) override;

private:
    const int m_size;
    QString m_name;
};

} // namespace lm
