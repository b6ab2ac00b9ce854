#pragma once

class QAbstractButton;
class QObject;

/// Many people click everything twice. What a button makes, opens or closes is meant once.
namespace DoubleClicks {

/// In the whole program, as long as the owner lives.
void ignore(QObject *owner);
/// For a button that goes a step further: whoever is in a hurry means every click.
void countAll(QAbstractButton &button);

} // namespace DoubleClicks
