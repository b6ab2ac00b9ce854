#pragma once

class QSemaphore;

/// Most files answer within a fraction of a millisecond: waiting for those spares people a flicker.
namespace Patience {

/// Whether `done` was released before the main thread lost its patience: all waits in one turn of its event loop together
/// take no longer than half a frame.
bool wait(QSemaphore &done);
/// From now on, nearly every file is waited for: what a check sees mustn't hang on how busy the machine is.
void lengthen();

} // namespace Patience
