/*
 * Runs the microphone handler for one system and permission status at a time and checks the
 * message box and the settings address that follow. The fakes share one status variable, which the
 * simulated system prompt changes, so the handler sees the new status when it reads it again. Each
 * case gives the starting facts, the expected box, a fragment of its detail and the start of any
 * opened address.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { MessageBox } from '../../platform/dialogs.ts'
import type { SystemName } from '../../platform/operating-system.ts'
import { createEnableMicrophone } from './enable-microphone.ts'

beforeEach(() => void vi.spyOn(console, 'log').mockReturnValue())
afterEach(() => vi.restoreAllMocks())

interface Given {
  system: SystemName
  status: string
  /**
   * The trigger that counts as confirmed; left out, none is.
   */
  armed?: string
  /** The user's answer to the system's prompt. */
  agrees?: boolean
  /** The label of the pressed button. */
  presses?: string
}

async function choose({ system, status, armed, agrees, presses }: Given) {
  const boxes: MessageBox[] = []
  const opened: string[] = []
  // Stands in for the system's prompt: it changes the status as well as answering, as (status:
  // denied) in one expected detail requires.
  async function ask() {
    status = agrees ? 'granted' : 'denied'
    return agrees === true
  }
  await createEnableMicrophone({
    dialogs: {
      async showMessage(box) {
        boxes.push(box)
        // Without a named button the default one is pressed, or the first if the box sets none.
        // That is why a plain "denied" case ends in the settings.
        return presses ? box.buttons.indexOf(presses) : (box.defaultButton ?? 0)
      },
    },
    platform: {
      os: {
        name: system,
        // Both ways of opening an address, through a tool or directly, fill the same list.
        async run(_tool: string, [address]: string[]) {
          opened.push(address!)
          return { code: 0 }
        },
        openAddress: async (address: string) => void opened.push(address),
      } as never,
      permissions: { askForMicrophone: ask } as never,
    },
    triggers: {
      // Differs from the armed trigger, so the wording reveals which of the two was used.
      getPttTrigger: () => 'chosen',
      getArmedTrigger: () => armed,
      labelOf: (trigger) => `the ${trigger} key`,
    },
    permissions: {
      micStatusToken: () => status as never,
      // Null for a status such as 'unknown' makes the handler fall back on the platform's own
      // prompt.
      askMicOnUserGesture: () => (status === 'not-determined' ? ask() : null),
    } as never,
  })()
  const [box] = boxes
  // Twelve characters are enough to tell the systems apart: 'ms-settings:' or 'x-apple.syst'.
  return { said: box && [box.type, box.message, box.detail], opened: opened.map((url) => url.slice(0, 12)) }
}

const OFF = 'Microphone access is turned off for Jarn.'
const ON = 'Microphone is already enabled for Jarn.'

// With 'fn' armed, the Mac case still expects the chosen key, while Windows names the armed one.
it.each<[Given, string[] | undefined, string, string[]]>([
  [{ system: 'win32', status: 'denied' }, ['info', OFF], 'desktop apps', ['ms-settings:']],
  [{ system: 'win32', status: 'restricted', presses: 'Later' }, ['info', OFF], 'desktop apps', []],
  [{ system: 'win32', status: 'granted' }, ['info', ON], 'hold your Hey Jarn key and speak', []],
  [
    { system: 'win32', status: 'granted', armed: 'ctrl', presses: 'Open Settings' },
    ['info', ON],
    'hold the ctrl key and speak',
    ['ms-settings:'],
  ],
  [{ system: 'darwin', status: 'granted', armed: 'fn' }, ['info', ON], 'hold the chosen key', []],
  [{ system: 'darwin', status: 'denied' }, ['info', OFF], 'then relaunch', ['x-apple.syst']],
  [
    { system: 'darwin', status: 'not-determined', agrees: true },
    ['info', 'Microphone enabled — Hey Jarn can hear you now.'],
    'Hold the chosen key',
    [],
  ],
  [
    { system: 'darwin', status: 'not-determined', agrees: false },
    ['warning', 'Microphone was not enabled.'],
    '(status: denied)',
    [],
  ],
  [
    { system: 'darwin', status: 'unknown', agrees: true },
    ['info', 'Microphone enabled — Hey Jarn can hear you now.'],
    'Hold the chosen key',
    [],
  ],
  [{ system: 'linux', status: 'denied' }, undefined, '', []],
])('answers %j', async (given, said, detail, opened) => {
  const answer = await choose(given)
  expect(answer.said?.slice(0, 2)).toEqual(said)
  // Where no box is shown, both sides are empty strings and this passes; the line above has
  // already checked that there was none.
  expect(answer.said?.[2] ?? '').toContain(detail)
  expect(answer.opened).toEqual(opened)
})
