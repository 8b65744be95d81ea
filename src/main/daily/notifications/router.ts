import { randomUUID } from 'node:crypto'
import type { SystemNotification } from '../../../platform/notifications.ts'
import type { NotifyOpened, NotifySettings } from '../../../shared/daily/notifications.ts'
import { operationId } from '../../../shared/daily/operations.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { StoredFile } from '../stored-file.ts'
import type { NotifyRecord } from './record.ts'
import { DEFAULT_NOTIFY_SETTINGS, inQuietHours, shapeNotifySettings } from './settings.ts'

const FILE_FORMAT = { store: 'notify', version: 1, maxBytes: 16 * 1024 }

export interface NotifyRequest extends NotifyOpened {
  urgency: 'low' | 'normal' | 'high'
  /** The notice asks to be said aloud. */
  speak: boolean
  /** Identifies what the notice is about, such as a timer's id. */
  key: string
}

export interface NotifyRouterDeps {
  storagePath: string
  /** Whether the island is on screen and not in the middle of a turn. */
  islandIdle(): boolean
  /** "away" when the user has not touched the machine for a while. */
  userPresence(): 'present' | 'away' | 'locked'
  /** Does not reject. */
  inMeeting(): Promise<boolean>
  notch(line: string): void
  speak(line: string): void
  /** Brings the island forward with the notice. */
  open(notice: NotifyOpened): void
  /** Resolves false when the system does not show the notification. */
  postOs(notification: SystemNotification): Promise<boolean>
  record(entry: NotifyRecord): void
}

/**
 * Decides how news from outside any ask reaches the user.
 *
 * - A muted kind is held for the away list. So is anything but an urgent notice during quiet hours.
 * - An urgent notice opens the island. If the user is away, it is also posted to the system, where it stays.
 * - Any other notice goes to an idle island that the user can see. Failing that, a normal one is posted to the
 *   system and a low one is held.
 * - A notice that asks for it is also said, unless the settings held it. During a meeting it is held instead of
 *   said, because its line on the island is easy to miss.
 */
export class NotifyRouter {
  readonly #deps: NotifyRouterDeps
  readonly #file: StoredFile
  #settings = DEFAULT_NOTIFY_SETTINGS

  constructor(deps: NotifyRouterDeps) {
    this.#deps = deps
    this.#file = new StoredFile(deps.storagePath, FILE_FORMAT)
  }

  load(): void {
    try {
      this.#settings = shapeNotifySettings(this.#file.read())
    } catch (error) {
      console.warn('[jarn-notify] Settings could not be read; using the defaults.', messageOf(error))
    }
  }

  getSettings(): NotifySettings {
    return structuredClone(this.#settings)
  }

  setSettings(next: unknown): NotifySettings {
    this.#settings = shapeNotifySettings(next, this.#settings)
    this.#file.write(this.#settings)
    return this.getSettings()
  }

  async notify(request: NotifyRequest): Promise<void> {
    const { urgency, speak, key, ...notice } = request
    const silenced = this.#silencedBy(request)
    const [shown, unsaid] = silenced
      ? [silenced]
      : await Promise.all([this.#show(notice, urgency), speak && this.#say(notice.body)])
    const channel = unsaid || shown
    console.log(`[jarn-notify] ${notice.kind} ${key}: ${channel}`)
    // The same key can come again, and each notice is an operation of its own.
    const id = operationId('notify', `${key}:${randomUUID().slice(0, 8)}`)
    this.#deps.record({ ...notice, id, channel })
  }

  #silencedBy({ kind, urgency }: NotifyRequest): string | null {
    if (this.#settings.muted.includes(kind)) return 'held-muted'
    return urgency !== 'high' && inQuietHours(this.#settings.quietHours, Date.now())
      ? 'held-quiet-hours'
      : null
  }

  /** Returns the channel instead when the line was held back. */
  async #say(line: string): Promise<string | undefined> {
    if (await this.#deps.inMeeting()) return 'held-meeting'
    this.#deps.speak(line)
    return undefined
  }

  /** Returns the name of the channel that was used. */
  async #show(notice: NotifyOpened, urgency: NotifyRequest['urgency']): Promise<string> {
    const { islandIdle, userPresence, notch, open, postOs } = this.#deps
    const presence = userPresence()
    const post = async () =>
      (await postOs({ title: notice.title, body: notice.body, onClick: () => open(notice) }))
        ? 'os'
        : 'held-unseen'

    if (urgency === 'high') {
      if (presence !== 'locked') open(notice)
      return presence === 'present' ? 'open' : post()
    }
    if (presence === 'present' && islandIdle()) {
      notch(notice.body)
      return 'notch'
    }
    return urgency === 'normal' ? post() : 'held-low'
  }
}
