/*
 * Opens the sketch window on a topic, or closes it when `hide` is exactly true. A missing or empty
 * topic becomes 'table', and the reply repeats the topic even when the window was closed.
 */
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { textOr } from '../../../../shared/util/json.ts'
import type { Surfaces } from '../../../surfaces/install.ts'
import { type DebugRoute, readFields } from '../route.ts'

const TOPIC_MAX = 60

export function sketchRoute(sketch: Pick<Surfaces, 'openSketchWindow' | 'closeSketchWindow'>): DebugRoute {
  return (body) => {
    const fields = readFields(body)
    const topic = cutCharsSafe(textOr(fields.topic, ''), TOPIC_MAX) || 'table'
    const hide = fields.hide === true
    if (hide) sketch.closeSketchWindow()
    else sketch.openSketchWindow(topic)
    return { body: { ok: true, topic, hide } }
  }
}
