#pragma once

// Inner loops exist once for each instruction set, in a namespace of its name. A kernel is declared with
// VM_DECLARE_KERNEL, defined inside `namespace VM_KERNEL_SET` and called through VM_KERNEL, which picks the
// best set that this processor has.
//
// Kernels take plain data, and use no inline function or template from outside of their namespace, not even
// from the standard library: the linker keeps one copy of such a function, and it could be one that this
// processor can't run. Their own small functions stand in an anonymous namespace.

#if defined(__x86_64__)
#define VM_DECLARE_KERNEL(result, name, ...)                                                                 \
    namespace baseline {                                                                                     \
    result name(__VA_ARGS__);                                                                                \
    }                                                                                                        \
    namespace v3 {                                                                                           \
    result name(__VA_ARGS__);                                                                                \
    }                                                                                                        \
    namespace v4 {                                                                                           \
    result name(__VA_ARGS__);                                                                                \
    }
#define VM_KERNEL(name) (VmChooseKernel(&baseline::name, &v3::name, &v4::name))
#else
#define VM_DECLARE_KERNEL(result, name, ...)                                                                 \
    namespace baseline {                                                                                     \
    result name(__VA_ARGS__);                                                                                \
    }
#define VM_KERNEL(name) (&baseline::name)
#endif

// 1: every processor of this kind; 3 and 4: x86-64-v3 (AVX2) and x86-64-v4 (AVX-512). The environment
// variable LUVARA_KERNELS lowers it ("1", "3"), to compare the sets with each other.
int VmKernelLevel();

// Whether this processor has the set and LUVARA_KERNELS allows it.
bool VmHasKernelLevel(int level);

// Uses no better set than this from now on. Returns whether this one can be used.
bool VmLimitKernelLevel(int level);

template <class Function>
Function VmChooseKernel(Function baseline, Function v3, Function v4)
{
    const int level = VmKernelLevel();
    return level >= 4 ? v4 : level >= 3 ? v3 : baseline;
}
