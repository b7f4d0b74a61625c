#pragma once

#include <QByteArray>

#include <string>

namespace lm
{

// What saveState() of windows and tables gives, as text to be kept. It comes back whole or empty: out of a damaged one
// restoreState() reads for minutes.
std::string packState(const QByteArray& state);
QByteArray unpackState(const std::string& text);

} // namespace lm
