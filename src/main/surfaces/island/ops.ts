/*
 * Connects the messages of the island's page, the character page and a few others to the island's
 * methods, and passes the user's actions on to the character page as events. Each registration
 * names the pages that may call it, and arguments are checked or converted here because they
 * arrive as unknown values. Asks, answers and the end of a voice input go through the hand-over,
 * whose result tells the caller whether they were taken; follow-up steps run only if they were.
 */
import type { MessageEndpoint } from '../../../platform/messages.ts'
import type { AppWindow } from '../../../platform/windows.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import type { IslandBackdrop, PickedAttachment } from '../../../shared/island/records.ts'
import { isPlainObject } from '../../../shared/util/json.ts'
import { createDomainIpcShim } from '../../ipc/domain-channels.ts'
import { emitDomainEvent } from '../../ipc/domain-events.ts'
import { TASK_PAGES, USER_PAGES } from '../../ipc/own-pages.ts'
import type { HandOver } from './hand-over.ts'
import type { Island } from './island.ts'

interface IslandOpsDeps {
  messages: MessageEndpoint
  island: Island
  handOver: HandOver
  getCharacterWindow(): AppWindow | null
  captureBackdrop(): Promise<IslandBackdrop | null>
  pickAndReadFiles(): Promise<PickedAttachment[]>
  /** Ends the push-to-talk hold, if one is open. */
  settleHold(action: 'up' | 'cancel'): void
  onNotchClose(cancelledRun: boolean): void
}

/** Within this time, the same ask is the second press of a double click on a suggestion. */
const DOUBLE_CLICK_MS = 500

/**
 * Anything but a number becomes undefined, which `setIslandMode` reads as "keep the size if the
 * mode stays the same".
 */
const numberOrNone = (value: unknown) => (typeof value === 'number' ? value : undefined)

/** Registers the requests by which the island's page and the character page drive the island. */
export function registerIslandOps(deps: IslandOpsDeps): void {
  const { island, getCharacterWindow } = deps
  const ipc = createDomainIpcShim(deps.messages, IPC_DOMAIN.island)
  const handOver = (...args: Parameters<HandOver['handOver']>) => ({ ok: deps.handOver.handOver(...args) })

  const fromIsland = { callers: ['island'] } as const
  ipc.on('jarn:island:listening', fromIsland, () => island.onPageListening())
  ipc.on('jarn:island:pointerOver', fromIsland, (_event, over) => island.setHoveringPill(over === true))
  ipc.on('jarn:island:replying', fromIsland, () =>
    emitDomainEvent(getCharacterWindow(), IPC_DOMAIN.island, 'guide:replying'),
  )
  ipc.on('jarn:guide:listening', { callers: ['character'] }, ({ sender }, listening) => {
    // A page that stops listening clears the entry, so later asks are refused instead of being
    // reported as taken.
    deps.handOver.setListeningPage(listening === true ? sender.id : null)
  })

  const fromTask = { callers: TASK_PAGES }
  ipc.handle('jarn:island:setMode', fromTask, (_event, mode, height, width, options) => {
    const { expanded, forceSetupExit, takesText } = isPlainObject(options) ? options : {}
    // Undefined differs from false here: it leaves the choice to `setIslandMode`, which on a
    // change of mode expands everything except the panel.
    return island.setIslandMode(String(mode), numberOrNone(height), numberOrNone(width), {
      expanded: typeof expanded === 'boolean' ? expanded : undefined,
      forceSetupExit: forceSetupExit === true,
      takesText: takesText === true,
    })
  })
  ipc.handle('jarn:island:nudgeFocus', fromTask, (_event, on) => island.nudgeFocus(on === true))
  let lastAsk: { text?: unknown; at: number } = { at: 0 }
  ipc.handle('jarn:island:submitAsk', { callers: [...TASK_PAGES, 'connections'] }, (_event, text, own) => {
    // The same text 300 ms after the last press is answered with `ok` and not handed over. Each
    // repeat also renews the time, so a quick series of presses stays one ask. A refused ask is
    // not remembered and can be tried again at once.
    const isRepeated = text === lastAsk.text && Date.now() - lastAsk.at < DOUBLE_CLICK_MS
    const handed = isRepeated ? { ok: true } : handOver('guide:ask', text, own)
    if (!handed.ok) return handed
    lastAsk = { text, at: Date.now() }
    if (!isRepeated) island.noteAsk()
    return handed
  })
  ipc.handle('jarn:island:answer', fromTask, (_event, text) => {
    const handed = handOver('guide:answer', text)
    if (handed.ok) island.noteAsk()
    return handed
  })
  ipc.handle('jarn:island:endVoice', fromTask, (_event, text) => {
    const handed = handOver('guide:voiceEnd', text)
    // If no page took the text, the hold stays open.
    if (handed.ok) deps.settleHold('up')
    return handed
  })
  // Returns a handler that ignores the caller's arguments, so nothing from the page travels on
  // with the event.
  const toLiveLine = (event: 'realtime:end' | 'realtime:reconnect' | 'realtime:toggleMute') => () =>
    emitDomainEvent(getCharacterWindow(), IPC_DOMAIN.voice, event)
  ipc.handle('jarn:island:endRealtime', fromTask, toLiveLine('realtime:end'))
  ipc.handle('jarn:island:reconnectRealtime', fromTask, toLiveLine('realtime:reconnect'))
  ipc.handle('jarn:island:toggleRealtimeMute', fromTask, toLiveLine('realtime:toggleMute'))
  ipc.handle('jarn:island:cancelTask', fromTask, (_event, options) => {
    const { userInitiated: byUser, closes } = isPlainObject(options) ? options : {}
    const userInitiated = byUser === true
    emitDomainEvent(getCharacterWindow(), IPC_DOMAIN.island, 'notch:close', { userInitiated })
    deps.settleHold('cancel')
    // Must come before the island is dismissed or reset, because the reset clears `active` and the
    // run would then look as if it had never been cancelled.
    deps.onNotchClose(island.isGuideActive())
    if (closes === true) island.dismissIsland()
    else island.cancelIslandTask()
  })
  // Asks the island anew at each request, and only for callers that set `unlessTyping`. Others
  // close it even while the user is busy with it.
  const mustStay = (options: unknown) =>
    isPlainObject(options) && options.unlessTyping === true && island.awaitsUser()
  ipc.handle('jarn:island:dismiss', fromTask, (_event, options) => {
    if (!mustStay(options)) island.dismissIsland()
  })
  ipc.handle('jarn:island:endPeek', fromTask, () => island.endIslandPeek())
  ipc.handle('jarn:island:captureBackdrop', fromTask, () => deps.captureBackdrop())
  ipc.handle('jarn:island:attachFiles', fromTask, () => deps.pickAndReadFiles())

  ipc.handle('jarn:island:show', { callers: USER_PAGES }, ({ sender }) =>
    island.showIsland(
      sender.name === 'onboarding' ? { force: 'onboarding' } : { forTask: sender.name === 'character' },
    ),
  )
  ipc.handle('jarn:island:update', fromTask, (_event, patch) => {
    if (isPlainObject(patch)) island.updateIsland(patch)
  })
  ipc.handle('jarn:island:hide', fromTask, (_event, options) => {
    // Comes before the check for the user, so an island with content is left entirely as it is,
    // including its notice.
    if (isPlainObject(options) && options.ifEmpty === true && !island.isEmpty()) return
    // Later notices show only once this one has gone.
    if (mustStay(options)) return island.updateIsland({ voiceNotice: '' })
    // Hides first and tells the page afterwards, so that a show sent in reply is not undone by
    // this hide.
    island.hideIsland()
    // The question of a background task may have waited for the answer to leave.
    emitDomainEvent(getCharacterWindow(), IPC_DOMAIN.island, 'guide:dismissed')
  })
  // `hasKeyboard` is read before the peek starts and thus describes the island as the caller found
  // it. Without a reason, the line itself serves as one.
  ipc.handle('jarn:island:peek', fromTask, (_event, line, reason) => ({
    hasKeyboard: island.hasKeyboard(),
    ...island.peekIslandForAttention(String(line), String(reason ?? line)),
  }))
  ipc.handle('jarn:guide:end', fromTask, () => island.endGuide())
}
