import type { Frame, Point } from '../desktop/frame.ts'
import { trimmedText } from '../util/cut-text.ts'
import { asObject, type JsonObject, numberOr } from '../util/json.ts'
import { listOf, objectsOf, presentFields } from '../util/present.ts'
import { ANNOTATION_SHAPE_KINDS, type SceneMark } from './scene/types.ts'

const BEATS_MAX = 40

/** With "screenshot", points are fractions of the last screenshot. Without it they are on the screen. */
export type BeatSpace = 'screenshot' | undefined

type BeatMark = Pick<SceneMark, 'id' | 'kind' | 'points' | 'filled'> &
  Partial<Pick<SceneMark, 'groupId' | 'label' | 'ink'>> & { space?: BeatSpace }

export interface NamedVisual {
  /** "target" also rests the pointer beside the control. */
  kind: 'highlight' | 'target'
  text: string
  region?: Frame
  explanation?: string
}

export type BeatVisual =
  | { kind: 'shape'; mark: BeatMark; revealMs?: number }
  | { kind: 'point'; at: Point; displayId?: number; space?: BeatSpace }
  | NamedVisual

/** One step of a drawn explanation. */
export interface WireBeat {
  id: string
  speech?: string
  /** Said instead when the visual did not show. */
  speechWithoutVisual?: string
  visual: BeatVisual | null
  /** How long after the visual the line starts. */
  speechOffsetMs?: number
  afterVisualDelayMs?: number
}

function pointOf(value: unknown): Point | null {
  const given = asObject(value)
  const [x, y] = [numberOr(given?.x, null), numberOr(given?.y, null)]
  return x === null || y === null ? null : { x, y }
}

function markOf(given: JsonObject, place: number, space: BeatSpace): BeatMark | null {
  const kind = ANNOTATION_SHAPE_KINDS.find((known) => known === given.kind)
  const points = listOf(given.points).map(pointOf)
  if (!kind || points.length < (kind === 'polygon' ? 3 : 2) || !points.every((point) => point !== null))
    return null
  return {
    id: trimmedText(given.id, 64) || `mark-${place}`,
    kind,
    points,
    filled: given.filled === true,
    ...presentFields({
      groupId: trimmedText(given.groupId, 64),
      label: trimmedText(given.label, 60),
      ink: trimmedText(given.ink, 9),
      space,
    }),
  }
}

function visualFromWire(value: unknown, place: number, space: BeatSpace): BeatVisual | null {
  const given = asObject(value) ?? {}
  const { kind } = given
  if (kind === 'shape') {
    const mark = markOf(asObject(given.mark) ?? {}, place, space)
    return mark && { kind, mark, revealMs: numberOr(given.revealMs, undefined) }
  }
  if (kind === 'point') {
    const at = pointOf(given.at)
    return at && { kind, at, space }
  }
  const text = trimmedText(given.text, 120)
  if ((kind !== 'highlight' && kind !== 'target') || !text) return null
  return { kind, text, explanation: trimmedText(given.explanation, 240) || undefined }
}

/** Reads the beats that a model wrote. A beat with an invalid visual, or with nothing to say or show, is dropped. */
export function parseBeats(wire: unknown, { space }: { space?: BeatSpace } = {}) {
  const entries = objectsOf(wire)
  const beats = entries.slice(0, BEATS_MAX).flatMap((given, place): WireBeat[] => {
    const visual = visualFromWire(given.visual, place, space)
    const speech = trimmedText(given.speech)
    if (!visual && (given.visual != null || !speech)) return []
    return [
      {
        id: trimmedText(given.id, 64) || `beat-${place}`,
        speech: speech || undefined,
        speechWithoutVisual: trimmedText(given.speechWithoutVisual) || undefined,
        visual,
        speechOffsetMs: numberOr(given.speechOffsetMs, undefined),
        afterVisualDelayMs: numberOr(given.afterVisualDelayMs, undefined),
      },
    ]
  })
  return { beats, dropped: entries.length - beats.length }
}
