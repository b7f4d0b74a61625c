#pragma once

namespace lm
{

class MainWindow;
class Ribbon;

/// The ribbon with the commands, panes and preferences that are there by now. What no room has entered leaves no gap.
Ribbon* makeRibbon(MainWindow& window);

} // namespace lm
