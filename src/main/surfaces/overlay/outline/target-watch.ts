/*
 * Runs a native helper process that follows one element of another app, and turns its output lines
 * into updates. The request goes in once through stdin, and each complete line that comes back is
 * checked against the pid and the earlier lines before it reaches `onUpdate`. A watchdog ends the
 * watch on silence or a withdrawn permission. Every ending passes through `stop`, and `isOver`
 * makes sure that it happens once.
 */
import type { ChildProcess } from 'node:child_process'
import type { SystemName } from '../../../../platform/operating-system.ts'
import { type Frame, validFrame } from '../../../../shared/desktop/frame.ts'
import { asObject, parseJson } from '../../../../shared/util/json.ts'
import { axControlAllowed } from '../../../storage/privacy-gate.ts'
import type { HelperSpawner } from '../../pointer-watch.ts'

const WATCHDOG_MS = 500
/**
 * The watchdog looks every 500 ms for more than 2500 ms of silence, so a helper that prints
 * nothing is given up at about 3000 ms.
 */
const SILENCE_MAX_MS = 2500
const BUFFER_MAX = 16_384

export interface WatchBoundsRequest {
  pid: number
  /** Where the element is now. */
  rect: Frame
  label?: string
  tag?: string
}

/** `retained` says that the helper holds a reference to the element. */
export type WatchBoundsUpdate = { pid: number; retained: boolean } & (
  | { status: 'matched'; bbox: Frame }
  | { status: 'hidden' | 'unavailable' }
)

export type TargetWatchDeps = HelperSpawner & { os: { name: SystemName } }

const isValidRequest = ({ pid, rect, label = '', tag = '' }: WatchBoundsRequest) =>
  Number.isInteger(pid) && pid > 0 && !!validFrame(rect) && label.length <= 512 && tag.length <= 80

/** Returns null for a line that is malformed, contradicts an earlier one, or reports the element as lost. */
function parseUpdate(line: string, pid: number, wasRetained: boolean): WatchBoundsUpdate | null {
  const { pid: givenPid, status, retained, bbox: givenBox } = asObject(parseJson(line)) ?? {}
  // `retained` may go from false to true but not back, as a helper that let go of the element
  // could be reporting another one.
  if (givenPid !== pid || typeof retained !== 'boolean' || (wasRetained && !retained)) return null
  if (status === 'hidden') return { pid, status, retained }
  const bbox = validFrame(givenBox)
  return status === 'matched' && bbox && retained ? { pid, status, retained, bbox } : null
}

function spawnWatch({ os, axBinaryPath, trackHelperChild }: TargetWatchDeps): ChildProcess | null {
  const helper = axBinaryPath()
  if (!helper) return null
  try {
    const child = os.spawn(helper, ['watchbounds'], { stdio: ['pipe', 'pipe', 'ignore'] })
    trackHelperChild(child, 'watchbounds')
    return child
  } catch {
    return null
  }
}

/**
 * Has the native helper hold an element of another app and report its bounds. Any irregularity ends the watch with
 * one "unavailable" update. Returns null when it can't start.
 */
export function startTargetWatch(
  deps: TargetWatchDeps,
  request: WatchBoundsRequest,
  onUpdate: (update: WatchBoundsUpdate) => void,
): { stop(): void } | null {
  // The process is spawned last, after the platform, the permission and the request have passed.
  const child = deps.os.name === 'darwin' && axControlAllowed() && isValidRequest(request) && spawnWatch(deps)
  if (!child) return null
  const { pid } = request
  let [isOver, retained, heardAt, buffer] = [false, false, Date.now(), '']

  const watchdog = setInterval(() => {
    if (!axControlAllowed() || Date.now() - heardAt > SILENCE_MAX_MS) fail()
  }, WATCHDOG_MS).unref()

  const stop = () => {
    if (isOver) return
    // Set before the kill, so that the `close` event it causes finds the watch over and sends no
    // update.
    isOver = true
    clearInterval(watchdog)
    child.kill()
  }

  function fail(): void {
    if (isOver) return
    // Stops before reporting, so a callback that calls `stop` itself does nothing more.
    stop()
    onUpdate({ pid, status: 'unavailable', retained })
  }

  child.on('error', fail).on('close', fail)
  child.stdin?.on('error', fail).end(JSON.stringify(request))
  child.stdout?.setEncoding('utf8').on('data', (chunk: string) => {
    buffer += chunk
    if (!axControlAllowed() || buffer.length > BUFFER_MAX) return fail()
    const lines = buffer.split('\n')
    // The last piece has no newline yet and waits for the next chunk: "a\nb" handles "a" and keeps
    // "b".
    buffer = lines.pop()!
    for (const line of lines) {
      // `onUpdate` may stop the watch in the middle of a chunk. The remaining lines are then
      // dropped, as `fail` does nothing once the watch is over.
      const update = !isOver && parseUpdate(line, pid, retained)
      if (!update) return fail()
      retained = update.retained
      heardAt = Date.now()
      onUpdate(update)
    }
  })
  return { stop }
}
