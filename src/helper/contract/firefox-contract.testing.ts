import { expect, test } from 'vitest'
import { soon } from '../../../tests/soon.testing.ts'

/** A Firefox behind another app. Its only window shows the page "/form/old" of the site. */
export interface FirefoxDesk {
  /** Runs a command, and returns its reply. */
  run(args: readonly string[], input: string): Promise<object>
  pid: number
  /** The beginning of its pages' addresses. */
  site: string
  /** What the field "Name" had when the button "Send" of the page "/form" was pressed. */
  sent(): string | undefined
}

/** The controls of the page "/form". The button "Later" is disabled. */
export const FORM = `<title>Form</title><h1>Join us</h1><a href="/next">Next</a>
<input aria-label="Name" id="name"><input type="password" aria-label="Secret" value="lantern">
<button disabled>Later</button><button onclick="fetch('/sent?' + encodeURIComponent(document.getElementById('name').value))">Send</button>`

interface Reply {
  ok: boolean
  error?: string
  windowId: number
  windows: { windowId: number; main: boolean }[]
  rows: { label: string; path: number[]; sig: string }[]
}

const refused = (error: string) => ({ ok: false, error })

/** Commands for a row of the form, with their replies. */
const ROW_CASES: [op: string, row: string, request: object, reply: object][] = [
  ['setvalue', 'Name', { text: 'Ada 牛奶' }, { ok: true, verified: true }],
  ['setvalue', 'Secret', { text: 'x' }, refused('password-field')],
  ['setvalue', 'Send', { text: 'x' }, refused('not-a-text-target')],
  ['press', 'Later', {}, refused('disabled')],
  ['press', 'Send', { sig: 'AXButton Delete' }, refused('stale-element')],
  ['press', 'Send', { path: [90, 1] }, refused('stale-element')],
  ['press', 'Send', { pageUrl: 'https://example.com/' }, refused('page-changed')],
  ['scrollto', 'Send', {}, { ok: true }],
  // These keys could go to another window.
  ['key', 'Name', { key: 'Enter' }, refused('keyboard-unproven')],
  ['key', 'Send', { key: 'Tab' }, refused('keyboard-unproven')],
  ['key', 'Send', { key: 'F5' }, refused('unsupported-key')],
  ['key', 'Send', { key: 'Space' }, { ok: true }],
]

/** What Jarn needs of a helper to work in the Firefox in which the user is signed in. */
export function testFirefox(setUp: () => Promise<FirefoxDesk>): void {
  test('fills and presses in a new window of Firefox, and leaves the user’s window as it is', async () => {
    const { run, pid, site, sent } = await setUp()
    const ask = async (op: string, request: object) =>
      (await run(['ffwin', op], JSON.stringify({ pid, ...request }))) as Reply
    const { windows } = await ask('windows', {})
    expect(windows).toHaveLength(1)
    const users = { windowId: windows[0]!.windowId }
    const { windowId } = await ask('open', {})
    const own = { windowId }
    expect((await ask('windows', {})).windows.map((window) => window.windowId).toSorted()).toEqual(
      [users.windowId, windowId].toSorted(),
    )
    expect(await ask('snapshot', { ...own, maxRows: 0, maxText: 0 })).toMatchObject({
      tabs: 1,
    })
    expect(await ask('place', { ...own, x: 40, y: 60, w: 900, h: 700 })).toMatchObject({ ok: true, w: 900 })

    // Firefox would complete it to the longer address, which the user has visited.
    const pageUrl = `${site}/form`
    expect(await ask('navigate', { ...own, url: pageUrl, capMs: 9000 })).toMatchObject({
      ok: true,
      url: pageUrl,
    })
    const page = await ask('snapshot', { ...own, maxRows: 300, maxText: 2000 })
    expect(page).toMatchObject({ ok: true, url: pageUrl, title: 'Form', partial: false, busy: false })
    expect(page).toHaveProperty('text', expect.stringMatching(/^Join us/))
    expect(page.rows).toMatchObject([
      { role: 'AXLink', label: 'Next', url: `${site}/next` },
      { role: 'AXTextField', label: 'Name', secure: false, enabled: true },
      { role: 'AXTextField', label: 'Secret', secure: true },
      { role: 'AXButton', label: 'Later', enabled: false },
      { role: 'AXButton', label: 'Send' },
    ])
    expect(JSON.stringify(page)).not.toMatch(/lantern|•/)
    expect(await ask('snapshot', { ...own, maxRows: 2, maxText: 0 })).toMatchObject({
      text: '',
      partial: true,
    })
    for (const [op, label, request, reply] of ROW_CASES) {
      const { path, sig } = page.rows.find((row) => row.label === label)!
      const answered = await ask(op, { ...own, path, sig, pageUrl, ...request })
      expect(answered, `${op} ${label} ${JSON.stringify(request)}`).toMatchObject(reply)
    }
    await soon(sent).toBe('Ada 牛奶')

    expect(await ask('close', { ...own, url: `${site}/next` })).toMatchObject(refused('page-changed'))
    expect(await ask('close', { ...own, url: pageUrl })).toMatchObject({ ok: true })
    expect(await ask('press', { ...own, path: [0], sig: '', pageUrl })).toMatchObject(refused('window-gone'))
    expect(await ask('snapshot', { ...users, maxRows: 0, maxText: 0 })).toMatchObject({
      url: `${site}/form/old`,
      focusBefore: { frontName: 'Notes' },
      focusAfter: { frontName: 'Notes' },
    })
  })
}
