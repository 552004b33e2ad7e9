#pragma once

#include <memory>

// For objects that several holders, also on several threads, really share. The last holder deletes the
// object, on its own thread unless the object's class says otherwise. One pointer variable must not be
// assigned while another thread uses it.
template <class T>
using XpSharedPtr = std::shared_ptr<T>;

template <class T>
using XpWeakPtr = std::weak_ptr<T>;
