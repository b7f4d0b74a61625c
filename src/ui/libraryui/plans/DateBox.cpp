#include "libraryui/plans/DateBox.h"

#include "kit/ScreenReader.h"
#include "kit/Theme.h"

#include <QAbstractItemView>
#include <QCalendarWidget>
#include <QLocale>
#include <QRegularExpression>
#include <QTextCharFormat>

static constexpr int dayWidth = 4; ///< in letters

CLMDateBox::CLMDateBox(QDate date, QWidget* parent)
    : QComboBox(parent)
{
    setEditable(true);
    setInsertPolicy(NoInsert);
    setCompleter(nullptr);
    setDate(date);
}

QString CLMDateBox::toText(QDate date)
{
    // Some write "5. März".
    const bool hasDot = QLocale().dateFormat(QLocale::LongFormat).contains(QStringLiteral("d. "));
    return QLocale().toString(date, hasDot ? QStringLiteral("d. MMMM yyyy") : QStringLiteral("d MMMM yyyy"));
}

QDate CLMDateBox::date() const
{
    static const QRegularExpression dotOfDay(QStringLiteral("^(\\d+)\\.\\s*(?=\\pL)"));
    const QString text = currentText().remove(u',').simplified().replace(dotOfDay, QStringLiteral("\\1 "));
    // Two letters would be a year of the last century, or want two digits.
    QString shortFormat = QLocale().dateFormat(QLocale::ShortFormat);
    if (!shortFormat.contains(QStringLiteral("yyyy")))
        shortFormat.replace(QStringLiteral("yy"), QStringLiteral("yyyy"));
    shortFormat.replace(QStringLiteral("dd"), QStringLiteral("d")).replace(QStringLiteral("MM"), QStringLiteral("M"));
    for (const QString& format :
         {QStringLiteral("d MMMM yyyy"), QStringLiteral("d MMM yyyy"), QStringLiteral("MMMM d yyyy"),
          QStringLiteral("MMM d yyyy"), QStringLiteral("yyyy-M-d"), shortFormat}) {
        if (const QDate date = QLocale().toDate(text, format); date.isValid())
            return date;
    }
    return {};
}

void CLMDateBox::setDate(QDate date)
{
    setEditText(toText(date));
}

void CLMDateBox::showPopup()
{
    auto* const calendar = new QCalendarWidget(this);
    calendar->setWindowFlag(Qt::Popup);
    calendar->setAttribute(Qt::WA_DeleteOnClose);
    if (const QDate shown = date(); shown.isValid())
        calendar->setSelectedDate(shown);
    const auto take = [this, calendar](QDate day) {
        setDate(day);
        calendar->close();
    };
    connect(calendar, &QCalendarWidget::selectionChanged, this,
            [calendar] { lm::say(toText(calendar->selectedDate())); });
    connect(calendar, &QCalendarWidget::clicked, this, take);
    connect(calendar, &QCalendarWidget::activated, this, take);
    // Its own size cuts the last week, and the names of the days.
    const QSize wanted = calendar->sizeHint() + QSize(0, fontMetrics().lineSpacing());
    calendar->resize(wanted.expandedTo({fontMetrics().horizontalAdvance(u'm') * dayWidth * 8, 0}));
    calendar->move(mapToGlobal(rect().bottomLeft()));
    for (const Qt::DayOfWeek day : {Qt::Saturday, Qt::Sunday})
        calendar->setWeekdayTextFormat(day, {}); // pure red can't be read on dark pages
    calendar->show();
    // The days of other months stand back. The program's style, which comes with show(), draws them as all others.
    auto* const days = calendar->findChild<QAbstractItemView*>();
    QPalette palette = days->palette();
    palette.setColor(QPalette::Disabled, QPalette::Text, lm::colors().dim);
    days->setPalette(palette);
    calendar->setFocus();
}
