#pragma once

#include <memory>

// The owning pointer for what several holders, also on several threads, really share. The last holder
// deletes the object, on its own thread. One variable is not to be assigned by one thread while
// another reads it. std::dynamic_pointer_cast converts to a derived class, or to an empty pointer.
template <class T>
using XpSharedPtr = std::shared_ptr<T>;

// Refers to an object without keeping it alive; lock() gives an empty pointer once it is gone.
template <class T>
using XpWeakPtr = std::weak_ptr<T>;
