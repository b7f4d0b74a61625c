#pragma once

#include <functional>

class QString;

namespace lm
{

/// Opens a new letter with the file attached in the user's mail program. The letter may be sent much later, so the file
/// must stay as long as this program runs. `onFailure` is called when there is no mail program, or it reports an error.
void openLetter(const QString& subject, const QString& file, std::function<void()> onFailure);

} // namespace lm
