import type { Page } from '../../../platform/pages.ts'
import type { Platform } from '../../../platform/platform.ts'
import { createPoll, isAway } from '../../lifecycle/poll.ts'
import { readLidFromIoreg } from './lid.ts'

/** Closing the lid nearly always puts the Mac to sleep or removes a display, and both are reported. */
const LID_POLL_MS = 60_000
/** Somebody who uses a muted Mac has opened the lid, or is about to. */
const MUTED_LID_POLL_MS = 5000
const AWAY_LID_POLL_MS = 15 * 60_000

type MutablePage = Pick<Page, 'isDestroyed' | 'isAudioMuted' | 'setAudioMuted'>

interface GateDeps {
  pages(): MutablePage[]
  hasExternalDisplay(): boolean
  readLid(): Promise<boolean | null>
}

/** Mutes every page while nobody can be at the machine, and afterwards unmutes only the pages that it muted. */
export function createLidAudioGate({ pages, hasExternalDisplay, readLid }: GateDeps) {
  const mutedHere = new WeakSet<MutablePage>()
  let lidClosed: boolean | null = null
  let suspended = false
  let locked = false
  let muted = false

  function mute(page: MutablePage): void {
    if (page.isDestroyed() || page.isAudioMuted()) return
    page.setAudioMuted(true)
    mutedHere.add(page)
  }

  function decide(): void {
    // With an external display, the user may be working with the lid closed.
    const mutes = suspended || locked || (lidClosed === true && !hasExternalDisplay())
    for (const page of pages()) {
      if (mutes) mute(page)
      else if (mutedHere.delete(page) && !page.isDestroyed()) page.setAudioMuted(false)
    }
    if (mutes === muted) return
    muted = mutes
    const lid = lidClosed === null ? 'unknown' : lidClosed ? 'closed' : 'open'
    console.log(
      `[jarn-lid-audio] ${muted ? 'muted' : 'unmuted'} (lid=${lid} suspended=${suspended} locked=${locked})`,
    )
  }

  return {
    async refresh(): Promise<void> {
      lidClosed = await readLid().catch(() => null)
      decide()
    },
    setSuspended(value: boolean): void {
      suspended = value
      decide()
    },
    setLocked(value: boolean): void {
      locked = value
      decide()
    },
    adopt(page: MutablePage): void {
      if (muted) mute(page)
    },
    isMuted: () => muted,
  }
}

/** macOS follows the lid, the displays and sleep. Windows follows sleep and the screen lock. */
export function installLidAudioGate({ application, os, power, screen, windows }: Platform): void {
  if (os.name === 'linux') return
  const gate = createLidAudioGate({
    pages: () => windows.all().map(({ page }) => page),
    hasExternalDisplay: () => screen.displays().some(({ builtIn }) => !builtIn),
    readLid: () => readLidFromIoreg(os),
  })
  application.on('window-created', ({ page }) => gate.adopt(page))
  power.on('suspend', () => gate.setSuspended(true))
  power.on('resume', () => gate.setSuspended(false))
  if (os.name === 'win32') {
    power.on('lock-screen', () => gate.setLocked(true))
    power.on('unlock-screen', () => gate.setLocked(false))
    return
  }
  const refresh = () => void gate.refresh()
  power.on('resume', refresh)
  screen.on('displays-changed', refresh)
  const usedLidPollMs = () => (gate.isMuted() ? MUTED_LID_POLL_MS : LID_POLL_MS)
  createPoll(() => (isAway(power) ? AWAY_LID_POLL_MS : usedLidPollMs()), refresh).start()
  refresh()
}
