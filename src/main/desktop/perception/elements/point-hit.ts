import type { Frame } from '../../../../shared/desktop/frame.ts'
import { asObject, numberOr, parseJson, textOr } from '../../../../shared/util/json.ts'
import { objectsOf } from '../../../../shared/util/present.ts'

/** The element that is under a point now. */
export interface PointHit {
  role: string
  label: string
  tag?: string
  pid?: number
  frame?: Frame
  window?: { id: number; pid?: number }
  /** The elements around it, the innermost first. */
  around?: { tag: string; label: string }[]
}

function windowOf(value: unknown): PointHit['window'] {
  const window = asObject(value)
  if (!window) return undefined
  const pid = numberOr(window.pid, undefined)
  return { id: numberOr(window.id, 0), ...(pid !== undefined && { pid }) }
}

/** Parses the output of the helper's "hittest"; null when it holds no answer. */
export function parsePointHit(stdout: string): PointHit | null {
  const reply = asObject(parseJson(stdout))
  if (reply?.ok !== true) return null
  const { x, y, w, h } = reply as unknown as Frame
  const tag = textOr(reply.tag, '')
  const pid = numberOr(reply.pid, undefined)
  const window = windowOf(reply.window)
  const around = objectsOf(reply.around).map((each) => ({
    tag: textOr(each.tag, ''),
    label: textOr(each.label, ''),
  }))
  return {
    role: textOr(reply.role, ''),
    label: textOr(reply.label, ''),
    ...(tag && { tag }),
    ...(pid !== undefined && { pid }),
    ...([x, y, w, h].every(Number.isFinite) && { frame: { x, y, w, h } }),
    ...(window && { window }),
    ...(around.length > 0 && { around }),
  }
}
