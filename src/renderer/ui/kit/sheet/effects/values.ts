import { clamp } from '../../../../../shared/util/clamp.ts'

/** What the surroundings of a sheet follow. All are from 0 to 1. */
export interface EffectValues {
  /** How dark the surroundings are. */
  dim: number
  /** How far the sheet has come in. */
  progress: number
  /** How far it has grown from its smallest to its largest snap point. A sheet with only one grows from closed. */
  expand: number
}

export interface SnapLayout {
  /** The smallest comes first. */
  snapExtents: readonly number[]
  /** The largest snap point without a dim, or -1 when there is none. */
  undimmedIndex: number
}

/** Where a value lies between two others. Without a distance between them it steps from 0 to 1. */
const share = (value: number, from: number, to = from) =>
  to > from ? clamp((value - from) / (to - from), 0, 1) : Number(value > from)

const rounded = (value: number) => Math.round(value * 1e4) / 1e4

/** The dim grows on the way to the first snap point that has one. */
const dimAmount = (extent: number, { snapExtents, undimmedIndex }: SnapLayout) =>
  share(extent, snapExtents[undimmedIndex] ?? 0, snapExtents[undimmedIndex + 1])

export function valuesAt(extent: number, layout: SnapLayout): EffectValues {
  const [smallest = 1, ...larger] = layout.snapExtents
  return {
    dim: rounded(dimAmount(extent, layout)),
    progress: rounded(share(extent, 0, smallest)),
    expand: rounded(larger.length > 0 ? share(extent, smallest, larger.at(-1)) : share(extent, 0, smallest)),
  }
}
