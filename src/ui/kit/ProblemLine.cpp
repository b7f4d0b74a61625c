#include "kit/ProblemLine.h"

#include "kit/Icons.h"
#include "kit/Theme.h"

using namespace lm;

ProblemLine::ProblemLine(QWidget* parent)
    : QWidget(parent)
    , m_text(new QLabel)
{
    auto* const sign = new QLabel;
    sign->setPixmap(
        icon(QStringLiteral("warning")).pixmap(QSize(look::smallIcon, look::smallIcon), devicePixelRatio()));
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

void ProblemLine::tell(const QString& problem)
{
    m_text->ensurePolished(); // a hidden text has another font
    m_text->setText(problem);
    m_text->setMinimumHeight(std::max(0, m_text->heightForWidth(m_text->width())));
    setVisible(!problem.isEmpty());
    // Screen readers say what is new about the field that has the keys.
    if (m_field)
        m_field->setAccessibleDescription({});
    m_field = problem.isEmpty() ? nullptr : window()->focusWidget();
    if (m_field)
        m_field->setAccessibleDescription(problem);
}

void ProblemLine::resizeEvent(QResizeEvent* event)
{
    QWidget::resizeEvent(event);
    // A window doesn't grow for lines that wrap.
    m_text->setMinimumHeight(std::max(0, m_text->heightForWidth(m_text->width())));
}
