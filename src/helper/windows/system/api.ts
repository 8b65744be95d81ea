import koffi from 'koffi'
import { type Declaration, declareFunctions } from '../../program/foreign-functions.ts'

// Structures are passed as their bytes: koffi confuses structures without a name with callbacks.

/** A parameter through which a function returns a value of this type. */
export const out = (type: string) => koffi.out(koffi.pointer(type))

const callback = (...parameters: string[]) => koffi.pointer(koffi.proto('int', parameters))
const WINDOW_CALLBACK = callback('intptr_t', 'intptr_t')
const MONITOR_CALLBACK = callback('intptr_t', 'intptr_t', 'void *', 'intptr_t')
export const HOOK_CALLBACK = koffi.pointer(koffi.proto('intptr_t', ['int', 'uintptr_t', 'void *']))

/** Receives a value that a function returns through a parameter. */
type Out<T> = [T | null]

/** The functions of Windows that the helper calls. */
export interface WindowsApi {
  EnumWindows(callback: (window: number) => number, value: number): number
  EnumChildWindows(parent: number, callback: (window: number) => number, value: number): number
  GetForegroundWindow(): number
  SetForegroundWindow(window: number): number
  GetWindowThreadProcessId(window: number, pid: Out<number>): number
  GetGUIThreadInfo(thread: number, info: Buffer): number
  GetClassNameW(window: number, text: Buffer, room: number): number
  GetWindowTextW(window: number, text: Buffer, room: number): number
  GetWindowRect(window: number, rect: Buffer): number
  GetWindow(window: number, relation: number): number
  GetDC(window: number): number
  ReleaseDC(window: number, context: number): number
  CreateCompatibleDC(context: number): number
  DeleteDC(context: number): number
  CreateDIBSection(
    context: number,
    header: Buffer,
    usage: number,
    pixels: Out<bigint>,
    section: number,
    offset: number,
  ): number
  SelectObject(context: number, object: number): number
  DeleteObject(object: number): number
  BitBlt(
    to: number,
    x: number,
    y: number,
    width: number,
    height: number,
    from: number,
    fromX: number,
    fromY: number,
    operation: number,
  ): number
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
    lParam: Buffer | bigint | null,
    flags: number,
    ms: number,
    result: Out<number>,
  ): number
  WindowFromPoint(point: bigint): number
  GetCursorPos(point: Buffer): number
  GetSystemMetrics(index: number): number
  SendInput(count: number, inputs: Buffer, size: number): number
  /** The callback is registered with koffi, as HOOK_CALLBACK. */
  SetWindowsHookExW(kind: number, callback: bigint, module: number, thread: number): number
  CallNextHookEx(hook: number, code: number, message: number, event: bigint): number
  GetMessageW(message: Buffer, window: number, first: number, last: number): number
  GetAsyncKeyState(key: number): number
  VkKeyScanW(character: number): number
  MapVirtualKeyW(code: number, kind: number): number
  GetMenu(window: number): number
  GetMenuItemCount(menu: number): number
  GetMenuItemID(menu: number, place: number): number
  GetMenuState(menu: number, place: number, flags: number): number
  GetMenuStringW(menu: number, place: number, text: Buffer, room: number, flags: number): number
  GetSubMenu(menu: number, place: number): number
  GetLastInputInfo(info: Buffer): number
  GetTickCount(): number
  EnumDisplayMonitors(
    context: number,
    clip: null,
    callback: (monitor: number) => number,
    value: number,
  ): number
  GetMonitorInfoW(monitor: number, info: Buffer): number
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
  FreeConsole(): number
  AttachConsole(pid: number): number
  GetConsoleWindow(): number
  GetConsoleScreenBufferInfo(screen: number, info: Buffer): number
  ReadConsoleOutputCharacterW(
    screen: number,
    text: Buffer,
    length: number,
    from: number,
    read: Out<number>,
  ): number
  WriteConsoleInputW(input: number, events: Buffer, count: number, written: Out<number>): number
  CreateFileW(
    path: string,
    access: number,
    sharing: number,
    security: null,
    creation: number,
    flags: number,
    template: number,
  ): number
  OpenProcess(access: number, inherit: number, pid: number): number
  CloseHandle(handle: number): number
  QueryFullProcessImageNameW(process: number, flags: number, path: Buffer, size: [number]): number
  OpenProcessToken(process: number, access: number, token: Out<number>): number
  GetTokenInformation(token: number, kind: number, info: Buffer, size: number, needed: Out<number>): number
  GetFileVersionInfoSizeW(path: string, ignored: null): number
  GetFileVersionInfoW(path: string, ignored: number, size: number, info: Buffer): number
  VerQueryValueW(info: Buffer, path: string, value: Out<bigint>, length: Out<number>): number
}

/** By their libraries. Handles are plain numbers here: `intptr_t` has their size, and they fit into 53 bits. */
const FUNCTIONS: Record<string, { [Name in keyof WindowsApi]?: Declaration }> = {
  'user32.dll': {
    EnumWindows: ['int', WINDOW_CALLBACK, 'intptr_t'],
    EnumChildWindows: ['int', 'intptr_t', WINDOW_CALLBACK, 'intptr_t'],
    GetForegroundWindow: ['intptr_t'],
    SetForegroundWindow: ['int', 'intptr_t'],
    GetWindowThreadProcessId: ['uint32_t', 'intptr_t', out('uint32_t')],
    GetGUIThreadInfo: ['int', 'uint32_t', 'void *'],
    GetClassNameW: ['int', 'intptr_t', 'void *', 'int'],
    GetWindowTextW: ['int', 'intptr_t', 'void *', 'int'],
    GetWindowRect: ['int', 'intptr_t', 'void *'],
    GetWindow: ['intptr_t', 'intptr_t', 'uint32_t'],
    GetDC: ['intptr_t', 'intptr_t'],
    ReleaseDC: ['int', 'intptr_t', 'intptr_t'],
    GetAncestor: ['intptr_t', 'intptr_t', 'uint32_t'],
    GetWindowLongPtrW: ['intptr_t', 'intptr_t', 'int'],
    IsWindowVisible: ['int', 'intptr_t'],
    IsWindowEnabled: ['int', 'intptr_t'],
    IsIconic: ['int', 'intptr_t'],
    IsZoomed: ['int', 'intptr_t'],
    IsHungAppWindow: ['int', 'intptr_t'],
    ShowWindowAsync: ['int', 'intptr_t', 'int'],
    SetWindowPos: ['int', 'intptr_t', 'intptr_t', 'int', 'int', 'int', 'int', 'uint32_t'],
    PostMessageW: ['int', 'intptr_t', 'uint32_t', 'uintptr_t', 'intptr_t'],
    SendMessageTimeoutW: [
      'intptr_t',
      'intptr_t',
      'uint32_t',
      'uintptr_t',
      'void *',
      'uint32_t',
      'uint32_t',
      out('uintptr_t'),
    ],
    WindowFromPoint: ['intptr_t', 'int64_t'],
    GetCursorPos: ['int', 'void *'],
    GetSystemMetrics: ['int', 'int'],
    SendInput: ['uint32_t', 'uint32_t', 'void *', 'int'],
    SetWindowsHookExW: ['intptr_t', 'int', HOOK_CALLBACK, 'intptr_t', 'uint32_t'],
    CallNextHookEx: ['intptr_t', 'intptr_t', 'int', 'uintptr_t', 'void *'],
    GetMessageW: ['int', 'void *', 'intptr_t', 'uint32_t', 'uint32_t'],
    GetAsyncKeyState: ['int16_t', 'int'],
    VkKeyScanW: ['int16_t', 'uint16_t'],
    MapVirtualKeyW: ['uint32_t', 'uint32_t', 'uint32_t'],
    GetMenu: ['intptr_t', 'intptr_t'],
    GetMenuItemCount: ['int', 'intptr_t'],
    GetMenuItemID: ['uint32_t', 'intptr_t', 'int'],
    GetMenuState: ['uint32_t', 'intptr_t', 'uint32_t', 'uint32_t'],
    GetMenuStringW: ['int', 'intptr_t', 'uint32_t', 'void *', 'int', 'uint32_t'],
    GetSubMenu: ['intptr_t', 'intptr_t', 'int'],
    GetLastInputInfo: ['int', 'void *'],
    EnumDisplayMonitors: ['int', 'intptr_t', 'void *', MONITOR_CALLBACK, 'intptr_t'],
    GetMonitorInfoW: ['int', 'intptr_t', 'void *'],
    SetProcessDpiAwarenessContext: ['int', 'intptr_t'],
    OpenInputDesktop: ['intptr_t', 'uint32_t', 'int', 'uint32_t'],
    GetUserObjectInformationW: ['int', 'intptr_t', 'int', 'void *', 'uint32_t', out('uint32_t')],
    CloseDesktop: ['int', 'intptr_t'],
  },
  'gdi32.dll': {
    CreateCompatibleDC: ['intptr_t', 'intptr_t'],
    DeleteDC: ['int', 'intptr_t'],
    CreateDIBSection: [
      ...(['intptr_t', 'intptr_t', 'void *', 'uint32_t'] as const),
      out('void *'),
      ...(['intptr_t', 'uint32_t'] as const),
    ],
    SelectObject: ['intptr_t', 'intptr_t', 'intptr_t'],
    DeleteObject: ['int', 'intptr_t'],
    BitBlt: ['int', 'intptr_t', 'int', 'int', 'int', 'int', 'intptr_t', 'int', 'int', 'uint32_t'],
  },
  'dwmapi.dll': {
    DwmGetWindowAttribute: ['int32_t', 'intptr_t', 'uint32_t', 'void *', 'uint32_t'],
  },
  'shcore.dll': {
    GetDpiForMonitor: ['int32_t', 'intptr_t', 'int', out('uint32_t'), out('uint32_t')],
  },
  'kernel32.dll': {
    GetTickCount: ['uint32_t'],
    FreeConsole: ['int'],
    AttachConsole: ['int', 'uint32_t'],
    GetConsoleWindow: ['intptr_t'],
    GetConsoleScreenBufferInfo: ['int', 'intptr_t', 'void *'],
    ReadConsoleOutputCharacterW: ['int', 'intptr_t', 'void *', 'uint32_t', 'uint32_t', out('uint32_t')],
    WriteConsoleInputW: ['int', 'intptr_t', 'void *', 'uint32_t', out('uint32_t')],
    CreateFileW: [
      ...(['intptr_t', 'str16', 'uint32_t', 'uint32_t', 'void *'] as const),
      ...(['uint32_t', 'uint32_t', 'intptr_t'] as const),
    ],
    OpenProcess: ['intptr_t', 'uint32_t', 'int', 'uint32_t'],
    CloseHandle: ['int', 'intptr_t'],
    QueryFullProcessImageNameW: [
      'int',
      'intptr_t',
      'uint32_t',
      'void *',
      koffi.inout(koffi.pointer('uint32_t')),
    ],
  },
  'advapi32.dll': {
    OpenProcessToken: ['int', 'intptr_t', 'uint32_t', out('intptr_t')],
    GetTokenInformation: ['int', 'intptr_t', 'int', 'void *', 'uint32_t', out('uint32_t')],
  },
  'version.dll': {
    GetFileVersionInfoSizeW: ['uint32_t', 'str16', 'void *'],
    GetFileVersionInfoW: ['int', 'str16', 'uint32_t', 'uint32_t', 'void *'],
    VerQueryValueW: ['int', 'void *', 'str16', out('void *'), out('uint32_t')],
  },
}

export const openWindowsApi = (): WindowsApi => declareFunctions(FUNCTIONS)
