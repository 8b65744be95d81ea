import type { MessageEndpoint } from '../../../platform/messages.ts'
import type { AppWindow } from '../../../platform/windows.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { createDomainIpcShim } from '../../ipc/domain-channels.ts'
import { emitDomainEvent } from '../../ipc/domain-events.ts'

/** The longest wait for the end of a line. */
const TOUR_CLIP_CEILING_MS = 15_000

interface TourVoiceDeps {
  messages: MessageEndpoint
  getIslandWindow(): AppWindow | null
}

/** Lets the island say the lines of the closing walkthrough, one at a time. */
export function createTourVoice({ messages, getIslandWindow }: TourVoiceDeps) {
  let reported: () => void = () => {}

  return {
    register: (): void =>
      createDomainIpcShim(messages, IPC_DOMAIN.island).on(
        'island:tourAudioDone',
        { callers: ['island'] },
        () => reported(),
      ),

    /** Resolves when the line is over. Without a voice, that is at once. */
    async speakTourClip(line: string): Promise<void> {
      const island = getIslandWindow()
      if (!island?.page.canReceive()) return
      const { promise, resolve } = Promise.withResolvers<void>()
      reported = resolve
      const ceiling = setTimeout(() => {
        console.warn(
          `[jarn-desktop] tour clip ${JSON.stringify(line)}: no report after ${TOUR_CLIP_CEILING_MS}ms — moving on`,
        )
        resolve()
      }, TOUR_CLIP_CEILING_MS)
      emitDomainEvent(island, IPC_DOMAIN.island, 'island:tourAudio', line)
      await promise
      clearTimeout(ceiling)
    },
  }
}
