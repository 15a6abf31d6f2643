#pragma once

#include <cstdlib>
#include <optional>
#include <string>

/// Sets an environment variable, or removes it, until the end of the scope.
class Variable {
public:
    Variable(const char* name, const std::optional<std::string>& value) : name(name) {
        if (const char* set = std::getenv(name)) before = set;
        put(value);
    }
    Variable(const Variable&) = delete;
    ~Variable() { put(before); }

private:
    void put(const std::optional<std::string>& value) {
        if (value) setenv(name, value->c_str(), 1);
        else unsetenv(name);
    }

    const char* name;
    std::optional<std::string> before;
};
