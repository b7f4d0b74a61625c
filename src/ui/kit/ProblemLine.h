#pragma once

#include <QWidget>

class QLabel;

namespace lm
{

/// Without its middle where it is long: a dialog that says it shouldn't grow beyond the screen.
QString cutMiddle(const QString& text);

/// What is wrong with a field, below it. Hidden while there is nothing to say.
class ProblemLine : public QWidget
{
    Q_OBJECT

public:
    explicit ProblemLine(QWidget* parent = nullptr);
    /// An empty text hides it. Whoever can't see it hears it when he pauses: each time that it answers what he does,
    /// but only once of what goes on by itself.
    void tell(const QString& problem, bool isAnswer = true);

protected:
    bool event(QEvent* event) override;

private:
    void fit();

    QLabel* m_text;
};

} // namespace lm
