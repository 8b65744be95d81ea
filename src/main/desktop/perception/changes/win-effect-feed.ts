import type { Frame } from '../../../../shared/desktop/frame.ts'
import type { EffectChange, EffectFeed } from '../../../../shared/effect-wait/wait.ts'
import { asObject, type JsonObject, numberOr, textOr } from '../../../../shared/util/json.ts'
import { createListeners } from '../../../../shared/util/listeners.ts'
import { type DirtyRect, isDirtyRect } from '../geometry.ts'
import { ChangeLog } from './change-log.ts'
import { type TakeoverFeed, TakeoverLog } from './takeover.ts'
import { createWatchProcess, type WatchProcessDeps } from './watch-process.ts'

const WIN_WATCH_FPS = 20
const WIN_LIVENESS_MS = 3000
const CHANGES_KEPT = 256
const GATE_MIN_SIDE_DIP = 6
const GATE_MIN_AREA_FRACTION = 0.0002
const WIN_WAKE_QUIET_MS = 120
const WIN_NO_EFFECT_MS = 300
const EVERY_SCREEN: DirtyRect = [-1e7, -1e7, 2e7, 2e7]

interface WinEffectFeedDeps extends WatchProcessDeps {
  /** The handles of Jarn's windows whose painting is not a change, in decimal digits. */
  paintHosts?(): string[]
}

/** One run of the helper, from its ready line on. */
interface Watch {
  /** Absent while the pixel source is down. */
  pixels: ChangeLog | undefined
  axUp: boolean
  takeovers: TakeoverLog
}

const log = (line: string) => console.log(`[jarn-desktop] win-effect-feed: ${line}`)

/** Windows reports changes later and in bursts, so a wait after an action needs longer times. */
export function windowsWakeRequest(raw: unknown): unknown {
  const request = asObject(raw)
  if (request?.kind !== 'post-action') return raw
  const atLeast = (key: string, least: number) =>
    Number.isFinite(request[key]) && { [key]: Math.max(least, Number(request[key])) }
  return { ...request, ...atLeast('quietMs', WIN_WAKE_QUIET_MS), ...atLeast('floorMs', WIN_NO_EFFECT_MS) }
}

/** A caret or a spinner is too small to count. A line without rectangles is a change of unknown extent. */
function pixelChangeCounts(dirty: DirtyRect[], monitor: DirtyRect | undefined): boolean {
  const large = dirty.filter(([, , w, h]) => Math.min(w, h) >= GATE_MIN_SIDE_DIP)
  const area = large.reduce((sum, [, , w, h]) => sum + w * h, 0)
  return (
    dirty.length === 0 ||
    (area > 0 && area >= GATE_MIN_AREA_FRACTION * (monitor ? monitor[2] * monitor[3] : 0))
  )
}

function noteTakeover(takeovers: TakeoverLog, at: number, line: JsonObject): void {
  const pid = numberOr(line.pid, 0)
  if (line.event === 'foreground' && pid > 0)
    takeovers.push({ at, kind: 'front', pid, owned: line.owned === true })
  if (line.event === 'window-opened' && line.ctl === 'window')
    takeovers.push({
      at,
      kind: 'window',
      pid,
      ctl: 'window',
      modal: line.modal === true,
      top: line.top === true,
    })
}

/** The screen's changes on Windows: for effect waits, for takeover waits, and as evidence of a stale target. */
export function createWinEffectFeed(deps: WinEffectFeedDeps) {
  const listeners = createListeners<[]>('[jarn-desktop] win-effect-feed')
  const changes: EffectChange[] = []
  let watch: Watch | undefined
  let lastLineAt = 0
  let sentHosts = ''

  const bothUp = () => !!watch?.pixels && watch.axUp
  const isLive = () => Date.now() - lastLineAt <= WIN_LIVENESS_MS

  function record(at: number, source: EffectChange['source'], { scope }: JsonObject): true {
    if (
      changes.push({ at, source, displayId: 0, scope: scope === 'display' ? scope : 'front' }) > CHANGES_KEPT
    )
      changes.shift()
    return true
  }

  function applySource(current: Watch, { source, status, reason }: JsonObject): boolean {
    const [wereUp, up] = [bothUp(), status === 'available']
    if (source === 'pixels') current.pixels = up ? (current.pixels ?? new ChangeLog(Date.now())) : undefined
    else if (source === 'ax') current.axUp = up
    else return false
    if (!up) log(`${source} source unavailable (${textOr(reason, 'unknown').slice(0, 80)})`)
    return wereUp !== bothUp()
  }

  /** Returns whether the waits should judge again. */
  function apply(line: JsonObject): boolean {
    lastLineAt = Date.now()
    const at = numberOr(line.t, lastLineAt)
    if (line.ready === true) {
      const pixels = line.pixels === false ? undefined : new ChangeLog(lastLineAt)
      watch = { pixels, axUp: line.ax !== false, takeovers: new TakeoverLog() }
      noteTakeover(watch.takeovers, at, { event: 'foreground', pid: line.pid })
      return true
    }
    if (!watch || at !== line.t) return false
    if (line.status === 'available' || line.status === 'unavailable') return applySource(watch, line)
    if (line.status === 'ax') {
      noteTakeover(watch.takeovers, at, line)
      return record(at, 'ax', line)
    }
    if (line.status !== 'complete') return false
    const dirty = Array.isArray(line.dirty) ? line.dirty.filter(isDirtyRect) : []
    const monitor = isDirtyRect(line.mon) ? line.mon : undefined
    watch.pixels?.push({ at, dirty: dirty.length > 0 ? dirty : [monitor ?? EVERY_SCREEN] })
    return pixelChangeCounts(dirty, monitor) && record(at, 'pixels', line)
  }

  const helper = createWatchProcess(deps, {
    label: 'win-watch',
    fps: WIN_WATCH_FPS,
    log,
    fallback: 'the thumbnail poll stays',
    inUse: () => listeners.size > 0,
    onLines(lines) {
      if (lines.map(apply).includes(true)) listeners.emit()
    },
    onGap() {
      if (watch?.pixels) watch.pixels = new ChangeLog(Date.now())
    },
    onGone() {
      watch = undefined
      sentHosts = ''
      listeners.emit()
    },
  })

  function start(): boolean {
    if (!helper.start()) return false
    const paintHosts = (deps.paintHosts?.() ?? []).filter((id) => /^\d+$/.test(id)).sort()
    const hosts = JSON.stringify(paintHosts)
    if (hosts !== sentHosts) helper.write({ paintHosts })
    sentHosts = hosts
    return true
  }

  /** A wait that is told of the helper's end must not start it again. */
  const judging = (ready: () => boolean) => () =>
    (listeners.size > 0 && !helper.isRunning() ? false : start()) && isLive() && ready()

  const effects: EffectFeed = {
    available: judging(bothUp),
    changesSince: (after) => changes.filter(({ at }) => at >= after),
    onChange: listeners.add,
  }
  const takeovers: TakeoverFeed = {
    available: judging(() => watch?.axUp === true),
    facts: () => watch?.takeovers.all() ?? [],
    onChange: listeners.add,
  }

  return {
    effects,
    takeovers,
    keepWatching: () => void start(),
    stop: helper.stop,

    release(reason: string): void {
      if (helper.isRunning()) log(`stopping the helper (${reason})`)
      helper.stop()
    },

    /** Null when the feed can't tell. Never starts the helper. */
    rectsSince(after: number, region: Frame): DirtyRect[] | null {
      if (!deps.screenCaptureAllowed() || !watch?.pixels || !isLive()) return null
      helper.touch()
      return watch.pixels.rectsSince(after, region)
    },
  }
}
