import type { AppWindow } from '../../../../platform/windows.ts'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import { cutValue } from '../../../../shared/util/cut-text.ts'
import { parseJson } from '../../../../shared/util/json.ts'
import { emitDomainEvent } from '../../../ipc/domain-events.ts'
import { type DebugRoutes, pageOf, readFields, refuse } from '../route.ts'

const ASK_MAX = 500

/** Events for the character window. A reply says that the event was sent, not what became of it. */
export function characterRoutes(getCharacterWindow: () => AppWindow | null): DebugRoutes {
  return {
    'POST /ask'(body) {
      const fields = readFields(body)
      const text = cutValue(fields.text, ASK_MAX)
      const heard = cutValue(fields.heard, ASK_MAX) || undefined
      if (!text) return refuse(400, 'no text')
      const page = pageOf(getCharacterWindow())
      if (!page) return refuse(503, 'no window')
      emitDomainEvent(page, IPC_DOMAIN.loop, 'jarn:debug:ask', text, heard)
      return { body: { ok: true, text, heard } }
    },

    'POST /annotate'(body) {
      const payload = parseJson(body)
      if (payload === undefined) return refuse(400, 'bad json')
      const page = pageOf(getCharacterWindow())
      if (!page) return refuse(503, 'no window')
      emitDomainEvent(page, IPC_DOMAIN.overlay, 'jarn:debug:annotate', payload)
      return { body: { ok: true } }
    },
  }
}
