import type { AppWindow } from '../../../../platform/windows.ts'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import type { IslandState } from '../../../../shared/island/state.ts'
import { cutValue } from '../../../../shared/util/cut-text.ts'
import { asObject, numberOr, parseJson } from '../../../../shared/util/json.ts'
import { emitDomainEvent } from '../../../ipc/domain-events.ts'
import type { Surfaces } from '../../../surfaces/install.ts'
import { unlessDestroyed } from '../../../surfaces/unless-destroyed.ts'
import { type DebugRoutes, readFields, refuse } from '../route.ts'

const MODE_MAX = 20
const TEXT_MAX = 200
/** The island has resized by then. */
const PARK_LOG_DELAY_MS = 200
const NO_ISLAND = refuse(503, 'no island window')
const UNKNOWN_MODE = refuse(
  400,
  'mode must be ready|panel (the resting surface) | working | thinking | answering | listening | review',
)

const RESTING: IslandState = {
  active: false,
  thinking: false,
  listening: false,
  review: false,
  task: '',
  intent: '',
  transcript: '',
  realtime: null,
}

const ANSWERING_LINE: IslandState['realtime'] = {
  status: 'live',
  muted: false,
  error: '',
  userPartial: '',
  turns: [],
  sessionId: null,
  ambient: true,
  capturing: false,
  pttTurnOpen: false,
  answering: true,
  notice: '',
  handsFree: false,
  micLive: false,
}

/** Every patch starts from the resting one, so that it clears what an earlier one set. */
function parkPatch(mode: string, task: string, intent: string): IslandState | undefined {
  switch (mode) {
    case 'ready':
    case 'panel':
      return RESTING
    case 'thinking':
      return { ...RESTING, thinking: true }
    case 'answering':
      return { ...RESTING, realtime: ANSWERING_LINE }
    case 'listening':
    case 'review':
      return {
        ...RESTING,
        listening: true,
        review: mode === 'review',
        transcript: task || 'open my coding workspace',
      }
    case 'working':
      return {
        ...RESTING,
        active: true,
        thinking: !intent,
        task: task || 'Testing the working strip',
        intent: intent || 'Opening Chrome and finding the pricing page',
        intentApp: { kind: 'app', name: 'Google Chrome' },
      }
    default:
      return undefined
  }
}

type Island = Pick<
  Surfaces,
  'getIslandWindow' | 'getIslandMode' | 'showIsland' | 'updateIsland' | 'setSimulatedNotchInsets'
>

/** Puts the island into a given view, to be looked at or pictured. */
export function islandRoutes(island: Island): DebugRoutes {
  const liveWindow = () => unlessDestroyed(island.getIslandWindow())

  function logPark(window: AppWindow, parked: string): void {
    if (window.isDestroyed()) return
    const { x, y, width, height } = window.bounds()
    console.log(
      `[jarn-debug-notch] parked=${parked} mode=${island.getIslandMode()} visible=${window.isVisible()} bounds=${x},${y} ${width}x${height}`,
    )
  }

  return {
    'POST /notch-park'(body) {
      const fields = readFields(body)
      const mode = cutValue(fields.mode, MODE_MAX)
      island.showIsland({ reason: 'debug', force: true })
      const window = liveWindow()
      if (!window) return NO_ISLAND
      emitDomainEvent(window, IPC_DOMAIN.island, 'island:expand')
      setTimeout(logPark, PARK_LOG_DELAY_MS, window, mode)
      const patch = parkPatch(mode, cutValue(fields.task, TEXT_MAX), cutValue(fields.intent, TEXT_MAX))
      if (!patch) return UNKNOWN_MODE
      island.updateIsland(patch)
      return { body: { ok: true, mode } }
    },

    'POST /notch-insets'(body) {
      const fields = readFields(body)
      const [top, halfWidth] = [fields.top, fields.halfWidth].map((value) => numberOr(value, undefined))
      const simulated = fields.clear !== true && (top ?? halfWidth) !== undefined
      const window = liveWindow()
      if (!window) return NO_ISLAND
      const insets = island.setSimulatedNotchInsets(
        simulated ? { top: top ?? 0, halfWidth: halfWidth ?? 0 } : null,
      )
      return { body: { ok: true, simulated, insets, bounds: window.bounds() } }
    },

    'POST /island-state'(body) {
      const patch = asObject(parseJson(body))
      if (!patch) return refuse(400, 'body must be a JSON object')
      if (!liveWindow()) return NO_ISLAND
      island.updateIsland(patch)
      return { body: { ok: true, keys: Object.keys(patch) } }
    },
  }
}
