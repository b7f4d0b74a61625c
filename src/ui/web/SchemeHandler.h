#pragma once

#include <QWebEngineUrlSchemeHandler>

class ILMProtocolHandler;

namespace lm
{

/// Another one whenever the reader has chosen other colours.
std::size_t styleSheetVersion();

/// Hands the requests of the browser engine to the program, and the answers back.
class SchemeHandler : public QWebEngineUrlSchemeHandler
{
    Q_OBJECT

public:
    SchemeHandler(ILMProtocolHandler& pages, QObject* parent);

    void requestStarted(QWebEngineUrlRequestJob* job) override;

signals:
    /// A part is a script, a style sheet or a picture of the program's own.
    void answered(bool isPart);

private:
    ILMProtocolHandler& m_pages;
};

} // namespace lm
