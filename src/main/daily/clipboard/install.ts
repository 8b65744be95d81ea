import { z } from 'zod'
import type { Platform } from '../../../platform/platform.ts'
import { CLIPBOARD_CATEGORIES } from '../../../shared/daily/clipboard.ts'
import { DAILY_IPC } from '../../../shared/ipc/daily.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import type { Helper } from '../../desktop/helper/install.ts'
import { nativePasteboardBridge } from '../../desktop/input/pasteboard-bridge.ts'
import { writeClipboardForUser } from '../../desktop/input/user-copy.ts'
import { createDomainIpcShim } from '../../ipc/domain-channels.ts'
import { emitDomainEvent } from '../../ipc/domain-events.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import { axControlAllowed } from '../../storage/privacy-gate.ts'
import type { Surfaces } from '../../surfaces/install.ts'
import { createClipboardHistory } from './history.ts'
import { createClipboardWatch } from './watch.ts'
import { windowsClipboardState } from './windows-state.ts'

const QUERY_MAX = 200

const ID = z.string().max(100)
const FILTER = z.object({
  query: z
    .string()
    .transform((query) => query.slice(0, QUERY_MAX))
    .optional()
    .catch(undefined),
  category: z
    .enum(['all', 'pinned', ...CLIPBOARD_CATEGORIES])
    .optional()
    .catch(undefined),
})

interface ClipboardHistoryDeps {
  platform: Pick<Platform, 'clipboard' | 'messages' | 'os' | 'power'>
  lifecycle: Pick<Lifecycle, 'keep' | 'onStart' | 'onCleanUp' | 'onAccountChange'>
  surfaces: Pick<Surfaces, 'getIslandWindow'>
  helper: Pick<Helper, 'getMacDaemonStack'>
}

/** Remembers what the user copies until Jarn quits, the account changes or the user erases Jarn's memory. */
export function installClipboardHistory(deps: ClipboardHistoryDeps): void {
  const { platform, lifecycle, surfaces, helper } = deps
  const { clipboard, messages, os, power } = platform
  const { background } = IPC_DOMAIN
  const history = createClipboardHistory({
    write: (text) => writeClipboardForUser(text, clipboard),
    onChange: (items) =>
      emitDomainEvent(surfaces.getIslandWindow(), background, DAILY_IPC.clipboardChangedEvent, [...items]),
  })
  const macState = nativePasteboardBridge({
    os,
    axControlAllowed,
    macBackend: () => helper.getMacDaemonStack().backend,
    // A process for each look would cost far more than the history is worth.
    runHelperOnce: () => Promise.reject(new Error('The clipboard is watched through the daemon only.')),
  })
  const watch = createClipboardWatch({
    clipboard,
    power,
    isAllowed: axControlAllowed,
    onCopy: history.add,
    bridge: os.name === 'win32' ? windowsClipboardState(clipboard) : macState,
  })

  lifecycle.onStart('clipboard history', () => {
    const { handle } = createDomainIpcShim(messages, background)
    const callers = ['island'] as const
    handle(
      DAILY_IPC.clipboardList,
      { callers, args: [FILTER.optional().catch(undefined)] },
      (_event, filter) => history.list(filter),
    )
    handle(DAILY_IPC.clipboardPin, { callers, args: [ID, z.boolean()] }, (_event, id, pinned) =>
      history.pin(id, pinned),
    )
    handle(DAILY_IPC.clipboardCopy, { callers, args: [ID] }, (_event, id) => history.copyBack(id))
    handle(DAILY_IPC.clipboardRemove, { callers, args: [ID] }, (_event, id) => history.remove(id))
    handle(DAILY_IPC.clipboardClear, { callers }, () => history.clear())
    watch.start()
  })
  lifecycle.keep('clipboard', { memory: history.forget })
  lifecycle.onAccountChange('clipboard', (signedIn) => {
    if (!signedIn) history.forget()
  })
  lifecycle.onCleanUp('will-quit', 'clipboard history', () => {
    watch.stop()
    history.forget()
  })
}
