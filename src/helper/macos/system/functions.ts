/*
 * Describes macOS to the rest of the program: the C functions, the message forms and the exported
 * objects that it uses, each with a type for TypeScript and a declaration for koffi.
 * `openMacSystem` joins them into one `MacSystem`, for which tests can put another in its place.
 * The interfaces and the declaration tables describe the same calls twice, and the compiler
 * compares their names but not their parameters, so both have to be changed together. Objects pass
 * through as bare addresses, so callers must keep the system's rules of ownership themselves.
 */
import koffi, { type TypeObject } from 'koffi'
import { type Declaration, declareFunctions } from '../../program/foreign-functions.ts'

/** A reference to an object of the system, such as a text, a list or an element of another app. */
export type Ref = bigint

export interface CGPoint {
  x: number
  y: number
}
export interface CGRect {
  origin: CGPoint
  size: { width: number; height: number }
}
/**
 * For a text, both count UTF-16 units, not bytes or visible characters.
 */
export interface CFRange {
  location: number
  length: number
}

/** A time in seconds: the value, divided by the scale. */
export interface CMTime {
  /**
   * With a value of 1 and a timescale of 30, the time is a thirtieth of a second.
   */
  value: number
  timescale: number
  /** 1 for one that is valid. */
  flags: number
  epoch: number
}

/** Receives a value that a function returns through a parameter. */
type Out<T> = [T | null]

/**
 * The order and widths of the fields are the memory layout that C expects, so they can't be
 * rearranged. A rectangle is four doubles, 32 bytes; a time is 8 + 4 + 4 + 8 = 24 bytes.
 */
const POINT = koffi.struct({ x: 'double', y: 'double' })
const SIZE = koffi.struct({ width: 'double', height: 'double' })
const RECT = koffi.struct({ origin: POINT, size: SIZE })
const RANGE = koffi.struct({ location: 'int64_t', length: 'int64_t' })
const TIME = koffi.struct({ value: 'int64_t', timescale: 'int32_t', flags: 'uint32_t', epoch: 'int64_t' })
const REF = 'void *'
/**
 * 0 means success. Results that come through a parameter are to be used only then.
 */
const ERROR = 'int32_t'
/**
 * Koffi writes the result back into the array that was passed. A caller gives `[null]` and reads
 * its first entry after the call, which is the shape that `Out` describes.
 */
const out = (type: string | TypeObject) => koffi.out(koffi.pointer(type))
/** The system calls it after the call that took it, so it is made by `koffi.register`. It returns the event. */
export const EVENT_TAP_CALLBACK = koffi.pointer(koffi.proto(REF, [REF, 'uint32_t', REF, REF]))

/** A block's function gets the block itself first. One that gets a single further value leaves the last unset. */
export const BLOCK_FUNCTION = koffi.pointer(koffi.proto('void', [REF, REF, REF]))
/** A method gets its object and its selector first. */
export const STREAM_OUTPUT_METHOD = koffi.pointer(koffi.proto('void', [REF, REF, REF, REF, 'int64_t']))
/**
 * After the object and the selector come the stream and the error.
 */
export const STREAM_STOP_METHOD = koffi.pointer(koffi.proto('void', [REF, REF, REF, REF]))

/** The system's functions. Those with Create or Copy in their names return objects that the caller must release. */
export interface MacFunctions {
  /**
   * Returns the same reference. Each call needs a `CFRelease` of its own.
   */
  CFRetain(object: Ref): Ref
  /**
   * Unlike most calls on objects in JavaScript, null isn't harmless here: it ends the process.
   */
  CFRelease(object: Ref): void
  /**
   * Compare it with the result of a `GetTypeID` function before reading an object of unknown type,
   * since the functions that read one expect the right type.
   */
  CFGetTypeID(object: Ref): number
  /**
   * Koffi returns a number while the value is exact as one and a bigint beyond that, so convert it
   * before using it as a key. Different objects can have the same hash.
   */
  CFHash(object: Ref): number | bigint
  CFStringGetTypeID(): number
  /**
   * The length is in UTF-16 units of two bytes. An emoji outside the basic plane has a length of 2
   * and takes four bytes.
   */
  CFStringCreateWithCharacters(allocator: null, characters: Buffer, length: number): Ref
  CFStringGetLength(text: Ref): number
  /**
   * Writes no zero at the end. The buffer needs two bytes for each unit of the range.
   */
  CFStringGetCharacters(text: Ref, range: CFRange, characters: Buffer): void
  CFBooleanGetTypeID(): number
  CFBooleanGetValue(value: Ref): boolean
  CFNumberGetTypeID(): number
  CFNumberCreate(allocator: null, type: number, value: Float64Array): Ref
  /**
   * The result is declared as a double, so the type must be one for a double: another would write
   * a value of a different form into that memory.
   */
  CFNumberGetValue(value: Ref, type: number, number: Out<number>): boolean
  CFURLGetTypeID(): number
  CFURLGetString(address: Ref): Ref
  CFArrayGetTypeID(): number
  /**
   * The callbacks decide about ownership. With `kCFTypeArrayCallBacks` the list retains its
   * values, so the caller can release its own references afterwards.
   */
  CFArrayCreate(allocator: null, values: BigUint64Array, count: number, callbacks: Ref): Ref
  CFArrayGetCount(list: Ref): number
  /**
   * The index must be below the count, as it isn't turned into null beyond it. The list still owns
   * the value: retain it if it must outlive the list.
   */
  CFArrayGetValueAtIndex(list: Ref, index: number): Ref
  /**
   * The keys and values are parallel arrays of `count` references each. As with a list, the
   * callbacks make the dictionary retain them.
   */
  CFDictionaryCreate(
    allocator: null,
    keys: BigUint64Array,
    values: BigUint64Array,
    count: number,
    keyCallbacks: Ref,
    valueCallbacks: Ref,
  ): Ref
  /**
   * Null for a key that is absent. A value found belongs to the dictionary.
   */
  CFDictionaryGetValue(dictionary: Ref, key: Ref): Ref | null
  CFDictionaryGetTypeID(): number
  /**
   * With 0 for `most`, the data can grow without a fixed limit.
   */
  CFDataCreateMutable(allocator: null, most: number): Ref
  CFDataGetLength(data: Ref): number
  /**
   * Points into the data object itself, so the bytes must be copied before it's released or
   * changed.
   */
  CFDataGetBytePtr(data: Ref): Ref
  CFRunLoopRunInMode(mode: Ref, seconds: number, returnAfterSource: number): number
  CFRunLoopGetCurrent(): Ref
  CFRunLoopAddSource(loop: Ref, source: Ref, mode: Ref): void
  CFRunLoopRemoveSource(loop: Ref, source: Ref, mode: Ref): void
  /**
   * Connects an event tap to a run loop: make the source from the tap's port, add it to the loop,
   * and let that loop run, or the callback isn't reached.
   */
  CFMachPortCreateRunLoopSource(allocator: null, port: Ref, order: number): Ref

  AXIsProcessTrusted(): boolean
  AXIsProcessTrustedWithOptions(options: Ref): boolean
  AXUIElementCreateApplication(pid: number): Ref
  AXUIElementCreateSystemWide(): Ref
  AXUIElementSetMessagingTimeout(element: Ref, seconds: number): number
  AXUIElementCopyAttributeValue(element: Ref, name: Ref, value: Out<Ref>): number
  /**
   * Without the option to stop at an error, the list has an entry for each name in the same order.
   * An attribute that failed has an AXValue with its error there, so check the type of each entry.
   */
  AXUIElementCopyMultipleAttributeValues(element: Ref, names: Ref, options: number, values: Out<Ref>): number
  AXUIElementCopyParameterizedAttributeValue(element: Ref, name: Ref, parameter: Ref, value: Out<Ref>): number
  /**
   * The result is a byte, so it's 0 or 1 and not a boolean.
   */
  AXUIElementIsAttributeSettable(element: Ref, name: Ref, settable: Out<number>): number
  AXUIElementSetAttributeValue(element: Ref, name: Ref, value: Ref): number
  AXUIElementPerformAction(element: Ref, action: Ref): number
  AXUIElementCopyElementAtPosition(element: Ref, x: number, y: number, found: Out<Ref>): number
  AXUIElementGetPid(element: Ref, pid: Out<number>): number
  /** Apple's pages don't describe it, but window managers depend on it. */
  _AXUIElementGetWindow(element: Ref, window: Out<number>): number
  AXUIElementGetTypeID(): number
  AXValueGetTypeID(): number
  AXValueGetType(value: Ref): number
  /**
   * The type decides how much is written: two doubles for a point or a size, four for a rectangle.
   * The array must have room for them.
   */
  AXValueGetValue(value: Ref, type: number, result: Float64Array): boolean
  /**
   * Floating-point arrays are for points, sizes and rectangles. A range consists of two 64-bit
   * integers and needs the `BigInt64Array`.
   */
  AXValueCreate(type: number, value: Float64Array | BigInt64Array): Ref

  /**
   * The returned list is the caller's, but the dictionaries in it aren't. Releasing the list once
   * is enough.
   */
  CGWindowListCopyWindowInfo(options: number, window: number): Ref | null
  /**
   * Koffi fills the object that is passed, which is why it may start out empty.
   */
  CGRectMakeWithDictionaryRepresentation(dictionary: Ref, rect: Partial<CGRect>): boolean
  CGGetActiveDisplayList(most: number, displays: Uint32Array, count: Out<number>): number
  CGDisplayBounds(display: number): CGRect
  CGDisplayIsBuiltin(display: number): number
  CGDisplayMirrorsDisplay(display: number): number
  CGDisplayVendorNumber(display: number): number
  CGDisplayModelNumber(display: number): number
  CGDisplaySerialNumber(display: number): number
  CGDisplayCopyDisplayMode(display: number): Ref | null
  /**
   * Counts pixels, while `CGDisplayBounds` is in points. A width of 2880 here and 1440 there gives
   * a scale of 2. The mode has to be released with `CGDisplayModeRelease` afterwards.
   */
  CGDisplayModeGetPixelWidth(mode: Ref): number
  CGDisplayModeRelease(mode: Ref): void

  CGEventSourceCreate(state: number): Ref
  CGEventSourceFlagsState(state: number): number
  CGEventSourceKeyState(state: number, key: number): boolean
  /**
   * A running count: two readings that differ show that such an event came in between.
   */
  CGEventSourceCounterForEventType(state: number, type: number): number
  CGEventSourceSecondsSinceLastEventType(state: number, type: number): number
  /**
   * A new event made without a source carries the present position of the pointer, which
   * `CGEventGetLocation` reads. It must be released like any other.
   */
  CGEventCreate(source: Ref | null): Ref
  CGEventGetLocation(event: Ref): CGPoint
  CGEventCreateKeyboardEvent(source: Ref, key: number, down: boolean): Ref
  CGEventKeyboardSetUnicodeString(event: Ref, length: number, characters: Buffer): void
  CGEventCreateMouseEvent(source: Ref, type: number, at: CGPoint, button: number): Ref
  /**
   * `wheels` says how many of the three amounts count. All three are still passed, because the
   * declaration has a fixed number of parameters.
   */
  CGEventCreateScrollWheelEvent2(
    source: Ref,
    unit: number,
    wheels: number,
    vertical: number,
    horizontal: number,
    third: number,
  ): Ref
  CGEventSetFlags(event: Ref, flags: number): void
  CGEventSetIntegerValueField(event: Ref, field: number, value: number): void
  CGEventPost(place: number, event: Ref): void
  CGEventPostToPid(pid: number, event: Ref): void
  CGEventGetIntegerValueField(event: Ref, field: number): number | bigint
  /**
   * `types` is a mask with one bit for each type of event: type 10 is `1 << 10`, or 1024. The
   * callback must stay registered as long as the tap exists. Null means that the tap couldn't be
   * made, for instance without the user's permission.
   */
  CGEventTapCreate(
    place: number,
    placement: number,
    options: number,
    types: number,
    callback: Ref,
    info: null,
  ): Ref | null
  CGEventTapCreateForPid(
    pid: number,
    placement: number,
    options: number,
    types: number,
    callback: Ref,
    info: null,
  ): Ref | null
  /**
   * The system turns off a tap whose callback takes too long, and this turns it on again.
   */
  CGEventTapEnable(port: Ref, enabled: boolean): void
  GetProcessForPID(pid: number, process: Buffer): number
  /** Apple's pages don't describe it, but window managers depend on it. */
  SLPSPostEventRecordTo(process: Buffer, record: Buffer): number

  /**
   * The functions with Preflight only ask for the present state. Those with Request may show the
   * user a prompt.
   */
  CGPreflightScreenCaptureAccess(): boolean
  CGRequestScreenCaptureAccess(): boolean
  CGPreflightListenEventAccess(): boolean
  CGRequestListenEventAccess(): boolean
  IsSecureEventInputEnabled(): boolean
  TISCopyCurrentKeyboardLayoutInputSource(): Ref | null
  /**
   * The property belongs to the input source, so read it before the source is released.
   */
  TISGetInputSourceProperty(source: Ref, name: Ref): Ref | null
  LMGetKbdType(): number
  /**
   * `deadKeys` carries the state of a dead key from one call to the next, so an accent and its
   * letter need the same array. `most` and `length` count UTF-16 units, of which each takes two
   * bytes in `characters`.
   */
  UCKeyTranslate(
    layout: Ref,
    key: number,
    action: number,
    modifiers: number,
    keyboard: number,
    options: number,
    deadKeys: Uint32Array,
    most: number,
    length: Out<number>,
    characters: Buffer,
  ): number

  /**
   * Call it before `AudioObjectGetPropertyData` to learn how many bytes the data needs.
   */
  AudioObjectGetPropertyDataSize(
    object: number,
    address: Uint32Array,
    qualifierSize: number,
    qualifier: null,
    size: Uint32Array,
  ): number
  /**
   * `size` works both ways: it holds the room in `data` before the call and the number of bytes
   * written after it. That's why it's an array of the caller's and not an `Out`.
   */
  AudioObjectGetPropertyData(
    object: number,
    address: Uint32Array,
    qualifierSize: number,
    qualifier: null,
    size: Uint32Array,
    data: Buffer,
  ): number
  AudioObjectSetPropertyData(
    object: number,
    address: Uint32Array,
    qualifierSize: number,
    qualifier: null,
    size: number,
    data: BigUint64Array,
  ): number
  /**
   * Taps and devices are numbers, not references. They end with their Destroy functions, and
   * `CFRelease` must not get them.
   */
  AudioHardwareCreateProcessTap(description: Ref, tap: Out<number>): number
  AudioHardwareDestroyProcessTap(tap: number): number
  AudioHardwareCreateAggregateDevice(description: Ref, device: Out<number>): number
  AudioHardwareDestroyAggregateDevice(device: number): number

  CMSampleBufferGetSampleAttachmentsArray(buffer: Ref, create: number): Ref | null
  /** The caller doesn't own the picture, which CFRetain keeps. */
  CMSampleBufferGetImageBuffer(buffer: Ref): Ref | null
  /**
   * The image is new and belongs to the caller, unlike the picture from which it's made.
   */
  VTCreateCGImageFromCVPixelBuffer(picture: Ref, options: null, image: Out<Ref>): number
  CGImageDestinationCreateWithData(data: Ref, format: Ref, images: number, options: null): Ref | null
  CGImageDestinationAddImage(destination: Ref, image: Ref, options: null): void
  /**
   * Comes last, after the destination was made and its image added. The encoded data is complete
   * only once this has returned true.
   */
  CGImageDestinationFinalize(destination: Ref): boolean

  objc_getClass(name: string): Ref
  sel_registerName(name: string): Ref
  objc_allocateClassPair(parent: Ref, name: string, extraBytes: number): Ref
  /**
   * Belongs between `objc_allocateClassPair` and `objc_registerClassPair`. `types` must encode the
   * signature of the registered callback, as the runtime doesn't compare the two.
   */
  class_addMethod(to: Ref, selector: Ref, method: Ref, types: string): boolean
  objc_registerClassPair(made: Ref): void
  /** Returns a queue that runs one thing after the other. */
  dispatch_queue_create(label: null, attributes: null): Ref
}

/** The forms in which the program sends messages to objects. On arm64, each needs its own declaration. */
export interface MacMessages {
  /**
   * All forms call the same function of the Objective-C runtime and differ in how arguments and
   * results are passed. Choose one by the method's C signature: a wrong form isn't noticed before
   * the call.
   */
  objectFor(receiver: Ref, selector: Ref): Ref | null
  objectForPid(receiver: Ref, selector: Ref, pid: number): Ref | null
  numberFor(receiver: Ref, selector: Ref): number
  objectWith(receiver: Ref, selector: Ref, object: Ref): Ref | null
  setBoolean(receiver: Ref, selector: Ref, value: boolean): void
  setNumber(receiver: Ref, selector: Ref, value: number): void
  isDoneWith(receiver: Ref, selector: Ref, object: Ref, other: Ref): boolean
  /**
   * Passes 32 bits, where `setNumber` passes 64. The width must be that of the property.
   */
  setUnsigned(receiver: Ref, selector: Ref, value: number): void
  setTime(receiver: Ref, selector: Ref, time: CMTime): void
  unsignedFor(receiver: Ref, selector: Ref): number
  tell(receiver: Ref, selector: Ref, object: Ref): void
  isTrueWith(receiver: Ref, selector: Ref, object: Ref): boolean
  objectWithThree(receiver: Ref, selector: Ref, one: Ref, two: Ref, three: Ref): Ref | null
  /**
   * The size is in bytes: 32 for the four doubles of a rectangle, not 4.
   */
  copyInto(receiver: Ref, selector: Ref, memory: Float64Array, size: number): void
  requestContent(receiver: Ref, selector: Ref, noDesktop: boolean, onScreenOnly: boolean, block: Ref): void
  addOutput(receiver: Ref, selector: Ref, output: Ref, type: number, queue: Ref, error: Out<Ref>): boolean
}

/** The functions by their libraries. */
export const DECLARATIONS: Record<string, { [Name in keyof MacFunctions]?: Declaration }> = {
  CoreFoundation: {
    CFRetain: [REF, REF],
    CFRelease: ['void', REF],
    CFGetTypeID: ['uint64_t', REF],
    CFHash: ['uint64_t', REF],
    CFStringGetTypeID: ['uint64_t'],
    CFStringCreateWithCharacters: [REF, REF, 'void *', 'int64_t'],
    CFStringGetLength: ['int64_t', REF],
    CFStringGetCharacters: ['void', REF, RANGE, 'void *'],
    CFBooleanGetTypeID: ['uint64_t'],
    CFBooleanGetValue: ['bool', REF],
    CFNumberGetTypeID: ['uint64_t'],
    CFNumberCreate: [REF, REF, 'int64_t', 'void *'],
    CFNumberGetValue: ['bool', REF, 'int64_t', out('double')],
    CFURLGetTypeID: ['uint64_t'],
    CFURLGetString: [REF, REF],
    CFArrayGetTypeID: ['uint64_t'],
    CFArrayCreate: [REF, REF, 'void *', 'int64_t', REF],
    CFArrayGetCount: ['int64_t', REF],
    CFArrayGetValueAtIndex: [REF, REF, 'int64_t'],
    CFDictionaryCreate: [REF, REF, 'void *', 'void *', 'int64_t', REF, REF],
    CFDictionaryGetValue: [REF, REF, REF],
    CFDictionaryGetTypeID: ['uint64_t'],
    CFDataCreateMutable: [REF, REF, 'int64_t'],
    CFDataGetLength: ['int64_t', REF],
    CFDataGetBytePtr: [REF, REF],
    CFRunLoopRunInMode: ['int32_t', REF, 'double', 'uint8_t'],
    CFRunLoopGetCurrent: [REF],
    CFRunLoopAddSource: ['void', REF, REF, REF],
    CFRunLoopRemoveSource: ['void', REF, REF, REF],
    CFMachPortCreateRunLoopSource: [REF, REF, REF, 'int64_t'],
  },
  ApplicationServices: {
    AXIsProcessTrusted: ['bool'],
    AXIsProcessTrustedWithOptions: ['bool', REF],
    AXUIElementCreateApplication: [REF, 'int32_t'],
    AXUIElementCreateSystemWide: [REF],
    AXUIElementSetMessagingTimeout: [ERROR, REF, 'float'],
    AXUIElementCopyAttributeValue: [ERROR, REF, REF, out(REF)],
    AXUIElementCopyMultipleAttributeValues: [ERROR, REF, REF, 'uint32_t', out(REF)],
    AXUIElementCopyParameterizedAttributeValue: [ERROR, REF, REF, REF, out(REF)],
    AXUIElementIsAttributeSettable: [ERROR, REF, REF, out('uint8_t')],
    AXUIElementSetAttributeValue: [ERROR, REF, REF, REF],
    AXUIElementPerformAction: [ERROR, REF, REF],
    AXUIElementCopyElementAtPosition: [ERROR, REF, 'float', 'float', out(REF)],
    AXUIElementGetPid: [ERROR, REF, out('int32_t')],
    _AXUIElementGetWindow: [ERROR, REF, out('uint32_t')],
    AXUIElementGetTypeID: ['uint64_t'],
    AXValueGetTypeID: ['uint64_t'],
    AXValueGetType: ['uint32_t', REF],
    // The type decides which structure the memory holds.
    AXValueGetValue: ['bool', REF, 'uint32_t', 'void *'],
    AXValueCreate: [REF, 'uint32_t', 'void *'],
    GetProcessForPID: [ERROR, 'int32_t', 'void *'],
  },
  CoreGraphics: {
    CGWindowListCopyWindowInfo: [REF, 'uint32_t', 'uint32_t'],
    CGRectMakeWithDictionaryRepresentation: ['bool', REF, out(RECT)],
    CGGetActiveDisplayList: [ERROR, 'uint32_t', 'void *', out('uint32_t')],
    CGDisplayBounds: [RECT, 'uint32_t'],
    CGDisplayIsBuiltin: ['uint32_t', 'uint32_t'],
    CGDisplayMirrorsDisplay: ['uint32_t', 'uint32_t'],
    CGDisplayVendorNumber: ['uint32_t', 'uint32_t'],
    CGDisplayModelNumber: ['uint32_t', 'uint32_t'],
    CGDisplaySerialNumber: ['uint32_t', 'uint32_t'],
    CGDisplayCopyDisplayMode: [REF, 'uint32_t'],
    CGDisplayModeGetPixelWidth: ['uint64_t', REF],
    CGDisplayModeRelease: ['void', REF],
    CGEventSourceCreate: [REF, 'int32_t'],
    CGEventSourceFlagsState: ['uint64_t', 'int32_t'],
    CGEventSourceKeyState: ['bool', 'int32_t', 'uint16_t'],
    CGEventSourceCounterForEventType: ['uint32_t', 'int32_t', 'uint32_t'],
    CGEventSourceSecondsSinceLastEventType: ['double', 'int32_t', 'uint32_t'],
    CGEventCreate: [REF, REF],
    CGEventGetLocation: [POINT, REF],
    CGEventCreateKeyboardEvent: [REF, REF, 'uint16_t', 'bool'],
    CGEventKeyboardSetUnicodeString: ['void', REF, 'uint64_t', 'void *'],
    CGEventCreateMouseEvent: [REF, REF, 'uint32_t', POINT, 'uint32_t'],
    CGEventCreateScrollWheelEvent2: [REF, REF, 'uint32_t', 'uint32_t', 'int32_t', 'int32_t', 'int32_t'],
    CGEventSetFlags: ['void', REF, 'uint64_t'],
    CGEventSetIntegerValueField: ['void', REF, 'uint32_t', 'int64_t'],
    CGEventPost: ['void', 'uint32_t', REF],
    CGEventPostToPid: ['void', 'int32_t', REF],
    CGEventGetIntegerValueField: ['int64_t', REF, 'uint32_t'],
    CGEventTapCreate: [REF, 'uint32_t', 'uint32_t', 'uint32_t', 'uint64_t', EVENT_TAP_CALLBACK, REF],
    CGEventTapCreateForPid: [REF, 'int32_t', 'uint32_t', 'uint32_t', 'uint64_t', EVENT_TAP_CALLBACK, REF],
    CGEventTapEnable: ['void', REF, 'bool'],
    CGPreflightScreenCaptureAccess: ['bool'],
    CGRequestScreenCaptureAccess: ['bool'],
    CGPreflightListenEventAccess: ['bool'],
    CGRequestListenEventAccess: ['bool'],
  },
  SkyLight: {
    SLPSPostEventRecordTo: [ERROR, 'void *', 'void *'],
  },
  Carbon: {
    IsSecureEventInputEnabled: ['bool'],
    TISCopyCurrentKeyboardLayoutInputSource: [REF],
    TISGetInputSourceProperty: [REF, REF, REF],
    LMGetKbdType: ['uint8_t'],
    UCKeyTranslate: [
      ...([ERROR, REF, 'uint16_t', 'uint16_t', 'uint32_t', 'uint32_t', 'uint32_t'] as const),
      ...(['void *', 'uint64_t', out('uint64_t'), 'void *'] as const),
    ],
  },
  CoreAudio: {
    AudioObjectGetPropertyDataSize: [ERROR, 'uint32_t', 'void *', 'uint32_t', REF, 'void *'],
    AudioObjectGetPropertyData: [ERROR, 'uint32_t', 'void *', 'uint32_t', REF, 'void *', 'void *'],
    AudioObjectSetPropertyData: [ERROR, 'uint32_t', 'void *', 'uint32_t', REF, 'uint32_t', 'void *'],
    AudioHardwareCreateProcessTap: [ERROR, REF, out('uint32_t')],
    AudioHardwareDestroyProcessTap: [ERROR, 'uint32_t'],
    AudioHardwareCreateAggregateDevice: [ERROR, REF, out('uint32_t')],
    AudioHardwareDestroyAggregateDevice: [ERROR, 'uint32_t'],
  },
  CoreMedia: {
    CMSampleBufferGetSampleAttachmentsArray: [REF, REF, 'uint8_t'],
    CMSampleBufferGetImageBuffer: [REF, REF],
  },
  VideoToolbox: {
    VTCreateCGImageFromCVPixelBuffer: [ERROR, REF, REF, out(REF)],
  },
  ImageIO: {
    CGImageDestinationCreateWithData: [REF, REF, REF, 'uint64_t', REF],
    CGImageDestinationAddImage: ['void', REF, REF, REF],
    CGImageDestinationFinalize: ['bool', REF],
  },
  AppKit: {
    objc_getClass: [REF, 'str'],
    sel_registerName: [REF, 'str'],
    objc_allocateClassPair: [REF, REF, 'str', 'uint64_t'],
    class_addMethod: ['bool', REF, REF, REF, 'str'],
    objc_registerClassPair: ['void', REF],
  },
  System: {
    dispatch_queue_create: [REF, REF, REF],
  },
}

/**
 * The result comes first, then the receiver and the selector, then the arguments. A form that is
 * added to `MacMessages` must be added here too, or this doesn't compile.
 */
export const MESSAGES: { [Name in keyof MacMessages]: Declaration } = {
  objectFor: [REF, REF, REF],
  objectForPid: [REF, REF, REF, 'int32_t'],
  numberFor: ['int64_t', REF, REF],
  objectWith: [REF, REF, REF, REF],
  setBoolean: ['void', REF, REF, 'bool'],
  setNumber: ['void', REF, REF, 'int64_t'],
  isDoneWith: ['bool', REF, REF, REF, REF],
  setUnsigned: ['void', REF, REF, 'uint32_t'],
  setTime: ['void', REF, REF, TIME],
  unsignedFor: ['uint32_t', REF, REF],
  tell: ['void', REF, REF, REF],
  isTrueWith: ['bool', REF, REF, REF],
  objectWithThree: [REF, REF, REF, REF, REF, REF],
  copyInto: ['void', REF, REF, 'void *', 'uint64_t'],
  requestContent: ['void', REF, REF, 'bool', 'bool', REF],
  addOutput: ['bool', REF, REF, REF, 'int64_t', REF, out(REF)],
}

/** Objects that the system exports under these names. */
export type MacConstant =
  | 'kCFBooleanTrue'
  | 'kCFBooleanFalse'
  | 'kCFRunLoopDefaultMode'
  | 'kTISPropertyUnicodeKeyLayoutData'
  | 'kAXTrustedCheckOptionPrompt'
  | 'kCGWindowNumber'
  | 'kCGWindowOwnerPID'
  | 'kCGWindowOwnerName'
  | 'kCGWindowName'
  | 'kCGWindowBounds'
  | 'kCGWindowLayer'
  | 'kCGWindowIsOnscreen'
  | 'SCStreamFrameInfoStatus'
  | 'SCStreamFrameInfoDirtyRects'

/** Tables and classes, of which the program passes only the addresses. */
export type MacTable =
  | 'kCFTypeArrayCallBacks'
  | 'kCFTypeDictionaryKeyCallBacks'
  | 'kCFTypeDictionaryValueCallBacks'
  | '_NSConcreteGlobalBlock'

/** macOS, as this program uses it. Tests replace it. */
export interface MacSystem {
  functions: MacFunctions
  messages: MacMessages
  constant(name: MacConstant): Ref
  table(name: MacTable): Ref
}

/**
 * Looked up by the first three letters of a name: `kCGWindowName` gives `kCG` and so CoreGraphics.
 * A constant with a new beginning needs an entry here before it can be found.
 */
const LIBRARIES_OF_CONSTANTS: Record<string, string> = {
  kCF: 'CoreFoundation',
  kCG: 'CoreGraphics',
  kAX: 'ApplicationServices',
  kTI: 'Carbon',
  SCS: 'ScreenCaptureKit',
  _NS: 'System',
}

/** The system's libraries aren't files, but these paths open them. */
function pathOf(library: string): string {
  if (library === 'System') return '/usr/lib/libSystem.B.dylib'
  // SkyLight is a private framework and lies in a folder of its own.
  const folder = library === 'SkyLight' ? 'PrivateFrameworks' : 'Frameworks'
  return `/System/Library/${folder}/${library}.framework/${library}`
}

export function openMacSystem(): MacSystem {
  const declared = Object.entries(DECLARATIONS).map(([library, functions]) => [pathOf(library), functions])
  // The Objective-C runtime is among the libraries that AppKit loads, so `objc_msgSend` can be
  // found through it. Each form becomes a separate function at that same address.
  const appKit = koffi.load(pathOf('AppKit'))
  const messages = Object.entries(MESSAGES).map(([name, [result, ...parameters]]) => [
    name,
    appKit.func('objc_msgSend', result, parameters),
  ])
  const known = new Map<string, Ref>()

  // Finds a name at its first use and keeps the result, so a library such as ScreenCaptureKit
  // isn't opened here until one of its constants is asked for. Constants and tables share the map,
  // which works because no name is in both types.
  function remember(name: string, find: (address: Ref) => Ref): Ref {
    const found =
      known.get(name) ?? find(koffi.load(pathOf(LIBRARIES_OF_CONSTANTS[name.slice(0, 3)]!)).symbol(name))
    known.set(name, found)
    return found
  }

  return {
    functions: declareFunctions<MacFunctions>(Object.fromEntries(declared)),
    messages: Object.fromEntries(messages) as MacMessages,
    // The symbol is a variable that holds the reference, so its content has to be read. For a
    // table the address of the symbol is itself what the system expects, and reading from it would
    // give the table's first field.
    constant: (name) => remember(name, (address) => koffi.decode(address, REF) as Ref),
    table: (name) => remember(name, (address) => address),
  }
}
