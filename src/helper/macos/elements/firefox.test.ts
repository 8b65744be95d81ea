import { expect, test } from 'vitest'
import { testFirefox } from '../../contract/firefox-contract.testing.ts'
import { createSession } from '../../program/session.ts'
import { createMacBack } from '../back.ts'
import { createDesk, type StandInApp, type StandInElement } from '../stand-in/desk.testing.ts'
import { createStandInFirefox } from '../stand-in/firefox.testing.ts'

const [NOTES, FIREFOX] = [501, 502]
const SITE = 'https://example.com'
const frame = { x: 0, y: 0, w: 80, h: 20 }

function setUp(options: Partial<Parameters<typeof createStandInFirefox>[0]> = {}) {
  let sent: string | undefined
  /** The first element has the title of the page. */
  function pageAt(url: string): StandInElement[] {
    // An address outside the site has no elements at all.
    if (!url.startsWith(SITE)) return []
    const name: StandInElement = { role: 'AXTextField', title: 'Name', value: '', frame }
    // The value is read when the button is pressed, so it includes a text written after the page
    // was built. This needs `name` to be the same object as the field in the list below.
    const send = () => {
      sent = String(name.value)
    }
    return [
      { role: 'AXWebArea', title: 'Form', frame },
      {
        role: 'AXHeading',
        title: 'Join us',
        frame,
        children: [{ role: 'AXStaticText', value: 'Join us', frame }],
      },
      { role: 'AXLink', title: 'Next', url: `${SITE}/next`, frame },
      name,
      { role: 'AXTextField', subrole: 'AXSecureTextField', title: 'Secret', value: '•••', frame },
      { role: 'AXButton', title: 'Later', enabled: false, frame },
      { role: 'AXButton', title: 'Send', frame, taken: send },
    ]
  }
  const url = `${SITE}/form/old`
  // The options come last, so that a test can replace any of the defaults before them.
  const firefox = createStandInFirefox({ pid: FIREFOX, url, pageAt, visited: [url], ...options })
  const notes: StandInApp = {
    pid: NOTES,
    name: 'Notes',
    bundle: 'com.example.notes',
    windows: [{ id: 41, role: 'AXWindow', frame }],
  }
  // The first app is the one in front. The tests call `reverse` on this same array to bring
  // Firefox forward, so it must not be copied before it is returned.
  const apps = [notes, firefox]
  const desk = createDesk(apps)
  const { run } = createSession(createMacBack(desk.system))
  const ask = (op: string) => run(['ffwin', op], JSON.stringify({ pid: FIREFOX }))
  return { ...desk, apps, firefox, run, ask, sent: () => sent }
}

// Each call builds a desktop of its own, so no state passes from one use to the next.
testFirefox(async () => ({ ...setUp(), pid: FIREFOX, site: SITE }))

test('closes the new window when it takes no address or brings Firefox to the front', async () => {
  const refusing = setUp({ refusesAddresses: true })
  expect(await refusing.ask('open')).toMatchObject({ ok: false, error: 'not-navigated' })
  // The one window is that from the start, which shows that the new one was closed again.
  expect(refusing.firefox.windows).toHaveLength(1)

  // Firefox comes to the front at the moment its new window opens, after the check that it isn't
  // in front has passed.
  const coming = setUp({ opened: () => void coming.apps.reverse() })
  expect(await coming.ask('open')).toMatchObject({ ok: false, error: 'came-forward' })
  expect(coming.firefox.windows).toHaveLength(1)
  // Notes is in front once more, so the command also undid the change of the front app.
  expect(coming.apps[0]!.name).toBe('Notes')
  expect(coming.memory.faults).toEqual([])
})

test('opens nothing while the user works in Firefox, or without the permission', async () => {
  const { apps, firefox, state, ask } = setUp()
  // This puts Firefox in front before anything is asked.
  apps.reverse()
  expect(await ask('open')).toMatchObject({ ok: false, error: 'firefox-front' })
  state.trusted = false
  expect(await ask('windows')).toEqual({ ok: false, error: 'accessibility-denied' })
  // Neither refusal has left a window behind.
  expect(firefox.windows).toHaveLength(1)
})
