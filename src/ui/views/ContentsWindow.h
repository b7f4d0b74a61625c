#pragma once

#include "shell/Document.h"

class QSplitter;
class QToolBar;

namespace lm
{

class ProblemLine;

/// The window of a document that has contents: a tool bar, the contents at the left, and beside them what they lead to.
class ContentsWindow : public QWidget, public CLMLanternistView
{
    Q_OBJECT

public:
    /// Contents beside the text have room for a name as long as that one, however large their letters are.
    ContentsWindow(QWidget* contents, QWidget* text, int contentsWidth = 220,
                   const QString& longName = QStringLiteral("Genesis 31:10"));

    QToolBar* toolBar() const { return m_toolBar; }

    /// For contents that one can't do without: where less than this is left for them, they go above the text.
    void SetLeastContentsWidth(int width) { m_leastWidth = width; }
    /// Contents above the text leave it so much.
    void SetLeastTextHeight(int height);
    /// The keys go to the contents first, as long as these are in sight.
    void BeginInContents();
    /// Above the text, until the reader goes on; an empty one takes it away. Who listens: see ProblemLine.
    virtual void TellOfPlace(const QString& problem, bool isAnswer = true);
    /// Hides the contents, or shows them even where they had made room for the text.
    Command contentsCommand();

    void SetTOCVisible(bool visible) override;
    bool IsTOCVisible() const override { return m_isTOCVisible; }
    void SetTOCWidth(int width) override;
    int GetTOCWidth() const override { return m_contentsWidth; }
    void SetTOCHeight(int height) override;
    int GetTOCHeight() const override { return m_contentsHeight; }
    void SetTOCAbove(bool above) override;
    bool IsTOCAbove() const override { return m_isTOCAbove; }
    void SetNotesVisible(bool) override {}
    bool IsNotesVisible() const override { return false; }

signals:
    /// Behind a text that has closed, in contents that have come by the keys.
    void typedInVain();

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    bool eventFilter(QObject* part, QEvent* event) override;

    /// Stands above the text, where the window has no other place for it.
    ProblemLine* placeProblem() const { return m_placeProblem; }
    /// The border of the two panes, which the reader drags. Where he leaves it, keepLengths() is called.
    void watchBorder(QSplitter* panes);
    /// What was dragged away is hidden, and comes back as large as it was before.
    virtual void keepLengths(const QSplitter& panes);

private:
    bool isTOCInSight() const;
    int leastContentsWidth() const;
    int widthBeside() const;
    void placeContents();
    void placeKeys(bool areContentsThere);

    QWidget* m_contents;
    QToolBar* m_toolBar;
    ProblemLine* m_placeProblem;
    QSplitter* m_panes;
    QSplitter* m_dragged = nullptr; ///< whose border is on its way
    QString m_longName;
    int m_contentsWidth;      ///< as the user wants it, where there is room
    int m_contentsHeight = 0; ///< the same where they are above the text; 0 for the usual one
    int m_leastWidth = 0;
    int m_leastTextHeight = 0;
    bool m_beginsInContents = false;
    bool m_isTOCVisible = true;
    bool m_isTOCAbove = false; ///< the reader asked for it where it had made room
};

} // namespace lm
