import koffi from 'koffi'
import type { Point, Rect } from './structures.ts'
import './structures.ts'

// Handles are plain numbers here: `intptr_t` has their size, and they fit into 53 bits.
koffi.struct('MonitorInfo', { size: 'uint32_t', bounds: 'Rect', work: 'Rect', flags: 'uint32_t' })
koffi.struct('KeyEvent', {
  vkCode: 'uint32_t',
  scanCode: 'uint32_t',
  flags: 'uint32_t',
  time: 'uint32_t',
  dwExtraInfo: 'uint64_t',
})
koffi.struct('GuiThreadInfo', {
  size: 'uint32_t',
  flags: 'uint32_t',
  active: 'intptr_t',
  focus: 'intptr_t',
  capture: 'intptr_t',
  menuOwner: 'intptr_t',
  moveSize: 'intptr_t',
  caret: 'intptr_t',
  caretRect: 'Rect',
})
koffi.proto('int WindowCallback(intptr_t window, intptr_t value)')
koffi.proto('int MonitorCallback(intptr_t monitor, intptr_t context, Rect *clip, intptr_t value)')
koffi.proto('intptr_t HookCallback(int code, uintptr_t message, KeyEvent *event)')

/** Receives a value that a function returns through a parameter. */
type Out<T> = [T | null]

export interface KeyEvent {
  vkCode: number
  flags: number
}

interface GuiThreadInfo {
  size: number
  focus: number
}

interface MonitorInfo {
  size: number
  bounds: Rect
  work: Rect
  flags: number
}

/** The functions of Windows that the helper calls. */
export interface WindowsApi {
  EnumWindows(callback: (window: number) => number, value: number): number
  EnumChildWindows(parent: number, callback: (window: number) => number, value: number): number
  GetForegroundWindow(): number
  SetForegroundWindow(window: number): number
  BringWindowToTop(window: number): number
  AttachThreadInput(thread: number, to: number, attach: number): number
  GetCurrentThreadId(): number
  GetWindowThreadProcessId(window: number, pid: Out<number>): number
  GetGUIThreadInfo(thread: number, info: GuiThreadInfo): number
  GetClassNameW(window: number, text: Buffer, room: number): number
  GetWindowTextW(window: number, text: Buffer, room: number): number
  GetWindowRect(window: number, rect: Partial<Rect>): number
  GetWindow(window: number, relation: number): number
  GetAncestor(window: number, kind: number): number
  GetWindowLongPtrW(window: number, index: number): number
  IsWindowVisible(window: number): number
  IsWindowEnabled(window: number): number
  IsIconic(window: number): number
  IsZoomed(window: number): number
  IsHungAppWindow(window: number): number
  ShowWindowAsync(window: number, command: number): number
  SetWindowPos(
    window: number,
    after: number,
    x: number,
    y: number,
    width: number,
    height: number,
    flags: number,
  ): number
  PostMessageW(window: number, message: number, wParam: number, lParam: number): number
  SendMessageTimeoutW(
    window: number,
    message: number,
    wParam: number,
    lParam: Buffer | null,
    flags: number,
    ms: number,
    result: Out<number>,
  ): number
  WindowFromPoint(point: Point): number
  GetCursorPos(point: Partial<Point>): number
  GetSystemMetrics(index: number): number
  SendInput(count: number, inputs: Buffer, size: number): number
  GetAsyncKeyState(key: number): number
  VkKeyScanW(character: number): number
  MapVirtualKeyW(code: number, kind: number): number
  SetWindowsHookExW(
    kind: number,
    callback: (code: number, message: number, event: bigint) => number,
    module: number,
    thread: number,
  ): number
  UnhookWindowsHookEx(hook: number): number
  CallNextHookEx(hook: number, code: number, message: number, event: bigint): number
  GetMessageW(message: Buffer, window: number, first: number, last: number): number
  EnumDisplayMonitors(
    context: number,
    clip: null,
    callback: (monitor: number) => number,
    value: number,
  ): number
  GetMonitorInfoW(monitor: number, info: MonitorInfo): number
  GetDpiForMonitor(monitor: number, kind: number, x: Out<number>, y: Out<number>): number
  SetProcessDpiAwarenessContext(context: number): number
  OpenInputDesktop(flags: number, inherit: number, access: number): number
  GetUserObjectInformationW(
    object: number,
    index: number,
    info: Buffer,
    size: number,
    needed: Out<number>,
  ): number
  CloseDesktop(desktop: number): number
  DwmGetWindowAttribute(window: number, attribute: number, value: Buffer, size: number): number
  OpenProcess(access: number, inherit: number, pid: number): number
  CloseHandle(handle: number): number
  QueryFullProcessImageNameW(process: number, flags: number, path: Buffer, size: [number]): number
  OpenProcessToken(process: number, access: number, token: Out<number>): number
  GetTokenInformation(token: number, kind: number, info: Buffer, size: number, needed: Out<number>): number
  GetFileVersionInfoSizeW(path: string, ignored: null): number
  GetFileVersionInfoW(path: string, ignored: number, size: number, info: Buffer): number
  VerQueryValueW(info: Buffer, path: string, value: Out<bigint>, length: Out<number>): number
}

const PROTOTYPES: Record<string, { [Name in keyof WindowsApi]?: string }> = {
  user32: {
    EnumWindows: 'int EnumWindows(WindowCallback *callback, intptr_t value)',
    EnumChildWindows: 'int EnumChildWindows(intptr_t parent, WindowCallback *callback, intptr_t value)',
    GetForegroundWindow: 'intptr_t GetForegroundWindow()',
    SetForegroundWindow: 'int SetForegroundWindow(intptr_t window)',
    BringWindowToTop: 'int BringWindowToTop(intptr_t window)',
    AttachThreadInput: 'int AttachThreadInput(uint32_t thread, uint32_t to, int attach)',
    GetWindowThreadProcessId: 'uint32_t GetWindowThreadProcessId(intptr_t window, _Out_ uint32_t *pid)',
    GetGUIThreadInfo: 'int GetGUIThreadInfo(uint32_t thread, _Inout_ GuiThreadInfo *info)',
    GetClassNameW: 'int GetClassNameW(intptr_t window, void *text, int room)',
    GetWindowTextW: 'int GetWindowTextW(intptr_t window, void *text, int room)',
    GetWindowRect: 'int GetWindowRect(intptr_t window, _Out_ Rect *rect)',
    GetWindow: 'intptr_t GetWindow(intptr_t window, uint32_t relation)',
    GetAncestor: 'intptr_t GetAncestor(intptr_t window, uint32_t kind)',
    GetWindowLongPtrW: 'intptr_t GetWindowLongPtrW(intptr_t window, int index)',
    IsWindowVisible: 'int IsWindowVisible(intptr_t window)',
    IsWindowEnabled: 'int IsWindowEnabled(intptr_t window)',
    IsIconic: 'int IsIconic(intptr_t window)',
    IsZoomed: 'int IsZoomed(intptr_t window)',
    IsHungAppWindow: 'int IsHungAppWindow(intptr_t window)',
    ShowWindowAsync: 'int ShowWindowAsync(intptr_t window, int command)',
    SetWindowPos:
      'int SetWindowPos(intptr_t window, intptr_t after, int x, int y, int width, int height, uint32_t flags)',
    PostMessageW: 'int PostMessageW(intptr_t window, uint32_t message, uintptr_t wParam, intptr_t lParam)',
    SendMessageTimeoutW:
      'intptr_t SendMessageTimeoutW(intptr_t window, uint32_t message, uintptr_t wParam, void *lParam, uint32_t flags, uint32_t ms, _Out_ uintptr_t *result)',
    WindowFromPoint: 'intptr_t WindowFromPoint(Point point)',
    GetCursorPos: 'int GetCursorPos(_Out_ Point *point)',
    GetSystemMetrics: 'int GetSystemMetrics(int index)',
    SendInput: 'uint32_t SendInput(uint32_t count, void *inputs, int size)',
    GetAsyncKeyState: 'int16_t GetAsyncKeyState(int key)',
    VkKeyScanW: 'int16_t VkKeyScanW(uint16_t character)',
    MapVirtualKeyW: 'uint32_t MapVirtualKeyW(uint32_t code, uint32_t kind)',
    SetWindowsHookExW:
      'intptr_t SetWindowsHookExW(int kind, HookCallback *callback, intptr_t module, uint32_t thread)',
    UnhookWindowsHookEx: 'int UnhookWindowsHookEx(intptr_t hook)',
    CallNextHookEx: 'intptr_t CallNextHookEx(intptr_t hook, int code, uintptr_t message, KeyEvent *event)',
    GetMessageW: 'int GetMessageW(void *message, intptr_t window, uint32_t first, uint32_t last)',
    EnumDisplayMonitors:
      'int EnumDisplayMonitors(intptr_t context, Rect *clip, MonitorCallback *callback, intptr_t value)',
    GetMonitorInfoW: 'int GetMonitorInfoW(intptr_t monitor, _Inout_ MonitorInfo *info)',
    SetProcessDpiAwarenessContext: 'int SetProcessDpiAwarenessContext(intptr_t context)',
    OpenInputDesktop: 'intptr_t OpenInputDesktop(uint32_t flags, int inherit, uint32_t access)',
    GetUserObjectInformationW:
      'int GetUserObjectInformationW(intptr_t object, int index, void *info, uint32_t size, _Out_ uint32_t *needed)',
    CloseDesktop: 'int CloseDesktop(intptr_t desktop)',
  },
  dwmapi: {
    DwmGetWindowAttribute:
      'int32_t DwmGetWindowAttribute(intptr_t window, uint32_t attribute, void *value, uint32_t size)',
  },
  shcore: {
    GetDpiForMonitor:
      'int32_t GetDpiForMonitor(intptr_t monitor, int kind, _Out_ uint32_t *x, _Out_ uint32_t *y)',
  },
  kernel32: {
    GetCurrentThreadId: 'uint32_t GetCurrentThreadId()',
    OpenProcess: 'intptr_t OpenProcess(uint32_t access, int inherit, uint32_t pid)',
    CloseHandle: 'int CloseHandle(intptr_t handle)',
    QueryFullProcessImageNameW:
      'int QueryFullProcessImageNameW(intptr_t process, uint32_t flags, void *path, _Inout_ uint32_t *size)',
  },
  advapi32: {
    OpenProcessToken: 'int OpenProcessToken(intptr_t process, uint32_t access, _Out_ intptr_t *token)',
    GetTokenInformation:
      'int GetTokenInformation(intptr_t token, int kind, void *info, uint32_t size, _Out_ uint32_t *needed)',
  },
  version: {
    GetFileVersionInfoSizeW: 'uint32_t GetFileVersionInfoSizeW(str16 path, void *ignored)',
    GetFileVersionInfoW: 'int GetFileVersionInfoW(str16 path, uint32_t ignored, uint32_t size, void *info)',
    VerQueryValueW: 'int VerQueryValueW(void *info, str16 path, _Out_ void **value, _Out_ uint32_t *length)',
  },
}

/** Looks each function up at its first use: older versions of Windows lack some. */
export function openWindowsApi(): WindowsApi {
  const api = {}
  for (const [library, functions] of Object.entries(PROTOTYPES))
    for (const [name, prototype] of Object.entries(functions))
      Object.defineProperty(api, name, {
        configurable: true,
        get() {
          const value = koffi.load(`${library}.dll`).func(prototype)
          Object.defineProperty(api, name, { value })
          return value
        },
      })
  return api as WindowsApi
}
