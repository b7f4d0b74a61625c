#pragma once

#include <QComboBox>
#include <QDate>

/// Takes a day as people write it, as a whole, or from a calendar.
class CLMDateBox : public QComboBox
{
    Q_OBJECT

public:
    explicit CLMDateBox(QDate date, QWidget* parent = nullptr);

    /// Invalid while the text is none.
    QDate date() const;
    void setDate(QDate date);
    static QString toText(QDate date);

    void showPopup() override;
};
