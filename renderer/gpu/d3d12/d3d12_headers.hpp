/// Direct3D 12 and DXGI as the packages for Linux declare them, with the calls of Windows that they lack.
#pragma once

#define COM_NO_WINDOWS_H
#include <wsl/winadapter.h>

#include <directx/d3d12.h>
#include <wrl/client.h>
using HMONITOR = void*;
using HMODULE = void*;
#include <dxgi1_4.h>
#undef interface // the headers make it a keyword

extern "C" DWORD WaitForSingleObjectEx(HANDLE object, DWORD milliseconds, BOOL alertable);

namespace Ulvo {

using Microsoft::WRL::ComPtr;

} // namespace Ulvo
