#pragma once

#include <QStringList>

/// Times, one by one, what opening a notes folder and working with its list consist of.
namespace PerfTest {

/// "--perftest FOLDER [NOTE]": with a large note, also how long that takes in the editor. Answers the exit status.
int run(const QStringList &operands);

} // namespace PerfTest
