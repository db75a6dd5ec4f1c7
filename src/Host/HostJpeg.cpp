#include "Host/HostJpeg.h"

#include <turbojpeg.h>

#include <memory>

bool HostJpegEncode(const uint8_t* pixels, uint32_t width, uint32_t height, int quality, Array<uint8_t>& file) {
    std::unique_ptr<void, int (*)(tjhandle)> encoder(tjInitCompress(), tjDestroy);
    if (!encoder || width > INT32_MAX / 4 || height > INT32_MAX) return false;
    unsigned char* data = nullptr;
    unsigned long size = 0;
    int error = tjCompress2(encoder.get(), pixels, int(width), int(width * 4), int(height), TJPF_BGRX, &data, &size,
                            TJSAMP_420, quality, 0);
    if (!error) file.Append(data, uint32_t(size));
    tjFree(data);
    return !error;
}
