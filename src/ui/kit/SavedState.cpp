/*
 * Keeps bytes as checksum, colon and Base64; unpacking packs its result again and returns nothing
 * unless both texts are equal.
 */
#include "kit/SavedState.h"

namespace lm
{

std::string packState(const QByteArray& state)
{
    return std::to_string(qChecksum(state)) + ':' + state.toBase64().toStdString();
}

QByteArray unpackState(const std::string& text)
{
    const QByteArray state = QByteArray::fromBase64(QByteArray::fromStdString(text.substr(text.find(':') + 1)));
    return packState(state) == text ? state : QByteArray();
}

} // namespace lm
