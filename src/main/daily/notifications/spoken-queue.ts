/*
 * Sends a line straight to the window's page if that page was the last to call `take`, and keeps
 * it otherwise. A page therefore has to call `take` first, which hands it the backlog and makes it
 * the listener.
 */
import type { AppWindow } from '../../../platform/windows.ts'
import { NOTIFY_IPC } from '../../../shared/ipc/daily.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { emitDomainEvent } from '../../ipc/domain-events.ts'
import { frameAlive } from '../../ipc/page-send.ts'

const MAX_HELD = 4

type GetWindow = () => Pick<AppWindow, 'isDestroyed' | 'page'> | null

/** Lines for the character page to say. They are held until that page listens. */
export class SpokenQueue {
  readonly #getWindow: GetWindow
  #held: string[] = []
  /** The page that took the lines last. */
  #listeningId: number | null = null

  constructor(getWindow: GetWindow) {
    this.#getWindow = getWindow
  }

  post(line: string): void {
    const window = this.#getWindow()
    const alive = window && !window.isDestroyed() && frameAlive(window.page)
    if (alive && window.page.id === this.#listeningId) {
      emitDomainEvent(window, IPC_DOMAIN.background, NOTIFY_IPC.speak, line)
    } else {
      // A fifth held line pushes out the oldest.
      this.#held = [...this.#held, line].slice(-MAX_HELD)
    }
  }

  take(pageId: number): string[] {
    this.#listeningId = pageId
    // Emptying the list here keeps a line from being handed out twice.
    return this.#held.splice(0)
  }
}
