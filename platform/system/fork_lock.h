// Locks that a forked child may need at once, if only to end. It has none of its parent's other threads, and would wait for ever
// for one that had the lock. So who forks holds it himself meanwhile.
#pragma once

#include <pthread.h>

#include <memory>

// `find` answers the lock: a function, or a lambda without a capture.
// The lock that is named last is taken first. Libraries start from the ground up, so it is that of windows, under which others
// are taken, too.
template <auto find>
int HoldWhileForking() {
    return pthread_atfork([] { find().lock(); }, [] { find().unlock(); },
                          [] {
                              find().unlock();
                              std::construct_at(&find());  // a recursive one doesn't know the child's thread
                          });
}
