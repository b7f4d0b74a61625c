#pragma once

#include <QObject>

#include <functional>

class CLMBookStructure;
class CLMView;
class QKeyEvent;

namespace lm
{

/// Whoever listens reads a Bible verse by verse: a few lines further down, one may have passed by, or none begun. The
/// page would know of a step too late for the next one, or still be on its way elsewhere.
class VerseKeys : public QObject
{
public:
    /// On, or back.
    using GoBy = std::function<void(int verses)>;

    VerseKeys(CLMView& view, GoBy goBy);

    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    bool take(const QKeyEvent& key);

    CLMView& m_view;
    const GoBy m_goBy;
};

/// So many verses on from the section, or back, but not beyond its page. At a chapter one hears its first verse.
std::int32_t findVerse(const CLMBookStructure& structure, std::int32_t section, int count);

} // namespace lm
