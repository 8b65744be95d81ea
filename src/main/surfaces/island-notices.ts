import type { AppWindow } from '../../platform/windows.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { emitDomainEvent } from '../ipc/domain-events.ts'
import { frameAlive } from '../ipc/page-send.ts'

export const MAX_QUEUED = 8

type IslandWindow = Pick<AppWindow, 'isDestroyed' | 'page'>

/** Notices, which wait until the island's page listens. */
export class IslandNoticeQueue {
  readonly #getIslandWindow: () => IslandWindow | null
  #queued: string[] = []
  /** The page that took the queue last. */
  #listeningId: number | null = null

  constructor(getIslandWindow: () => IslandWindow | null) {
    this.#getIslandWindow = getIslandWindow
  }

  post(text: string): void {
    const line = text.trim()
    if (!line) return
    const window = this.#getIslandWindow()
    const listens = window && !window.isDestroyed() && frameAlive(window.page)
    if (listens && window.page.id === this.#listeningId) {
      emitDomainEvent(window, IPC_DOMAIN.island, 'island:notice', line)
    } else if (!this.#queued.includes(line)) {
      this.#queued = [...this.#queued, line].slice(-MAX_QUEUED)
    }
  }

  take(pageId: number): string[] {
    this.#listeningId = pageId
    const lines = this.#queued
    this.#queued = []
    return lines
  }
}

let getIslandWindow: () => IslandWindow | null = () => null
const notices = new IslandNoticeQueue(() => getIslandWindow())

/** Called once at start-up. Notices posted earlier are already queued. */
export function startIslandNotices(islandWindow: () => IslandWindow | null): IslandNoticeQueue {
  getIslandWindow = islandWindow
  return notices
}

/** Tells the user one line in the island. */
export function postIslandNotice(line: string): void {
  notices.post(line)
}
