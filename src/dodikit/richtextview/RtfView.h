#pragma once

#include "richtext/Document.h"
#include "richtext/Range.h"
#include "richtextview/Colours.h"

#include <QTextEdit>

class QPagedPaintDevice;

namespace lm::rich
{
class TextPage;
}

/// Shows a text that can be read, searched through, copied and printed, but not changed.
class CRtfView : public QTextEdit
{
    Q_OBJECT
public:
    explicit CRtfView(QWidget* parent = nullptr);
    ~CRtfView() override;

    const lm::rich::Document& GetDocument() const { return m_text; }
    void SetDocument(lm::rich::Document text);
    /// A picture alone. False, with nothing changed, when the file has none.
    bool LoadGraphic(const QString& path);
    /// What a search has found, in the order of the text.
    void SetHits(std::vector<lm::rich::Part> hits);

    /// In percent, from 50 to 200.
    int GetScaling() const { return m_scaling; }
    void SetScaling(int percent);
    void SetColours(const lm::rich::Colours& colours);

    // Places are letters of the text
    lm::rich::Part GetSelection() const;
    void SetSelection(lm::rich::Part part);
    QString GetSelectedText() const;
    /// When a link to verses is selected, and nothing more.
    std::optional<Range> GetSelectedRange() const;
    const lm::rich::Link* linkAt(QPoint point) const;

    /// The first letter that is seen.
    qsizetype GetCaretPos() const;
    void SetCaretPos(qsizetype letter);
    int GetLevel() const { return levelOf(GetCaretPos()); }
    /// Sections at the start of what is selected, and behind it.
    std::pair<int, int> GetSelectionLevels() const;
    void ScrollToLevel(int level);

    /// Hits in a section of the book. Those that can be seen are passed over; false when there is none to go to.
    enum class Match { First, Previous, Next, Last };
    bool IsSearchMatch(int level, Match which) const { return findMatch(level, which).has_value(); }
    bool GoToSearchMatch(int level, Match which);

    /// What is selected, or all.
    void EditCopy() const;
    /// The banner is rich text that comes first.
    QByteArray GetSelectedRtf(const QByteArray& banner = {}) const;
    /// The pages that the paper asks for. False when the printer can't.
    bool Print(QPagedPaintDevice& paper) const;

signals:
    void linkActivated(const lm::rich::Link& link);
    void levelChanged(int level);

protected:
    QMimeData* createMimeDataFromSelection() const override;
    void paintEvent(QPaintEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    void showPage();
    void selectWholeRows();
    void noteLevel();
    int levelOf(qsizetype letter) const;
    QRectF rectOf(lm::rich::Part part) const;
    QRectF visibleRect() const;
    std::optional<lm::rich::Part> findMatch(int level, Match which) const;

    lm::rich::Document m_text;
    std::vector<lm::rich::Part> m_hits;
    lm::rich::Colours m_colours;
    std::unique_ptr<lm::rich::TextPage> m_page;
    int m_scaling = 100;
    int m_level = -1;
};
