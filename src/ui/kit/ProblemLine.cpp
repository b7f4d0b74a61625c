#include "kit/ProblemLine.h"

#include "kit/ScreenReader.h"
#include "kit/Sign.h"
#include "kit/Theme.h"

using namespace lm;

QString lm::cutMiddle(const QString& text)
{
    constexpr int half = 200;
    return text.size() <= 2 * half + 1 ? text : text.first(half) + u'…' + text.last(half);
}

ProblemLine::ProblemLine(QWidget* parent)
    : QWidget(parent)
    , m_text(new QLabel)
{
    auto* const sign = new Sign(look::smallIcon);
    sign->setIcon(QStringLiteral("warning"));
    m_text->setObjectName(QStringLiteral("problem"));
    m_text->setTextFormat(Qt::PlainText);
    m_text->setWordWrap(true);
    m_text->setAlignment(Qt::AlignTop | Qt::AlignLeft); // beside the sign
    auto* const layout = new QHBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(look::tight);
    layout->addWidget(sign, 0, Qt::AlignTop);
    layout->addWidget(m_text, 1);
    hide();
}

void ProblemLine::tell(const QString& wholeProblem, bool isAnswer)
{
    const QString problem = cutMiddle(wholeProblem);
    const bool isNew = problem != m_text->text();
    m_text->ensurePolished(); // a hidden text has another font
    m_text->setText(problem);
    setVisible(!problem.isEmpty());
    fit();
    if (!problem.isEmpty() && (isNew || isAnswer))
        sayAtPause(problem, this);
}

bool ProblemLine::event(QEvent* event)
{
    const bool isDone = QWidget::event(event);
    if (event->type() == QEvent::Resize || event->type() == QEvent::Show)
        fit();
    return isDone;
}

/// A window doesn't grow for lines that wrap. Before the text is in sight, nobody knows how wide it will be.
void ProblemLine::fit()
{
    m_text->setMinimumHeight(0); // a label counts it in, and would stay as high as it was in a narrow window
    m_text->setMinimumHeight(isVisible() ? std::max(0, m_text->heightForWidth(m_text->width())) : 0);
}
