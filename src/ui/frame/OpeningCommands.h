/*
 * Offers opening the Gospel harmony as one call without arguments.
 */
#pragma once

void OpenGospelHarmony();
