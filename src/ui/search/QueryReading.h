#pragma once

#include "words/SearchParams.h"

#include <QLabel>

namespace lm
{

/// The first Latin word of a Greek query that can't be a tag; empty when all can.
QString findForeignWord(const CLMSearchExpression& expression);

/// How a search reads its request, so that nobody has to guess why it finds what it finds: "(faith OR hope) NOT love;
/// in the New Testament". Empty while the request has an error. A prepared one is expected.
QString readOut(const CLMSearchParams& request);

/// Has room for one line of that; all of it stands in the tool tip.
class ReadingLine : public QLabel
{
public:
    explicit ReadingLine(QWidget* parent = nullptr);
    void tell(const CLMSearchParams& request);

    QSize sizeHint() const override { return {0, fontMetrics().lineSpacing()}; }
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void paintEvent(QPaintEvent* event) override;
};

} // namespace lm
