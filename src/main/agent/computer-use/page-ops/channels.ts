/*
 * Binds the computer-use operations to IPC channels and states for each channel which pages may
 * call it. Requests that are records pass through `withRecord`, while single values and positional
 * arguments are handed on as they came. The action, accessibility and menu channels also pass
 * through `acting`, which lifts an old cancellation when no run is armed. The waits and the quick
 * transfer are created once per registration, so that a cancel channel reaches the same instance
 * that began the work.
 */
import type { MessageEvent } from '../../../../platform/messages.ts'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import { asObject } from '../../../../shared/util/json.ts'
import { createDomainIpcShim } from '../../../ipc/domain-channels.ts'
import { EVERY_PAGE, NO_PAGE, TASK_PAGES } from '../../../ipc/own-pages.ts'
import { handlePlainChannel } from '../../../ipc/plain-channels.ts'
import { axControlAllowed } from '../../../storage/privacy-gate.ts'
import type { ActTable } from '../executor/act-table.ts'
import type { Desktop } from '../executor/deps.ts'
import { createPerceptionWaits } from '../executor/observation/waits.ts'
import type { ShowWorkActivity } from '../executor/work-activity.ts'
import { axDigest, verifyTarget } from './coach-reads.ts'
import { handleOpenPlayground } from './playground.ts'
import { createQuickTransfer, UNAVAILABLE } from './quick-transfer.ts'

const { loop } = IPC_DOMAIN

/** Lets the character's and the island's pages observe the desktop and act on it. */
export function registerComputerChannels(
  desktop: Desktop,
  { act, forPages, checks }: ActTable,
  showActivity: ShowWorkActivity,
): void {
  const { messages, os } = desktop.platform
  const waits = createPerceptionWaits(desktop.perception, checks.focus)
  const transfer = createQuickTransfer({
    os,
    helper: desktop.helper,
    axControlAllowed,
    showActivity,
    showActionCompanion: desktop.overlay.showActionCompanion,
  })

  /** The handlers validate each field of the record. */
  const withRecord =
    <Request, Result>(handle: (request: Request) => Result) =>
    (_event: MessageEvent, given: unknown): Result =>
      handle((asObject(given) ?? {}) as Request)

  /** The stop of an earlier ask leaves input cancelled. Within a run, a stop holds. */
  const acting = <Request, Result>(handle: (request: Request) => Result) =>
    withRecord((request: Request) => {
      // This comes before the handler, so that a handler which takes the input's abort signal at
      // its start gets the one in force after the rearm.
      if (!checks.run.pin.armed()) desktop.input.rearmSynthInput()
      return handle(request)
    })

  // Only the literal `true` picks the thumbnail. With `{ thumbOnly: 1 }` or without the field, the
  // whole request goes to a turn, `textOnly` included.
  const turn = async (request: { thumbOnly?: boolean; textOnly?: boolean }) =>
    request.thumbOnly === true ? forPages.thumbnail() : act.computerTurn(request)
  const fromTask = { callers: TASK_PAGES }
  const fromCharacter = { callers: ['character'] } as const
  const fromNone = { callers: NO_PAGE }
  handlePlainChannel(messages, 'jarn:computerTurn', fromTask, withRecord(turn))
  handlePlainChannel(messages, 'jarn:execAction', fromTask, acting(act.execAction))
  handlePlainChannel(messages, 'jarn:axAction', fromNone, acting(act.axAction))
  handlePlainChannel(messages, 'jarn:taskFocusPin', fromNone, withRecord(act.taskFocusPin))
  handlePlainChannel(messages, 'jarn:restoreTaskWindow', fromNone, (_event, request) =>
    checks.taskFocus.handleRestoreTaskWindow(request),
  )
  handlePlainChannel(messages, 'jarn:activateApp', fromTask, withRecord(act.activateApp))
  handlePlainChannel(messages, 'jarn:menuPress', fromNone, acting(act.menuPress))
  // The payload of typing, keys and app names is a bare string. It goes on untouched, because
  // `withRecord` expects a record and would lose the text.
  handlePlainChannel(messages, 'jarn:input:type', fromTask, (_event, request) => forPages.inputType(request))
  handlePlainChannel(messages, 'jarn:input:key', fromTask, (_event, request) => forPages.inputKey(request))
  handlePlainChannel(messages, 'jarn:openApp', fromTask, (_event, request) => forPages.openApp(request))
  // The refusal is an empty string, so that a caller gets a string whether or not the clipboard
  // was read.
  handlePlainChannel(messages, 'jarn:readClipboard', { ...fromCharacter, refusal: () => '' }, () =>
    desktop.platform.clipboard.readText(),
  )
  // The sender picks the path, not the request. The character's address is checked against the
  // focus and may move the run's pin, while a link from another page leaves the run in its app.
  handlePlainChannel(messages, 'jarn:openUrl', { callers: EVERY_PAGE }, ({ sender }, request) =>
    sender.name === 'character' ? forPages.openUrl(request) : forPages.openLink(request),
  )
  handlePlainChannel(messages, 'jarn:perceptionSettle', fromNone, ({ sender }, request) =>
    waits.handlePerceptionSettle(sender, request),
  )

  const ipc = createDomainIpcShim(messages, loop)
  ipc.handle('jarn:perceptionAfter', fromNone, ({ sender }, request) =>
    waits.handlePerceptionAfter(sender, request),
  )
  // Cancels are registered with `on`, as they send back no answer. The sender goes along with the
  // id, as it does when the wait begins.
  ipc.on('jarn:cancelPerceptionSettle', fromNone, ({ sender }, id) => waits.cancelSettle(sender, id))
  ipc.on('jarn:cancelPerceptionAfter', fromNone, ({ sender }, id) => waits.cancelAfter(sender, id))
  ipc.handle('jarn:openPlayground', fromTask, (_event, name) => handleOpenPlayground(os, name))
  ipc.handle('jarn:verifyTarget', fromTask, (_event, rect, label) => verifyTarget(desktop, rect, label))
  ipc.handle('jarn:axDigest', fromTask, () => axDigest(desktop, checks.run))
  // Has the shape of a failed transfer, so that the caller reads a refusal like any other result.
  const refuseTransfer = () => ({ ok: false, message: UNAVAILABLE, elapsedMs: 0 })
  ipc.handle('jarn:quickCopyToSelf', { ...fromNone, refusal: refuseTransfer }, () =>
    transfer.quickCopyToSelf(),
  )
  ipc.on('jarn:cancelQuickTransfer', fromNone, () => transfer.cancelQuickTransfer())
}
