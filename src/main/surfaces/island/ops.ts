import type { MessageEndpoint, MessageEvent } from '../../../platform/messages.ts'
import type { AppWindow } from '../../../platform/windows.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import type { IslandBackdrop, PickedAttachment } from '../../../shared/island/records.ts'
import { isPlainObject } from '../../../shared/util/json.ts'
import { createDomainIpcShim } from '../../ipc/domain-channels.ts'
import { emitDomainEvent } from '../../ipc/domain-events.ts'
import { frameAlive } from '../../ipc/page-send.ts'
import { createTaskSurfaces } from '../task-surfaces.ts'
import type { Island } from './island.ts'

interface IslandOpsDeps {
  messages: MessageEndpoint
  island: Island
  getCharacterWindow(): AppWindow | null
  captureBackdrop(): Promise<IslandBackdrop | null>
  pickAndReadFiles(): Promise<PickedAttachment[]>
  /** Ends the push-to-talk hold, if one is open. */
  settleHold(action: 'up' | 'cancel'): void
  onNotchClose(cancelledRun: boolean): void
}

const numberOrNone = (value: unknown) => (typeof value === 'number' ? value : undefined)

/** Registers the requests by which the island's page and the character page drive the island. */
export function registerIslandOps(deps: IslandOpsDeps): void {
  const { island, getCharacterWindow } = deps
  const ipc = createDomainIpcShim(deps.messages, IPC_DOMAIN.island)
  const { requireTaskSurface } = createTaskSurfaces({
    getCharacterWindow,
    getIslandWindow: island.getIslandWindow,
  })
  /** The character page that has subscribed to asks. */
  let guidePageId: number | null = null

  const sentBy = (window: AppWindow | null, event: MessageEvent) => window?.page.id === event.sender.id

  /** Wraps a handler so that it throws for every page but the island's and the character's. */
  const guarded =
    <Result>(handler: (...args: unknown[]) => Result) =>
    (event: MessageEvent, ...args: unknown[]) => {
      requireTaskSurface(event)
      return handler(...args)
    }

  function handOver(event: 'guide:ask' | 'guide:answer' | 'guide:voiceEnd', text: unknown): { ok: boolean } {
    const character = getCharacterWindow()
    const listens = character?.page.id === guidePageId && frameAlive(character.page)
    if (typeof text !== 'string' || !text.trim() || !listens) return { ok: false }
    // Keys that Jarn presses for this ask must reach the user's app.
    if (event !== 'guide:answer') island.nudgeFocus(false)
    emitDomainEvent(character, IPC_DOMAIN.island, event, text)
    return { ok: true }
  }

  ipc.on('jarn:island:listening', (event) => {
    if (sentBy(island.getIslandWindow(), event)) island.onPageListening()
  })
  ipc.on('jarn:island:pointerOver', (event, over) => {
    if (sentBy(island.getIslandWindow(), event)) island.setHoveringPill(over === true)
  })
  ipc.on('jarn:island:replying', (event) => {
    if (sentBy(island.getIslandWindow(), event))
      emitDomainEvent(getCharacterWindow(), IPC_DOMAIN.island, 'guide:replying')
  })
  ipc.on('jarn:guide:listening', (event, listening) => {
    if (sentBy(getCharacterWindow(), event)) guidePageId = listening === true ? event.sender.id : null
  })

  ipc.handle(
    'jarn:island:setMode',
    guarded((mode, height, width, options) => {
      const { expanded, forceSetupExit } = isPlainObject(options) ? options : {}
      return island.setIslandMode(String(mode), numberOrNone(height), numberOrNone(width), {
        expanded: typeof expanded === 'boolean' ? expanded : undefined,
        forceSetupExit: forceSetupExit === true,
      })
    }),
  )
  ipc.handle(
    'jarn:island:nudgeFocus',
    guarded((on) => island.nudgeFocus(on === true)),
  )
  ipc.handle(
    'jarn:island:submitAsk',
    guarded((text) => handOver('guide:ask', text)),
  )
  ipc.handle(
    'jarn:island:answer',
    guarded((text) => handOver('guide:answer', text)),
  )
  ipc.handle(
    'jarn:island:endVoice',
    guarded((text) => {
      const handed = handOver('guide:voiceEnd', text)
      if (handed.ok) deps.settleHold('up')
      return handed
    }),
  )
  const toLiveLine = (event: 'realtime:end' | 'realtime:reconnect' | 'realtime:toggleMute') =>
    guarded(() => emitDomainEvent(getCharacterWindow(), IPC_DOMAIN.voice, event))
  ipc.handle('jarn:island:endRealtime', toLiveLine('realtime:end'))
  ipc.handle('jarn:island:reconnectRealtime', toLiveLine('realtime:reconnect'))
  ipc.handle('jarn:island:toggleRealtimeMute', toLiveLine('realtime:toggleMute'))
  ipc.handle(
    'jarn:island:cancelTask',
    guarded((options) => {
      const userInitiated = isPlainObject(options) && options.userInitiated === true
      emitDomainEvent(getCharacterWindow(), IPC_DOMAIN.island, 'notch:close', { userInitiated })
      deps.settleHold('cancel')
      deps.onNotchClose(island.isGuideActive())
      island.cancelIslandTask()
    }),
  )
  ipc.handle(
    'jarn:island:dismiss',
    guarded((options) => {
      if (isPlainObject(options) && options.unlessTyping === true && island.hasKeyboard()) return
      island.dismissIsland()
    }),
  )
  ipc.handle('jarn:island:endPeek', guarded(island.endIslandPeek))
  ipc.handle('jarn:island:captureBackdrop', guarded(deps.captureBackdrop))
  ipc.handle('jarn:island:attachFiles', guarded(deps.pickAndReadFiles))

  // The onboarding pages show the island too.
  ipc.handle('jarn:island:show', () => island.showIsland())
  ipc.handle(
    'jarn:island:update',
    guarded((patch) => {
      if (isPlainObject(patch)) island.updateIsland(patch)
    }),
  )
  ipc.handle('jarn:island:hide', guarded(island.hideIsland))
  ipc.handle(
    'jarn:island:peek',
    guarded((line) => island.peekIslandForAttention(String(line))),
  )
  ipc.handle('jarn:guide:end', guarded(island.endGuide))
}
