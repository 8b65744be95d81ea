/*
 * Exposes the timeline store as operations of the memory domain. Arguments arrive untyped, so each
 * handler converts them before it calls the store. The two lookups of a state by time and of the
 * last task's end are registered for NO_PAGE, the others for TASK_PAGES.
 */
import type { MessageEndpoint } from '../../../../platform/messages.ts'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import { asObject } from '../../../../shared/util/json.ts'
import { registerDomainOp } from '../../../ipc/domain-channels.ts'
import { NO_PAGE, TASK_PAGES } from '../../../ipc/own-pages.ts'
import { stateAt } from './recall.ts'
import type { ScreenTimelineStore } from './store.ts'

const fromTask = { callers: TASK_PAGES }

export function registerTimelineOps(messages: MessageEndpoint, store: ScreenTimelineStore): void {
  const { memory } = IPC_DOMAIN
  // Sent along with the lookups, so that a caller can tell a timeline that is off from one without
  // a result.
  const status = () => ({ enabled: store.enabled(), now: Date.now() })

  registerDomainOp(messages, memory, 'jarn:screenTimeline:configure', fromTask, (_event, options) =>
    store.configure(asObject(options) ?? {}),
  )
  registerDomainOp(messages, memory, 'jarn:screenTimeline:thumbnail', fromTask, (_event, id) => {
    // A missing id becomes an empty string instead of the text "undefined".
    const image = store.thumbnail(String(id ?? ''))
    return image ? ({ ok: true, image, mediaType: 'image/jpeg' } as const) : ({ ok: false } as const)
  })
  registerDomainOp(messages, memory, 'jarn:screenTimeline:stateAt', { callers: NO_PAGE }, (_event, time) => ({
    ...status(),
    entry: stateAt(store.list(), Number(time)),
  }))
  registerDomainOp(messages, memory, 'jarn:screenTimeline:lastTaskEnd', { callers: NO_PAGE }, () => ({
    ...status(),
    ...store.lastTaskEnd(),
  }))
  registerDomainOp(messages, memory, 'jarn:screenTimeline:taskStart', fromTask, (_event, id) => ({
    ...status(),
    ...store.taskStart(String(id ?? '')),
  }))
  // Any kind other than 'end' is recorded as a start.
  registerDomainOp(messages, memory, 'jarn:screenTimeline:mark', fromTask, (_event, kind, id) =>
    store.mark(kind === 'end' ? 'end' : 'start', String(id ?? '')),
  )
  registerDomainOp(messages, memory, 'jarn:screenTimeline:clear', fromTask, () => {
    store.clear()
    return { ok: true } as const
  })
}
