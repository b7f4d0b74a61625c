#pragma once

namespace lm
{

class MainWindow;
class RibbonGroup;

/// Galleries in which the user chooses how books are displayed.
enum DisplayGallery : int { bibleViewGallery = 481, fontSizeGallery = 484, fontFaceGallery = 486 };

/// With a menu that shows the same larger. Every open book follows the choice; the active one, while the user only
/// looks at it.
void addDisplayGallery(MainWindow& window, RibbonGroup& group, int gallery);

} // namespace lm
