import { type HandoffBrowserChoice, worksBesideUser } from '../../../shared/tasks/browser-choice.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { canonicalBrowserApp } from '../../desktop/focus/browsers.ts'
import type { ClosedBrowser } from '../launch/launched-browsers.ts'
import type { BrowserProbe } from '../workers/probe.ts'

interface Facts {
  /** Whether the user does something else meanwhile. */
  busy: boolean
  probe: BrowserProbe
  /** The application in front. */
  front: string
  closed?: ClosedBrowser
}

export const isSameBrowser = (front: string, app: string): boolean =>
  (canonicalBrowserApp(front) || front) === (canonicalBrowserApp(app) || app)

/** Chooses the browser of a task. It works where the user is signed in, but never in the browser that they use now. */
export function pickHandoffBrowser({ busy, probe, front, closed }: Facts): HandoffBrowserChoice {
  const idle = busy ? {} : { busy: false as const }
  if (probe.ok) {
    const { app } = probe
    return busy && isSameBrowser(front, app)
      ? { mode: 'jarn', app, sameBrowser: true }
      : { mode: 'user', app, placement: 'beside', ...idle }
  }
  if (closed) return { mode: 'user', app: closed.app, launch: closed.kind }
  const { app, reason, detail } = probe
  return { mode: 'jarn', ...(app && { app }), fallbackReason: reason, detail, ...idle }
}

export interface ChooserDeps {
  probeUserBrowser(): Promise<BrowserProbe>
  closedUserBrowser(): Promise<ClosedBrowser | undefined>
  frontApp(): Promise<string>
}

interface BrowserWish {
  /** The application that was in front when the user handed the work over. */
  front?: string
  busy?: boolean
}

/** Returns the function that chooses a task's browser. It never rejects. */
export function createBrowserChooser({ probeUserBrowser, closedUserBrowser, frontApp }: ChooserDeps) {
  return async ({ front: known = '', busy = true }: BrowserWish = {}): Promise<HandoffBrowserChoice> => {
    const probe = await probeUserBrowser().catch(
      (error): BrowserProbe => ({ ok: false, reason: 'window-failed', detail: messageOf(error) }),
    )
    const front = busy ? (await frontApp().catch(() => '')) || known : ''
    const closed = probe.ok ? undefined : await closedUserBrowser().catch(() => undefined)
    const choice = pickHandoffBrowser({ busy, probe, front, closed })
    const notes = [
      choice.launch && `the user's ${choice.app} is closed: Jarn launches it hidden with their profile`,
      choice.placement,
      worksBesideUser(choice) &&
        "a new tab in the user's front window when it can be one: the user is not busy",
      choice.sameBrowser && 'the user is in that browser',
      choice.fallbackReason,
    ].filter(Boolean)
    console.log(
      `[jarn-handoff] busy=${busy} front="${front}" -> ${choice.mode}${notes.map((note) => ` (${note})`).join('')}`,
    )
    return choice
  }
}
