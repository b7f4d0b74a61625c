#pragma once

#include "locations/Location.h"

#include <QDate>

/// A day of a reading plan. It has no address.
class CLMDateLocation : public CLMLocation
{
public:
    explicit CLMDateLocation(QDate date)
        : m_date(date)
    {
    }

    QDate GetDate() const { return m_date; }

private:
    QDate m_date;
};
