/*
 * Keeps the newest frame of a display through ScreenCaptureKit and reports where the picture
 * changes. Following a display builds a filter without one process, creates a stream, registers
 * its listener and starts it; the promise resolves only once a first frame is held. All streams
 * share one receiver object, whose callbacks find the listener by the stream's pointer. A stream
 * counts as open while it has an entry in `listeners`: `close` removes that, drops the frame, and
 * releases the stream after the system has stopped it.
 */
import koffi from 'koffi'
import type { Frame } from '../../../shared/desktop/frame.ts'
import type { FollowDisplay } from '../../program/back.ts'
import { Refusal } from '../../program/commands/command.ts'
import { createCompletions } from '../system/blocks.ts'
import { type MacSystem, type Ref, STREAM_OUTPUT_METHOD, STREAM_STOP_METHOD } from '../system/functions.ts'
import type { Messages } from '../system/messages.ts'
import type { Objects } from '../system/objects.ts'
import { createOwnObject } from '../system/own-object.ts'
import { type Display, readDisplays } from './displays.ts'
import { encodePicture } from './encode-picture.ts'

const BGRA = 0x42475241
const PICTURES = 0
/** How many frames the system has memory for. This program always keeps one of them. */
const FRAMES = 5
const IS_COMPLETE = 0
/**
 * Four 64-bit floats of 8 bytes each: x, y, width and height.
 */
const RECT_BYTES = 32

/** The error words for the system's codes. */
const REASONS: Record<number, string> = { [-3801]: 'screen-recording-denied', [-3817]: 'stopped-by-user' }

interface StreamDeps {
  system: MacSystem
  objects: Objects
  messages: Messages
}

interface Listener {
  take(buffer: Ref): void
  stopped(error: Ref | null): void
}

/** Returns a function that follows a display by ScreenCaptureKit, which macOS has since version 12.3. */
export function createFollowDisplay({ system, objects, messages }: StreamDeps): FollowDisplay {
  const { functions: mac, messages: send, constant } = system
  const { selector, classOf, object, number, pooled } = messages
  const complete = createCompletions(system)
  const listeners = new Map<Ref, Listener>()
  // Made with the first stream and then kept, so the class and its native callbacks are registered
  // only once.
  let receiver: { output: Ref; queue: Ref } | undefined

  /** The object that gets the frames of all streams, and the queue that calls it. */
  function createReceiver() {
    // A frame can still arrive after `close`. Its stream then has no listener, and the frame is
    // dropped.
    const take = (_object: Ref, _selector: Ref, stream: Ref, buffer: Ref) =>
      listeners.get(stream)?.take(buffer)
    const stopped = (_object: Ref, _selector: Ref, stream: Ref, error: Ref | null) =>
      listeners.get(stream)?.stopped(error)
    const output = createOwnObject(system, 'JarnScreenOutput', {
      'stream:didOutputSampleBuffer:ofType:': {
        types: 'v@:@^{opaqueCMSampleBuffer=}q',
        call: koffi.register(take, STREAM_OUTPUT_METHOD),
      },
      'stream:didStopWithError:': { types: 'v@:@@', call: koffi.register(stopped, STREAM_STOP_METHOD) },
    })
    // Without attributes the queue is serial, so it delivers frames one after the other.
    return { output, queue: mac.dispatch_queue_create(null, null) }
  }

  const reasonOf = (error: Ref | null) =>
    (error && REASONS[number(error, 'code')]) || 'screen-recording-failed'

  function check(error: Ref | null): void {
    if (error) throw new Refusal(reasonOf(error))
  }

  /** Runs work whose objects are all released after it, except for what it returns. */
  const within = <Result>(work: () => Result): Result => objects.release(() => pooled(work))

  // The caller owns the new object and has to release it or return it to somebody who does.
  const create = (name: string, initialise: string, ...parts: [Ref, Ref, Ref]): Ref =>
    send.objectWithThree(object(classOf(name), 'alloc')!, selector(initialise), ...parts)!

  /** Chooses the display without the windows of the process. */
  const createFilter = (display: number, withoutPid: number): Promise<Ref> =>
    complete(
      (block) =>
        send.requestContent(
          classOf('SCShareableContent'),
          selector('getShareableContentExcludingDesktopWindows:onScreenWindowsOnly:completionHandler:'),
          false,
          false,
          block,
        ),
      (content, error) =>
        within(() => {
          if (!content) throw new Refusal(reasonOf(error))
          const find = (list: string, id: string, wanted: number) =>
            objects
              .listOf(object(content, list))
              .filter((each) => send.unsignedFor(each, selector(id)) === wanted)
          const [shown] = find('displays', 'displayID', display)
          if (!shown) throw new Refusal('no-display')
          // When the process has no entry among the applications, this list is empty and the
          // filter leaves nothing out.
          const apps = objects.own(objects.createList(find('applications', 'processID', withoutPid)))
          const windows = objects.own(objects.createList([]))
          const initialise = 'initWithDisplay:excludingApplications:exceptingWindows:'
          return create('SCContentFilter', initialise, shown, apps, windows)
        }),
    )

  function createStream(filter: Ref, { w, h, scale }: Display, fps: number): Ref {
    const settings = objects.own(object(classOf('SCStreamConfiguration'), 'new')!)
    // Frame sizes are in points, the stream's in pixels: 1440 points at scale 2 make 2880.
    send.setNumber(settings, selector('setWidth:'), Math.round(w * scale))
    send.setNumber(settings, selector('setHeight:'), Math.round(h * scale))
    send.setNumber(settings, selector('setQueueDepth:'), FRAMES)
    // Each move of the pointer would count as a change.
    send.setBoolean(settings, selector('setShowsCursor:'), false)
    send.setUnsigned(settings, selector('setPixelFormat:'), BGRA)
    // The shortest time between two frames is value / timescale, so 6 fps gives 1/6 of a second.
    const interval = { value: 1, timescale: fps, flags: 1, epoch: 0 }
    send.setTime(settings, selector('setMinimumFrameInterval:'), interval)
    receiver ??= createReceiver()
    const { output, queue } = receiver
    const stream = create('SCStream', 'initWithFilter:configuration:delegate:', filter, settings, output)
    const error: [Ref | null] = [null]
    const add = selector('addStreamOutput:type:sampleHandlerQueue:error:')
    if (send.addOutput(stream, add, output, PICTURES, queue, error)) return stream
    // No one else owns the stream yet, so it would leak if the output is refused.
    mac.CFRelease(stream)
    throw new Refusal(reasonOf(error[0]))
  }

  /** A changed place is a dictionary or an NSValue, depending on the version of macOS. It is in pixels. */
  function placeOf(value: Ref): Frame | undefined {
    const frame = objects.frameOf(value)
    // Also undefined for a value of neither kind, which must not be sent `getValue:size:`.
    if (frame || !send.isTrueWith(value, selector('isKindOfClass:'), classOf('NSValue'))) return frame
    const numbers = new Float64Array(4)
    send.copyInto(value, selector('getValue:size:'), numbers, RECT_BYTES)
    const [x, y, w, h] = numbers as unknown as [number, number, number, number]
    return { x, y, w, h }
  }

  /** Where the frame differs from the one before, in points. */
  function changesIn(facts: Ref, display: Display): Frame[] {
    const { x, y, w, h, scale } = display
    const places = objects
      .listOf(mac.CFDictionaryGetValue(facts, constant('SCStreamFrameInfoDirtyRects')))
      .map(placeOf)
    // No places, or a single unreadable one, count as a change of the whole display, so that no
    // change is missed.
    if (places.length === 0 || places.includes(undefined)) return [{ x, y, w, h }]
    // Places are relative to the display. On one that begins at x = 1440 with scale 2, a place at
    // pixel 200 is at 1440 + 200 / 2 = 1540.
    return places.map((place) => ({
      x: x + place!.x / scale,
      y: y + place!.y / scale,
      w: place!.w / scale,
      h: place!.h / scale,
    }))
  }

  /** The framework's classes are there once it is loaded, which happens when one of its constants is read. */
  function loadFramework(): void {
    try {
      constant('SCStreamFrameInfoStatus')
    } catch {
      throw new Refusal('unsupported')
    }
  }

  return async function followDisplay({ display: id, withoutPid, fps }, { changed, ended }) {
    loadFramework()
    const display = readDisplays(system).find((each) => each.id === id)
    if (!display) throw new Refusal('no-display')
    const filter = await createFilter(id, withoutPid)
    // The filter is released after this step, while the returned stream stays alive until `close`
    // releases it.
    const stream = within(() => createStream(objects.own(filter), display, fps))
    const first = Promise.withResolvers<void>()
    // The start may fail before anybody waits for it.
    first.promise.catch(() => {})
    let frame: Ref | undefined
    let isReady = false

    function keep(next: Ref | undefined): void {
      // Retaining comes before releasing, because the new picture may be the one already held,
      // which could otherwise be freed in between.
      if (next) mac.CFRetain(next)
      if (frame) mac.CFRelease(frame)
      frame = next
    }

    function close(): void {
      // Makes a second call harmless: the stream may be closed by the system's stop, by a failed
      // start and by the caller, but must be released once.
      if (!listeners.delete(stream)) return
      keep(undefined)
      const stop = selector('stopCaptureWithCompletionHandler:')
      // The system still uses the stream until it calls the block. An error from stopping is
      // ignored, so the release follows in that case too.
      void complete(
        (block) => send.tell(stream, stop, block),
        () => {},
      ).then(() => mac.CFRelease(stream))
    }

    // Registered before the start, since the first frame or a failure may come before the start is
    // confirmed.
    listeners.set(stream, {
      take: (buffer) =>
        within(() => {
          const [facts] = objects.listOf(mac.CMSampleBufferGetSampleAttachmentsArray(buffer, 0))
          const status =
            facts && objects.numberOf(mac.CFDictionaryGetValue(facts, constant('SCStreamFrameInfoStatus')))
          const picture = status === IS_COMPLETE && mac.CMSampleBufferGetImageBuffer(buffer)
          // Frames without a new picture keep the one before and report nothing.
          if (!picture) return
          keep(picture)
          // The first frame has none before it to differ from, so it only completes the start.
          if (isReady) changed(changesIn(facts!, display))
          isReady = true
          first.resolve()
        }),
      stopped(error) {
        const reason = reasonOf(error)
        close()
        // Before the first frame the caller has no stream yet, so the reason rejects the start
        // instead of going to `ended`.
        if (isReady) ended(reason)
        else first.reject(new Refusal(reason))
      },
    })
    try {
      const start = selector('startCaptureWithCompletionHandler:')
      // The system's confirmation alone isn't enough: waiting for a frame too means that `picture`
      // has something to encode as soon as the caller gets the stream.
      await complete((block) => send.tell(stream, start, block), check)
      await first.promise
    } catch (error) {
      close()
      throw error
    }
    return {
      close,
      async picture() {
        if (!frame) throw new Refusal('no-frame')
        return encodePicture(system, objects, frame)
      },
    }
  }
}
