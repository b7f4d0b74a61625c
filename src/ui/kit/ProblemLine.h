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
    /// An empty text hides it. Whoever is writing and can't see it hears it when he pauses there.
    void tell(const QString& problem, bool isWriting = false);

protected:
    bool event(QEvent* event) override;

private:
    void fit();

    QLabel* m_text;
};

} // namespace lm
