#pragma once

#include "Scene.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <jpeglib.h>

// What the benchmarks of pictures are measured by: the time that this machine needs on one thread to encode a
// JPEG file, and the memory of this process.

using Clock = std::chrono::steady_clock;

inline double SecondsSince(Clock::time_point start)
{
    return std::chrono::duration<double>(Clock::now() - start).count();
}

inline double MeasureJpeg(int width, int height)
{
    std::vector<uint8_t> rgb = AsRgb8(StillLife, width, height);
    double best = 1e9;
    for (int i = 0; i < 3; ++i) {
        const auto start = Clock::now();
        jpeg_error_mgr errors;
        jpeg_compress_struct jpeg;
        jpeg.err = jpeg_std_error(&errors);
        jpeg_create_compress(&jpeg);
        unsigned char* buffer = nullptr;
        unsigned long length = 0;
        jpeg_mem_dest(&jpeg, &buffer, &length);
        jpeg.image_width = width;
        jpeg.image_height = height;
        jpeg.input_components = 3;
        jpeg.in_color_space = JCS_RGB;
        jpeg_set_defaults(&jpeg);
        jpeg_set_quality(&jpeg, 95, TRUE);
        jpeg.comp_info[0].h_samp_factor = 2;
        jpeg.comp_info[0].v_samp_factor = 1;
        jpeg_start_compress(&jpeg, TRUE);
        for (int y = 0; y < height; ++y) {
            JSAMPROW row = &rgb[static_cast<size_t>(y) * width * 3];
            jpeg_write_scanlines(&jpeg, &row, 1);
        }
        jpeg_finish_compress(&jpeg);
        jpeg_destroy_compress(&jpeg);
        std::free(buffer);
        best = std::min(best, SecondsSince(start));
    }
    return best;
}

// Returns kilobytes: with "VmRSS:" what this process takes now, with "VmHWM:" the most since ResetPeak.
inline double GetMemory(const char* name)
{
    double value = 0;
    std::FILE* status = std::fopen("/proc/self/status", "r");
    char line[256];
    while (status && std::fgets(line, sizeof(line), status)) {
        if (std::strncmp(line, name, std::strlen(name)) == 0)
            value = std::atof(line + std::strlen(name));
    }
    if (status)
        std::fclose(status);
    return value;
}

inline void ResetPeak()
{
    if (std::FILE* file = std::fopen("/proc/self/clear_refs", "w")) {
        std::fputs("5", file);
        std::fclose(file);
    }
}
