#pragma once

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <limits>
#include <vector>

// A line for bench/run.sh, which judges it.
inline void figureAtMost(const char *name, double measured, double asked, const char *unit)
{
    std::printf("%s\t%.6g\t<\t%.6g\t%s\n", name, measured, asked, unit);
    std::fflush(stdout);
}

inline void figureAtLeast(const char *name, double measured, double asked, const char *unit)
{
    std::printf("%s\t%.6g\t>\t%.6g\t%s\n", name, measured, asked, unit);
    std::fflush(stdout);
}

// The middle one of several values, for figures that compare two works: each pair meets the same disturbances.
template <class Measure> double medianOf(int times, Measure measure)
{
    std::vector<double> values;
    for (int i = 0; i < times; ++i)
        values.push_back(measure());
    std::ranges::nth_element(values, values.begin() + times / 2);
    return values[size_t(times / 2)];
}

// The shortest of several runs, in seconds: what the work costs when nothing else disturbs it.
template <class Work> double shortestRun(int runs, Work work)
{
    double shortest = std::numeric_limits<double>::max();
    for (int run = 0; run < runs; ++run) {
        const auto start = std::chrono::steady_clock::now();
        work();
        shortest = std::min(shortest, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    }
    return shortest;
}
