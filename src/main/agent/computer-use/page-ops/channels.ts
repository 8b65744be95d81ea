import type { MessageEvent } from '../../../../platform/messages.ts'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import { asObject } from '../../../../shared/util/json.ts'
import { registerDomainOn, registerDomainOp } from '../../../ipc/domain-channels.ts'
import { emitToWindows } from '../../../ipc/domain-events.ts'
import { handlePlainChannel } from '../../../ipc/plain-channels.ts'
import { axControlAllowed } from '../../../storage/privacy-gate.ts'
import type { Surfaces } from '../../../surfaces/install.ts'
import { createTaskSurfaces } from '../../../surfaces/task-surfaces.ts'
import { unlessDestroyed } from '../../../surfaces/unless-destroyed.ts'
import type { ActTable } from '../executor/act-table.ts'
import type { Desktop } from '../executor/deps.ts'
import { createPerceptionWaits } from '../executor/observation/waits.ts'
import { createCloseOps } from './close.ts'
import { axDigest, verifyTarget } from './coach-reads.ts'
import { handleOpenPlayground } from './playground.ts'
import { createQuickTransfer } from './quick-transfer.ts'

const { loop } = IPC_DOMAIN

/** Lets the character's and the island's pages observe the desktop and act on it. Other pages may only open links. */
export function registerComputerChannels(
  desktop: Desktop,
  surfaces: Surfaces,
  { act, forPages, checks }: ActTable,
): void {
  const { messages, os } = desktop.platform
  const { requireTaskSurface } = createTaskSurfaces(surfaces)
  const waits = createPerceptionWaits(desktop.perception.live, checks.focus)
  const closing = createCloseOps(desktop)
  const character = () => unlessDestroyed(surfaces.getCharacterWindow())
  const isCharacterPage = ({ sender }: MessageEvent) => sender.id === character()?.page.id
  const transfer = createQuickTransfer({
    os,
    helper: desktop.helper,
    axControlAllowed,
    emitActivity: (activity) =>
      emitToWindows(
        [character()].flatMap((window) => window ?? []),
        loop,
        'jarn:workActivity',
        activity,
      ),
    showActionCompanion: desktop.overlay.showActionCompanion,
  })

  const trusted =
    <Result>(handle: (...args: unknown[]) => Result) =>
    (event: MessageEvent, ...args: unknown[]): Result => {
      requireTaskSurface(event)
      return handle(...args)
    }
  /** The handlers validate each field of the record. */
  const withRecord = <Request, Result>(handle: (request: Request) => Result) =>
    trusted((given) => handle((asObject(given) ?? {}) as Request))

  /** The stop of an earlier ask leaves input cancelled. Within a run, a stop holds. */
  const acting = <Request, Result>(handle: (request: Request) => Result) =>
    withRecord((request: Request) => {
      if (!checks.run.pin.armed()) desktop.input.rearmSynthInput()
      return handle(request)
    })

  const turn = async (request: { thumbOnly?: boolean; textOnly?: boolean }) =>
    request.thumbOnly === true ? forPages.thumbnail() : act.computerTurn(request)
  handlePlainChannel(messages, 'jarn:computerTurn', withRecord(turn))
  handlePlainChannel(messages, 'jarn:execAction', acting(act.execAction))
  handlePlainChannel(messages, 'jarn:axAction', acting(act.axAction))
  handlePlainChannel(messages, 'jarn:taskFocusPin', withRecord(act.taskFocusPin))
  handlePlainChannel(messages, 'jarn:restoreTaskWindow', trusted(checks.taskFocus.handleRestoreTaskWindow))
  handlePlainChannel(messages, 'jarn:activateApp', withRecord(act.activateApp))
  handlePlainChannel(messages, 'jarn:menuPress', acting(act.menuPress))
  handlePlainChannel(messages, 'jarn:input:type', trusted(forPages.inputType))
  handlePlainChannel(messages, 'jarn:input:key', trusted(forPages.inputKey))
  handlePlainChannel(messages, 'jarn:openApp', trusted(forPages.openApp))
  handlePlainChannel(messages, 'jarn:readClipboard', (event) =>
    event && isCharacterPage(event) ? desktop.platform.clipboard.readText() : '',
  )
  handlePlainChannel(messages, 'jarn:openUrl', (event, request) =>
    isCharacterPage(event) ? forPages.openUrl(request) : forPages.openLink(request),
  )
  handlePlainChannel(messages, 'jarn:perceptionSettle', (event, request) => {
    requireTaskSurface(event)
    return waits.handlePerceptionSettle(event.sender, request)
  })

  registerDomainOp(messages, loop, 'jarn:perceptionAfter', (event, request) => {
    requireTaskSurface(event)
    return waits.handlePerceptionAfter(event.sender, request)
  })
  registerDomainOn(messages, loop, 'jarn:cancelPerceptionSettle', ({ sender }, id) =>
    waits.cancelSettle(sender, id),
  )
  registerDomainOn(messages, loop, 'jarn:cancelPerceptionAfter', ({ sender }, id) =>
    waits.cancelAfter(sender, id),
  )
  registerDomainOp(messages, loop, 'jarn:closeApp', trusted(closing.handleCloseApp))
  registerDomainOp(messages, loop, 'jarn:answerSavePrompt', trusted(closing.handleAnswerSavePrompt))
  registerDomainOp(
    messages,
    loop,
    'jarn:openPlayground',
    trusted((name) => handleOpenPlayground(os, name)),
  )
  registerDomainOp(
    messages,
    loop,
    'jarn:verifyTarget',
    trusted((rect, label) => verifyTarget(desktop, rect, label)),
  )
  registerDomainOp(
    messages,
    loop,
    'jarn:axDigest',
    trusted(() => axDigest(desktop, checks.run)),
  )
  registerDomainOp(messages, loop, 'jarn:quickCopyToSelf', (event) =>
    transfer.quickCopyToSelf(isCharacterPage(event)),
  )
  registerDomainOn(messages, loop, 'jarn:cancelQuickTransfer', (event) => {
    if (isCharacterPage(event)) transfer.cancelQuickTransfer()
  })
}
