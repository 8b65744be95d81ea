import type { IslandMode } from '../../../shared/island/sizes.ts'
import type { Box } from './sizes.ts'

export interface MorphBox extends Box {
  /** How far the box's centre lies right of the pill's centre. */
  dx?: number
}

type Rect = Pick<DOMRect, 'left' | 'width' | 'height'>

/** Returns the panel slab's box relative to the pill, or the fallback while the pill is being scaled. */
export function slabMorphFrom(
  pill: Rect | undefined,
  slab: Rect | undefined,
  pillLayoutW: number,
  fallback: MorphBox,
): MorphBox {
  if (!pill || !slab || !(pill.width > 0 && slab.width > 0 && slab.height > 0)) return fallback
  if (Math.abs(pill.width - pillLayoutW) > 1) return fallback
  return {
    w: Math.round(slab.width),
    h: Math.round(slab.height),
    dx: Math.round(slab.left + slab.width / 2 - (pill.left + pill.width / 2)),
  }
}

/** A switch this soon after another one replaces the arriving view and keeps the leaving one. */
const COALESCE_MS = 80
/** A panel that was on screen for less than this was not seen. */
const UNSEEN_MS = 120

export interface SwitchInputs {
  previous: IslandMode
  next: IslandMode
  /** The mode whose view is still leaving. */
  exitMode: IslandMode | undefined
  revealed: boolean
  msSinceReveal: number
  msSinceSwitch: number
}

type SwitchKind = 'reveal' | 'return' | 'coalesce' | 'midflight' | 'plain'

function switchKind({ revealed, exitMode, next, msSinceSwitch }: SwitchInputs): SwitchKind {
  if (!revealed) return 'reveal'
  if (!exitMode) return 'plain'
  if (exitMode === next) return 'return'
  return msSinceSwitch < COALESCE_MS ? 'coalesce' : 'midflight'
}

const STRIPS: IslandMode[] = ['listening', 'realtime', 'working']

/** Strips share their frame, so only their content changes. */
const inPlaceSwitch = (from: IslandMode, to: IslandMode) => STRIPS.includes(from) && STRIPS.includes(to)

const unseenPanelSwitch = ({ previous, msSinceReveal }: SwitchInputs) =>
  previous === 'panel' && msSinceReveal < UNSEEN_MS

/** Returns the mode whose view fades out during a switch; undefined when the new view just replaces it. */
export function leavingModeOf(inputs: SwitchInputs): IslandMode | undefined {
  const kind = switchKind(inputs)
  if (kind === 'reveal' || kind === 'return') return undefined
  if (inPlaceSwitch(inputs.previous, inputs.next) || unseenPanelSwitch(inputs)) return undefined
  return kind === 'coalesce' ? inputs.exitMode : inputs.previous
}
