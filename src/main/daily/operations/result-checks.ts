/*
 * Tells the windows whether the user is away behind a lock or in a meeting, and which results were
 * already mentioned. A mark that changes the store is followed by a push of the whole list.
 */
import type { QuietState } from '../../../shared/ipc/audio.ts'
import { RESULT_CHECKS_IPC } from '../../../shared/ipc/daily.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { asObject } from '../../../shared/util/json.ts'
import { listOf } from '../../../shared/util/present.ts'
import { emitToWindows, type WindowTarget } from '../../ipc/domain-events.ts'
import type { Handle } from '../ipc.ts'

export interface ResultCheckDeps {
  /** Does not reject. */
  meeting(options: { selfMicOpen?: boolean }): Promise<QuietState>
  isLocked(): boolean
  /** The results that the user has been asked to check. */
  store: {
    mentioned(): Promise<string[]>
    /** Resolves to whether anything changed. */
    mark(ids: readonly string[], mentioned: boolean): Promise<boolean>
  }
  windows(): Iterable<WindowTarget>
}

export function registerResultCheckIpc(handle: Handle, deps: ResultCheckDeps): void {
  const { store } = deps
  handle(RESULT_CHECKS_IPC.quiet, async (_event, options) => {
    // The lock comes first, so a locked state is answered without asking about a meeting.
    if (deps.isLocked()) return { locked: true, inMeeting: false, reasons: [] }
    const selfMicOpen = asObject(options)?.selfMicOpen
    const { quiet, reasons } = await deps.meeting(typeof selfMicOpen === 'boolean' ? { selfMicOpen } : {})
    return { locked: false, inMeeting: quiet, reasons }
  })
  handle(RESULT_CHECKS_IPC.mentioned, () => store.mentioned())
  handle(RESULT_CHECKS_IPC.mark, async (_event, ids, mentioned) => {
    const texts = listOf(ids).filter((id) => typeof id === 'string')
    // A flag that is no boolean ends here before the store is touched, and a mark that changed
    // nothing causes no push.
    if (typeof mentioned !== 'boolean' || !(await store.mark(texts, mentioned))) return false
    // Read again after the mark, so that windows get the stored list and not just this call's ids.
    emitToWindows(deps.windows(), IPC_DOMAIN.background, RESULT_CHECKS_IPC.changed, await store.mentioned())
    return true
  })
}
