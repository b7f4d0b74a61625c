#pragma once

#include <QWebEngineUrlSchemeHandler>

class ILMProtocolHandler;

namespace lm
{

/// Hands the requests of the browser engine to the program, and the answers back.
class SchemeHandler : public QWebEngineUrlSchemeHandler
{
    Q_OBJECT

public:
    SchemeHandler(ILMProtocolHandler& pages, QObject* parent);

    void requestStarted(QWebEngineUrlRequestJob* job) override;

private:
    ILMProtocolHandler& m_pages;
};

} // namespace lm
