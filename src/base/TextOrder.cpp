#include "base/TextOrder.h"

const QCollator& lm::textOrder()
{
    static const QCollator collator = [] {
        // Without a language of the user's, capital letters would come first.
        QCollator collator(QLocale().language() == QLocale::C ? QLocale(QLocale::English) : QLocale());
        collator.setCaseSensitivity(Qt::CaseInsensitive);
        collator.setNumericMode(true);
        collator.sortKey(QStringLiteral("a")); // makes it ready, so that any thread may use it
        return collator;
    }();
    return collator;
}
