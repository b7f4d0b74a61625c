#pragma once

#include "shell/MainWindow.h"

#include <QPlainTextEdit>

/// A room as any other: windows on a passage, opened by name or from a ".passage" file. Nothing below knows of it.
class PassageDoc : public CLMDocBase
{
    Q_OBJECT

public:
    PassageDoc();

    void OnOpenDocument(const QString& path) override;
    void OnSync(const CLMLocationPtr& location, bool force) override;
    std::string GetURL() const override;
    void Refresh() override { ++refreshed; }
    bool CanClose() override
    {
        if (whenAsked)
            whenAsked();
        return !isKept;
    }

    QPlainTextEdit* page() const { return static_cast<QPlainTextEdit*>(GetMainView()); }
    int refreshed = 0;
    bool isKept = false; ///< as by a user who is asked
    std::function<void()> whenAsked = {};

private:
    BCV m_verse{43, 1, 1};
};

inline constexpr int verseCommand = 70001;
void addPassages(lm::MainWindow& window);
CLMLocationPtr passage(std::uint32_t chapter, std::uint32_t verse);
