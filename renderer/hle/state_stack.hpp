/// What both of the console's processors keep for display lists to push and pop.
#pragma once

#include <array>

namespace Ulvo {

/// State that display lists push and pop. The last entry is in force; what doesn't fit or isn't there is ignored.
template <class T, int Depth = 16> class StateStack {
public:
    T& top() { return entries[size - 1]; }
    const T& top() const { return entries[size - 1]; }
    int depth() const { return size; }

    void push() {
        if (size < int(entries.size())) entries[size] = entries[size - 1], ++size;
    }
    bool pop() { return size > 1 && --size; }

    void reset(const T& value = {}) {
        size = 1;
        entries[0] = value;
    }

private:
    std::array<T, Depth> entries{};
    int size = 1;
};

} // namespace Ulvo
