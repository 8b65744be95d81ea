/*
 * Opens the sketch window on the requested topic, or closes it if `hide` is exactly true. A body
 * without usable fields still opens the window, on 'table', because both reads tolerate a missing
 * object.
 */
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import { asObject, parseJson, textOr } from '../../../shared/util/json.ts'
import type { Surfaces } from '../../surfaces/install.ts'
import type { DebugRoute } from './server.ts'

const TOPIC_MAX = 60

export function sketchRoute(sketch: Pick<Surfaces, 'openSketchWindow' | 'closeSketchWindow'>): DebugRoute {
  return (body) => {
    const fields = asObject(parseJson(body))
    const topic = cutCharsSafe(textOr(fields?.topic, ''), TOPIC_MAX) || 'table'
    const hide = fields?.hide === true
    if (hide) sketch.closeSketchWindow()
    else sketch.openSketchWindow(topic)
    return { body: { ok: true, topic, hide } }
  }
}
