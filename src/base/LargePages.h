#pragma once

/// Large pages of memory. What is known of ten thousand notes fills thousands of small pages, and so does a window's picture.
/// Each of them costs the system a moment when it is first touched: together more than all else until the notes are listed.
///
/// It is only advice to the system: without large pages everything works as before.
namespace LargePages {

/// For the main thread; and lets the memory of others grow in steps that are large enough. Call it first of all, before there
/// is another thread.
void prepare();
/// For what the calling thread allocates from now on.
void useInThread();

} // namespace LargePages
