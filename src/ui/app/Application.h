#pragma once

/// The program with its window.
namespace Application {

/// Runs until the user quits; answers the exit status.
int run();

} // namespace Application
