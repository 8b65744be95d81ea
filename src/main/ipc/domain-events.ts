import type { Page } from '../../platform/pages.ts'
import type {
  ArgumentsOf,
  DomainChannel,
  DomainEventPayload,
  DomainEvents,
  EventName,
} from '../../shared/ipc/ipc.ts'

type PageTarget = Pick<Page, 'isDestroyed' | 'send'>
export interface WindowTarget {
  readonly page: PageTarget
  isDestroyed(): boolean
}

/** Sends an event to one window's page, unless the window is gone. */
export function emitDomainEvent<Channel extends DomainChannel, Ev extends EventName<Channel>>(
  target: WindowTarget | PageTarget | null | undefined,
  channel: Channel,
  ev: Ev,
  ...args: ArgumentsOf<DomainEvents<Channel>[Ev]>
): void {
  if (!target || target.isDestroyed()) return
  const page = 'page' in target ? target.page : target
  if (page.isDestroyed()) return
  const payload: DomainEventPayload = args.length > 0 ? { ev, args } : { ev }
  page.send(channel, payload)
}

/** Sends an event to every live window. Returns how many received it. */
export function emitToWindows<Channel extends DomainChannel, Ev extends EventName<Channel>>(
  windows: Iterable<WindowTarget>,
  channel: Channel,
  ev: Ev,
  ...args: ArgumentsOf<DomainEvents<Channel>[Ev]>
): number {
  let told = 0
  for (const window of windows) {
    try {
      if (window.isDestroyed() || window.page.isDestroyed()) continue
      emitDomainEvent(window, channel, ev, ...args)
      told += 1
    } catch {
      // The window closed during the send; the others still get the event.
    }
  }
  return told
}
