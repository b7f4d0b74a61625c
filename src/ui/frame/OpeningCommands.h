#pragma once

/// The parallel book that every user has; the first time he chooses its Bibles.
void OpenParallelView();
void OpenGospelHarmony();
