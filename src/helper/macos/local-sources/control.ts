import { setTimeout as sleep } from 'node:timers/promises'
import type { HelperReplies } from '../../../shared/desktop/helper/commands.ts'
import { type Command, Refusal } from '../../program/commands/command.ts'
import type { RunScript } from './run-script.ts'
import { APPS_SCRIPT } from './scripts/apps.ts'
import type { SourcesMac } from './sources-mac.ts'

/** The apps that are read or used by scripts, which the user allows for each. */
const APPS = {
  notes: { name: 'Notes', bundleId: 'com.apple.Notes' },
  messages: { name: 'Messages', bundleId: 'com.apple.MobileSMS' },
  mail: { name: 'Mail', bundleId: 'com.apple.mail' },
  music: { name: 'Music', bundleId: 'com.apple.Music' },
  spotify: { name: 'Spotify', bundleId: 'com.spotify.client' },
}
export type ControlledApp = keyof typeof APPS

/** It doesn't belong to the system, and asking for access never opens it. */
const OPTIONAL: ControlledApp = 'spotify'

const OPEN_MS = 5000
const LOOK_EVERY_MS = 100

/** The system can't tell for an app that isn't running. */
const WORDS = new Map<number, HelperReplies['automation']['status']>([
  [0, 'granted'],
  [-1743, 'denied'],
  [-1744, 'not-determined'],
])

async function stateOf({ mayControl }: Pick<SourcesMac, 'mayControl'>, bundleId: string, asks = false) {
  return WORDS.get(await mayControl(bundleId, asks)) ?? 'unknown'
}

/** The command "automation": whether Jarn may control the running app with the bundle id that follows. It asks nothing. */
export function createAutomationCommand(
  mac: Pick<SourcesMac, 'mayControl'>,
): Command<HelperReplies['automation']> {
  return async ({ args: [bundleId] }) => {
    if (!bundleId) throw new Refusal('usage')
    return { ok: true, status: await stateOf(mac, bundleId) }
  }
}

export type Control = ReturnType<typeof createControl>

/** Whether Jarn may control the apps. */
export function createControl(mac: SourcesMac, runScript: RunScript) {
  async function state(app: ControlledApp, asks = false) {
    const { bundleId } = APPS[app]
    const word = await stateOf(mac, bundleId, asks)
    if (word !== 'unknown' || app !== OPTIONAL) return word
    const isInstalled = await runScript(APPS_SCRIPT, 'isInstalled', { bundleId }).catch(() => true)
    return isInstalled ? word : 'not_installed'
  }

  /** Opens the app behind the user's windows unless it is running, and returns the state that the system then tells. */
  async function stateOnceOpen(app: ControlledApp): Promise<string> {
    let word = await state(app)
    if (word !== 'unknown' || app === OPTIONAL) return word
    await mac.runTool('/usr/bin/open', ['-g', '-j', '-a', APPS[app].name], OPEN_MS).catch(() => {})
    for (const end = Date.now() + OPEN_MS; word === 'unknown' && Date.now() < end; word = await state(app))
      await sleep(LOOK_EVERY_MS)
    return word
  }

  return {
    state,
    /** Makes the system ask the user, unless they have decided. */
    async request(app: ControlledApp): Promise<void> {
      if ((await stateOnceOpen(app)) === 'not-determined') await state(app, true)
    },
    /** Throws a `Refusal` when the app can't be controlled, and asks nothing. */
    async need(app: ControlledApp): Promise<void> {
      const word = await stateOnceOpen(app)
      if (word === 'granted') return
      // System Settings has a switch for the app only once the user has decided.
      throw new Refusal('access_off', { detail: word === 'denied' ? app : `${app}_unconfirmed` })
    },
  }
}
