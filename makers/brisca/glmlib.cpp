#include <map>
#include <mutex>
#include <optional>

#include "makers/brisca/library.h"
#include "makers/brisca/text_binarisation.h"
#include "platform/system/module.h"

namespace {

std::mutex lock;
std::map<HANDLE, GlintmarkValues> jobs;
HANDLE lastJob = 0;

std::optional<GlintmarkValues> ValuesOf(HANDLE job) {
    const std::lock_guard alone(lock);
    const auto found = jobs.find(job);
    return found == jobs.end() ? std::nullopt : std::optional(found->second);
}

}  // namespace

HANDLE StartGLMKJOB32() {
    const std::lock_guard alone(lock);
    jobs[++lastJob] = {};
    return lastJob;
}

BOOL SetGLMKParameter32(HANDLE job, const GlintmarkValues* values) {
    const std::lock_guard alone(lock);
    const auto found = jobs.find(job);
    if (found == jobs.end() || !values || values->size != sizeof(GlintmarkValues)) return FALSE;
    found->second = *values;
    return TRUE;
}

void EndGLMKJOB32(HANDLE job) {
    const std::lock_guard alone(lock);
    jobs.erase(job);
}

DWORD GLMKBinarize32(HANDLE job, const BriscaImage* image, BYTE* output) {
    return Tried([&] {
        const auto values = ValuesOf(job);
        if (!values || !IsGrey(image) || !output) return false;
        constexpr int darkPattern = 80;  // ink
        ByNeighbourhood(Blurred(Blurred(GreyRows(*image))), {output, BriscaBitRowBytes(image->width)},
                        {.reach = static_cast<int>(std::clamp<LONG>(values->reach, 1, 40)),
                         .margin = static_cast<int>(values->margin),
                         .darkPaper = darkPattern,
                         .marginOnDark = static_cast<int>(values->marginOnDark)});
        return true;
    });
}

DWORD VODABinarize32(const BriscaImage* image, BYTE* output, int brightness) {
    return Tried([&] {
        if (!IsGrey(image) || !output) return false;
        constexpr int reach = 16;
        BinariseText(*image, output, reach, brightness);
        return true;
    });
}

ExportTable ModuleExports() {
    return {{"StartGLMKJOB32", StartGLMKJOB32},
            {"SetGLMKParameter32", SetGLMKParameter32},
            {"GLMKBinarize32", GLMKBinarize32},
            {"EndGLMKJOB32", EndGLMKJOB32},
            {"VODABinarize32", VODABinarize32}};
}
