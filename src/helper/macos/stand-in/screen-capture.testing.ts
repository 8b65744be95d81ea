/*
 * Plays the part of ScreenCaptureKit with objects of the simulated memory. The program asks for
 * the content, builds a filter, settings and a stream from it, adds its output and starts the
 * stream, and each completion goes to a block. `show` then calls the method that the program
 * registered for frames, and the program takes the picture through the image functions until it
 * reads the JPEG bytes that the test gave. `methods` and `streams` link these steps: a method must
 * be registered and an output added before a frame can be delivered.
 */
import koffi from 'koffi'
import type { Frame } from '../../../shared/desktop/frame.ts'
import type { CMTime, MacMessages, Ref } from '../system/functions.ts'
import type { Memory } from './memory.testing.ts'

const REF = 'void *'
const COMPLETION = koffi.proto('void', [REF, REF])
const CONTENT_COMPLETION = koffi.proto('void', [REF, REF, REF])
/**
 * `types` is the Objective-C encoding that the program must register, and `call` is the same
 * signature for koffi. In `v@:@@`, v is the void result, @ an object and : the selector, which
 * makes four pointers. The two must change together.
 */
const METHODS = {
  'stream:didOutputSampleBuffer:ofType:': {
    types: 'v@:@^{opaqueCMSampleBuffer=}q',
    call: koffi.proto('void', [REF, REF, REF, REF, 'int64_t']),
  },
  'stream:didStopWithError:': { types: 'v@:@@', call: koffi.proto('void', [REF, REF, REF, REF]) },
}
const RECT_BYTES = 32
const DISPLAY = 1

interface ShownFrame {
  /** 0 for one with a picture that has changed. */
  status?: number
  /** In pixels. */
  changed?: Frame[]
  /** How a changed place is described. */
  as?: 'dictionary' | 'value' | 'other'
  jpeg: Buffer
}

interface Stream {
  filter: { excluded: number[] }
  /**
   * The keys are whole selectors of setters, with their colon, as `set` writes them.
   */
  settings: Record<string, number | boolean | CMTime>
  output?: Ref
  isOn: boolean
}

/** ScreenCaptureKit of the simulated macOS. It calls the program from another thread. */
export function createScreenCapture(memory: Memory, processes: () => number[]) {
  const { make, find, text, number, holding, release, constant, faults } = memory
  // Gives the stored content itself and no copy. Writes through it are seen by each holder of that
  // content, on which the settings and the image data depend.
  const contentOf = <Content>(ref: Ref) => find(ref).content as Content
  const nameOf = (ref: Ref) => find(ref, 'text').content as string
  const methods = new Map<string, bigint>()
  const streams = new Map<Ref, Stream>()
  const state = {
    /** The error of each start. */
    refusal: undefined as number | undefined,
  }

  const list = (parts: Ref[]) => holding('list', null, parts)
  const errorOf = (code: number | undefined) => (code === undefined ? null : make('other', { code }))

  /** Calls from another thread, and releases the arguments afterwards. */
  function callLater(
    address: bigint,
    type: ReturnType<typeof koffi.proto>,
    args: unknown[],
    given: (Ref | null)[],
  ) {
    // `async` runs the C function on a worker thread and calls back when it has returned. The
    // arguments are released before the promise resolves, so the program must have retained by
    // then what it wants to keep.
    return new Promise<void>((resolve) =>
      koffi.decode(address, type).async(...args, () => {
        for (const each of given) if (each) release(each)
        resolve()
      }),
    )
  }

  // Reads the block as the system would: its class at 0, flags at 8, a reserved field at 12, the
  // function at 16 and the descriptor at 24, whose second field is the block's size. A global
  // block of 32 bytes is expected, and another is recorded as a fault and not called. Nothing
  // waits for the call, so the program is told only after its request has returned.
  function callBlock(block: bigint, given: (Ref | null)[]): void {
    const [kind, flags, , ...code] = [0, 8, 12, 16, 24].map((at) =>
      koffi.decode(block + BigInt(at), at === 8 || at === 12 ? 'int32_t' : 'uint64_t'),
    )
    const [call, descriptor] = code.map(BigInt) as [bigint, bigint]
    const size = koffi.decode(descriptor + 8n, 'uint64_t')
    if (BigInt(kind) !== constant('_NSConcreteGlobalBlock') || flags !== 1 << 28 || Number(size) !== 32)
      faults.push('a block is malformed')
    else void callLater(call, given.length > 1 ? CONTENT_COMPLETION : COMPLETION, [block, ...given], given)
  }

  // The object and the selector come first, as in each Objective-C method. The selector and
  // `given` are released after the call, while the stream stays with its owner.
  function callMethod(name: keyof typeof METHODS, stream: Ref, given: Ref, ...more: number[]): Promise<void> {
    const selector = text(name)
    const args = [streams.get(stream)!.output, selector, stream, given, ...more]
    return callLater(methods.get(name)!, METHODS[name].call, args, [selector, given])
  }

  // A 'value' and an 'other' are built alike. They differ in `as`, which `isTrueWith` reads when
  // the program asks for the class.
  function placeRef({ x, y, w, h }: Frame, as: ShownFrame['as']): Ref {
    return as === 'dictionary'
      ? make('dictionary', { x, y, w, h })
      : make('other', { place: [x, y, w, h], as })
  }

  const messages = {
    requestContent(_class: Ref, _selector: Ref, _noDesktop: boolean, _onScreenOnly: boolean, block: bigint) {
      if (state.refusal !== undefined) return callBlock(block, [null, errorOf(state.refusal)])
      const displays = list([make('other', { displayID: DISPLAY })])
      const applications = list(processes().map((processID) => make('other', { processID })))
      // `holding` passes the lists on to the content, as `list` does with their entries. Releasing
      // the content after the block has run therefore frees the whole tree.
      callBlock(block, [holding('other', { displays, applications }, [displays, applications]), null])
    },
    unsignedFor: (ref: Ref, selector: Ref) => contentOf<Record<string, number>>(ref)[nameOf(selector)],
    // Two initializers share this form. One that starts with `initWithDisplay:` makes a filter and
    // keeps the process numbers of the apps in `two`; another makes a stream from the filter `one`
    // and the settings `two`.
    objectWithThree(_allocated: Ref, selector: Ref, one: Ref, two: Ref, _three: Ref) {
      if (nameOf(selector).startsWith('initWithDisplay:')) {
        const excluded = find(two, 'list').members.map(
          (app) => contentOf<{ processID: number }>(app).processID,
        )
        return make('other', { excluded })
      }
      const stream: Stream = { filter: contentOf(one), settings: contentOf(two), isOn: false }
      const made = make('other', stream, [one, two])
      streams.set(made, stream)
      return made
    },
    setNumber: set<number>,
    setUnsigned: set<number>,
    setBoolean: set<boolean>,
    setTime: set<CMTime>,
    addOutput(stream: Ref, _selector: Ref, output: Ref) {
      streams.get(stream)!.output = output
      return true
    },
    tell(ref: Ref, selector: Ref, block: bigint) {
      const stream = streams.get(ref)!
      // Set before the block is called. A refused start leaves the stream off, and a selector that
      // doesn't begin with `start` turns it off.
      stream.isOn = nameOf(selector).startsWith('start') && state.refusal === undefined
      callBlock(block, [errorOf(state.refusal)])
    },
    isTrueWith: (ref: Ref, _selector: Ref, kind: Ref) =>
      nameOf(kind) === 'NSValue' && contentOf<{ as: string }>(ref).as === 'value',
    // Writes x, y, width and height as four doubles of 8 bytes, which is why the size must be 32.
    copyInto(ref: Ref, _selector: Ref, address: bigint, size: number) {
      if (size !== RECT_BYTES) faults.push('a place has another size')
      koffi.encode(address, 'double', contentOf<{ place: number[] }>(ref).place, 4)
    },
  } satisfies Partial<Record<keyof MacMessages, unknown>>

  function set<Value extends number | boolean | CMTime>(ref: Ref, selector: Ref, value: Value): void {
    contentOf<Stream['settings']>(ref)[nameOf(selector)] = value
  }

  return {
    state,
    streams,
    messages,
    // A property is found under the name of the message and isn't retained for the caller.
    // Undefined means that this object has no answer to the message.
    objectFor(ref: Ref, message: string): Ref | undefined {
      const { kind, content } = find(ref)
      if (message === 'new' && content === 'SCStreamConfiguration') return make('other', {})
      if (message === 'new' && methods.has(String(content))) return make('other', {})
      return kind === 'other' ? (content as Record<string, Ref>)[message] : undefined
    },
    functions: {
      objc_allocateClassPair: (_parent: Ref, name: string) => text(name),
      class_addMethod(_class: Ref, selector: Ref, call: bigint, types: string) {
        const name = nameOf(selector) as keyof typeof METHODS
        if (METHODS[name].types !== types) throw new Error('the types are wrong')
        methods.set(name, call)
        return true
      },
      objc_registerClassPair() {},
      dispatch_queue_create: () => make('other', {}),
      CMSampleBufferGetSampleAttachmentsArray: (buffer: Ref) => contentOf<{ facts: Ref }>(buffer).facts,
      CMSampleBufferGetImageBuffer: (buffer: Ref) => contentOf<{ picture: Ref | null }>(buffer).picture,
      VTCreateCGImageFromCVPixelBuffer(picture: Ref, _options: null, image: bigint) {
        // The image shares the picture's content, so the JPEG bytes travel with it. The program
        // owns this new object and must release it.
        memory.writeRef(image, make('other', contentOf(picture)))
        return 0
      },
      CFDataCreateMutable: () => make('other', { bytes: Buffer.alloc(0) }),
      CGImageDestinationCreateWithData: (data: Ref, format: Ref) =>
        nameOf(format) === 'public.jpeg' ? make('other', { data: contentOf(data) }) : null,
      CGImageDestinationAddImage(destination: Ref, image: Ref) {
        // The destination holds the content of the data object, so replacing `bytes` here is what
        // the program later sees through `CFDataGetLength` and `CFDataGetBytePtr`.
        contentOf<{ data: { bytes: Buffer } }>(destination).data.bytes = contentOf<ShownFrame>(image).jpeg
      },
      CGImageDestinationFinalize: () => true,
      CFDataGetLength: (data: Ref) => contentOf<{ bytes: Buffer }>(data).bytes.length,
      CFDataGetBytePtr: (data: Ref) => {
        const { bytes } = contentOf<{ bytes?: Buffer }>(data)
        return bytes ? koffi.address(bytes) : data
      },
    },

    /** Gives a frame to each stream. Resolves when the program has taken it. */
    async show({ status = 0, changed = [], as = 'dictionary', jpeg }: ShownFrame): Promise<void> {
      for (const [stream, { isOn }] of streams) {
        if (!isOn) continue
        const keys = ['SCStreamFrameInfoStatus', 'SCStreamFrameInfoDirtyRects']
        const values = [number(status), list(changed.map((place) => placeRef(place, as)))]
        const facts = list([holding('dictionary', keys, values)])
        const picture = make('other', { jpeg })
        // The picture is a member even when the frame reports none, so that it's released with the
        // buffer and doesn't remain in the count.
        const buffer = holding('other', { facts, picture: status === 0 ? picture : null }, [facts, picture])
        await callMethod('stream:didOutputSampleBuffer:ofType:', stream, buffer, 0)
      }
    },

    /** Ends all streams, as the user can do from the menu bar. */
    async stop(code: number): Promise<void> {
      for (const [stream, { isOn }] of streams)
        if (isOn) await callMethod('stream:didStopWithError:', stream, make('other', { code }))
    },
  }
}
