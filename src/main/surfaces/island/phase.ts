export type IslandPhase = 'idle' | 'listening' | 'working' | 'question' | 'answer' | 'setup' | 'panel'

interface PointerFacts {
  /** The pointer is inside the area that the island asked for. */
  overIsland: boolean
  /** The pointer is in the window's transparent margin. */
  inGutter: boolean
  hoveringPill: boolean
  /** Jarn's own synthesized input is in flight and must reach the app below. */
  standDown: boolean
}

interface SizeOverrides {
  widthOverride?: number | undefined
  heightOverride?: number | undefined
}

export interface IslandPhaseState extends PointerFacts, SizeOverrides {
  phase: IslandPhase
  activeAskId: string | null
  visible: boolean
  expanded: boolean
  interactive: boolean
  focusable: boolean
}

interface Transition extends SizeOverrides {
  type: 'transition'
  phase: IslandPhase
  askId?: string | null
  expanded?: boolean | undefined
  forceSetupExit?: boolean
}

export type IslandPhaseEvent =
  | { type: 'reset_to_idle' }
  | { type: 'hide' }
  | { type: 'show'; phase?: IslandPhase }
  | ({ type: 'pointer' } & PointerFacts)
  | Transition

export type IslandEffect =
  | ({ type: 'update_bounds'; phase: IslandPhase } & SizeOverrides)
  | { type: 'set_interactive'; interactive: boolean }
  | { type: 'set_focusable'; focusable: boolean; focus: boolean }
  | { type: 'set_visible'; visible: boolean }

/** A refused event returns the same state record and no effects. */
interface Reduction {
  state: IslandPhaseState
  effects: IslandEffect[]
}

const MODE_PHASES = new Map<string, IslandPhase>([
  ['listening', 'listening'],
  ['realtime', 'listening'],
  ['working', 'working'],
  ['question', 'question'],
  ['answer', 'answer'],
  ['permission', 'setup'],
  ['panel', 'panel'],
  ['history', 'panel'],
  ['agents', 'panel'],
  ['connectors', 'panel'],
])

export const islandModeToPhase = (mode: string): IslandPhase => MODE_PHASES.get(mode) ?? 'idle'

export const initialIslandPhaseState = (): IslandPhaseState => ({
  phase: 'idle',
  activeAskId: null,
  visible: false,
  expanded: false,
  interactive: false,
  focusable: false,
  overIsland: false,
  inGutter: false,
  hoveringPill: false,
  standDown: false,
})

const computeInteractive = (phase: IslandPhase, pointer: PointerFacts): boolean =>
  phase !== 'idle' && !pointer.standDown && !pointer.inGutter && (pointer.overIsland || pointer.hoveringPill)

/** The strips never hold the keyboard, so that what Jarn types reaches the user's app. */
const isFocusablePhase = (phase: IslandPhase): boolean =>
  phase === 'question' || phase === 'answer' || phase === 'setup' || phase === 'panel'

function resetToIdle(state: IslandPhaseState): Reduction {
  const { phase, activeAskId, visible, expanded, interactive, focusable } = state
  if (phase === 'idle' && !activeAskId && !visible && !expanded && !interactive && !focusable) {
    return { state, effects: [] }
  }
  const effects: IslandEffect[] = []
  if (focusable) effects.push({ type: 'set_focusable', focusable: false, focus: false })
  if (interactive) effects.push({ type: 'set_interactive', interactive: false })
  if (visible) effects.push({ type: 'set_visible', visible: false })
  const { overIsland, inGutter, hoveringPill, standDown } = state
  return { state: { ...initialIslandPhaseState(), overIsland, inGutter, hoveringPill, standDown }, effects }
}

function show(state: IslandPhaseState, wanted?: IslandPhase): Reduction {
  const phase = wanted ?? (state.phase === 'idle' ? 'panel' : state.phase)
  if (state.visible) return transition(state, { type: 'transition', phase })
  const next = transition({ ...state, visible: true }, { type: 'transition', phase })
  return { state: next.state, effects: [{ type: 'set_visible', visible: true }, ...next.effects] }
}

function movePointer(state: IslandPhaseState, facts: PointerFacts): Reduction {
  const { overIsland, inGutter, hoveringPill, standDown } = facts
  const interactive = computeInteractive(state.phase, facts)
  const change = { overIsland, inGutter, hoveringPill, standDown, interactive }
  const keys = Object.keys(change) as (keyof typeof change)[]
  if (keys.every((key) => state[key] === change[key])) return { state, effects: [] }
  return {
    state: { ...state, ...change },
    effects: interactive === state.interactive ? [] : [{ type: 'set_interactive', interactive }],
  }
}

function transition(state: IslandPhaseState, event: Transition): Reduction {
  const { phase } = event
  if (state.phase === 'setup' && phase === 'working' && !event.forceSetupExit) return { state, effects: [] }
  const samePhase = phase === state.phase
  const resting = phase === 'panel' || phase === 'idle'
  const widthOverride = event.widthOverride ?? (samePhase ? state.widthOverride : undefined)
  const heightOverride = event.heightOverride ?? (samePhase ? state.heightOverride : undefined)
  const focusable = isFocusablePhase(phase)
  const interactive = computeInteractive(phase, state)
  const keptAskId = resting || phase === 'setup' ? null : state.activeAskId
  return {
    state: {
      ...state,
      phase,
      widthOverride,
      heightOverride,
      focusable,
      interactive,
      expanded: event.expanded ?? (samePhase ? state.expanded : !resting),
      activeAskId: event.askId === undefined ? keptAskId : event.askId,
      visible: phase === 'idle' ? state.visible : true,
    },
    effects: [
      { type: 'update_bounds', phase, widthOverride, heightOverride },
      { type: 'set_interactive', interactive },
      { type: 'set_focusable', focusable, focus: phase === 'question' || phase === 'setup' },
    ],
  }
}

/** Returns the next state and the window effects, in the order in which they must be applied. */
export function reduceIslandPhase(state: IslandPhaseState, event: IslandPhaseEvent): Reduction {
  switch (event.type) {
    case 'reset_to_idle':
    case 'hide':
      return resetToIdle(state)
    case 'show':
      return show(state, event.phase)
    case 'pointer':
      return movePointer(state, event)
    case 'transition':
      return transition(state, event)
  }
}
