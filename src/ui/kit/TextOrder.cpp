#include "kit/TextOrder.h"

const QCollator& lm::textOrder()
{
    static const QCollator collator = [] {
        // Without a language of the user's, capital letters would come first.
        QCollator collator(QLocale().language() == QLocale::C ? QLocale(QLocale::English) : QLocale());
        collator.setCaseSensitivity(Qt::CaseInsensitive);
        collator.setNumericMode(true);
        return collator;
    }();
    return collator;
}
