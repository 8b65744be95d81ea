/*
 * Runs the Windows helper under Wine against real programs: Notepad, a console, and a window that
 * hangs. Most commands go to a helper that keeps running and answers in lines of JSON, while the
 * monitors and the console commands are started as programs of their own. Input and windows belong
 * to one shared desktop, so the tests wait for a visible sign of each state before they act on it.
 */
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { text } from 'node:stream/consumers'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { testBack } from '../../src/helper/contract/back-contract.testing.ts'
import { centreOf } from '../../src/shared/desktop/frame.ts'
import type { HelperElement, HelperWindow } from '../../src/shared/desktop/helper/commands.ts'
import { soon } from '../../tests/soon.testing.ts'
import { startWine, type WineProgram } from './wine.ts'

/**
 * Windows virtual-key codes, handed to the scripts as decimal text.
 */
const RIGHT_CTRL = 0xa3
const SHIFT = 0x10
const TEXT = 'milk 牛奶 €'

const wine = await startWine()
afterAll(wine.stop)

const script = (name: string) => join(import.meta.dirname, name)

/** Keeps a helper running, and returns a function that runs commands in it. */
function serveHelper(helper = wine.startHelper('serve')) {
  // One iterator serves all the runs, so commands must go one at a time: of two that overlap, one
  // could read and drop the other's answer.
  const lines = createInterface(helper.output)[Symbol.asyncIterator]()
  let lastId = 0
  // biome-ignore lint/suspicious/noExplicitAny: each test knows what it asked for.
  return async function run(args: readonly string[]): Promise<any> {
    const id = ++lastId
    helper.input.write(`${JSON.stringify({ id, args })}\n`)
    for (;;) {
      const { value, done } = await lines.next()
      if (done) throw new Error('The helper has ended')
      const line = JSON.parse(value)
      // The output is itself JSON within the line, so it is parsed a second time. A line
      // {"id":3,"out":"{\"ok\":true}"} gives { ok: true }. Lines with another id are skipped.
      if (line.id === id) return JSON.parse(line.out)
    }
  }
}

describe('with Notepad', () => {
  let run: ReturnType<typeof serveHelper>
  let notepad: WineProgram

  beforeAll(async () => {
    run = serveHelper()
    notepad = wine.start('notepad.exe')
    // Keys go to the window in front, so nothing may be typed before Notepad is there.
    while ((await run(['frontapp'])).name !== 'notepad') await sleep(100)
  })
  // Notepad is missing here if the setup failed before it was started.
  afterAll(() => notepad?.kill())

  // Passed as a function because run gets its value only in beforeAll, after this body has been
  // evaluated.
  testBack(async () => ({
    run,
    app: 'notepad',
    field: 'textarea',
    selectAll: 'ctrl+a',
    typed: () => wine.runScript(script('read-notepad.ts')),
  }))

  test('saves a text with a click on the button of the dialog', async () => {
    const click = async (tag: string, label: string) => {
      const named = (element: HelperElement) => element.tag === tag && element.label === label
      // A busy machine may need longer than one reading takes.
      const { x, y } = await soon.passes(async () => {
        const { elements } = await run(['dump', '--total-ms=2000'])
        return centreOf(elements.find(named))
      })
      return run(['clickat', `${x}`, `${y}`, 'left'])
    }
    // Selects what earlier tests have left, so that the typed text replaces it.
    await run(['keys', 'ctrl+a'])
    await run(['typeraw', TEXT])
    await run(['keys', 'ctrl+s'])
    // Without this wait, the next keys could still reach the document and overwrite the text with
    // the path.
    await soon(() => run(['focused'])).toMatchObject({ in_dialog: true, editable: true })
    await run(['keys', 'ctrl+a'])
    await run(['typeraw', 'C:\\shopping.txt'])
    // The last encoding is UTF-8. Notepad's own would lose most of the text.
    await click('combobox', 'Encoding:')
    // The click has moved to the list of encodings. End goes to its last entry and Enter takes it.
    await run(['keys', 'end'])
    await run(['keys', 'enter'])
    expect(await click('button', 'Save')).toMatchObject({
      ok: true,
      hit: { role: 'AXButton', label: 'Save' },
    })
    // The file appears some time after the click. Until then a failed read counts as empty text.
    await soon(() => readFile(join(wine.drive, 'shopping.txt'), 'utf8').catch(() => '')).toContain(TEXT)
  })
})

test('reports the press and the release of the right Ctrl key', async () => {
  const monitor = wine.startHelper('ptt-monitor', '--trigger=rctrl')
  const lines = createInterface(monitor.output)[Symbol.asyncIterator]()
  const next = async (wanted: string) => {
    for (;;) if ((await lines.next()).value?.startsWith(wanted)) return
  }
  // A key pressed before the monitor is ready could go unreported, and the test would wait for it
  // in vain.
  await next('ready')
  // Not awaited yet, so that both reports can be read while the script runs.
  const pressed = wine.runScript(script('press-key.ts'), String(RIGHT_CTRL), '300')
  await next('down')
  await next('up')
  await pressed
  monitor.kill()
})

test('reports clicks and turns of the wheel', async () => {
  const watch = wine.startHelper('watchclicks')
  const lines = createInterface(watch.output)[Symbol.asyncIterator]()
  const run = serveHelper()
  let isWatching = false
  // A promise can't be asked whether it has settled, so the flag tells the loop below when to
  // stop.
  const first = lines.next().then(({ value }) => {
    isWatching = true
    return value
  })
  // The watch doesn't tell when it has begun.
  while (!isWatching) await run(['scrollat', '30', '40', '1'])
  expect(await first).toBe('scroll')
  await run(['clickat', '30', '40', 'left'])
  // The loop may have turned the wheel more often than needed. Those reports come before the click
  // and are skipped.
  let line: string | undefined = 'scroll'
  while (line === 'scroll') line = (await lines.next()).value
  expect(line).toBe('click 30 40')
  watch.kill()
})

test('answers about a program that hangs', async () => {
  const hung = wine.startScript(script('hung-window.ts'))
  const run = serveHelper()
  const find = async () =>
    (await run(['listwindows'])).windows.find(({ title }: HelperWindow) => title === 'Hung')
  await soon(find).toBeDefined()
  const { id, x, y } = await find()
  // Windows calls a window hung only after it has failed to respond for some seconds, so the first
  // answers may still say otherwise.
  await soon(() => run(['desktopstate', `--hwnd=${id}`])).toMatchObject({ target: { hung: true } })
  // The dump must come back with what it could read and name the hung window, not wait for it.
  expect(await run(['dump', `--hwnd=${id}`, '--total-ms=2000'])).toMatchObject({
    partial: true,
    windows: [{ id, status: 'hung' }],
  })
  expect(await run(['hittest', `${x + 50}`, `${y + 50}`])).toMatchObject({ role: 'AXWindow', window: { id } })
  expect(await run(['focused'])).toEqual({ ok: true, none: true })
  hung.kill()
})

test('releases the keys that a killed helper held down', async () => {
  const helper = wine.startHelper('serve')
  const run = serveHelper(helper)
  // An answer to this shows that the helper is up and takes commands.
  await run(['frontapp'])
  const isDown = () => wine.runScript(script('key-is-down.ts'), String(SHIFT))
  // Not awaited, because the helper is killed during the hold. Its output then ends and run
  // rejects, which would otherwise be reported as an unhandled error.
  void run(['hold_key', 'shift+f12', '600000']).catch(() => {})
  // The key must first be seen down, or the check after the kill would pass without proving a
  // release.
  await soon(isDown).toBe('true')
  helper.kill()
  await soon(isDown).toBe('false')
})

test('reads the console of another process and types into it', async () => {
  // Node's parent is the cmd.exe that runs the batch file, so this writes the id of the process
  // whose console is to be read.
  await writeFile(
    join(wine.drive, 'pid.cjs'),
    `require('fs').writeFileSync('C:\\\\pid.txt', String(process.ppid))`,
  )
  // The @ signs keep cmd.exe from echoing the commands, so the greeting is the first text in the
  // console.
  await writeFile(join(wine.drive, 'start.bat'), `@echo hello there\r\n@"${wine.node}" C:\\pid.cjs\r\n`)
  // The inner cmd.exe gets a console of its own, and /k keeps it open for typing after the batch
  // file has ended.
  wine.start('cmd.exe', ['/c', 'start', 'cmd.exe', '/k', 'C:\\start.bat'])
  const readPid = () => readFile(join(wine.drive, 'pid.txt'), 'utf8').catch(() => '')
  await soon(readPid).toMatch(/\d/)
  const pid = await readPid()
  const runOnce = async (args: string[], input = '') => {
    const program = wine.startHelper('console', ...args)
    // Closes the input even when there is nothing to send, so a command that reads to the end can
    // go on.
    program.input.end(input)
    return JSON.parse(await text(program.output))
  }
  expect(await runOnce(['read', pid, '50'])).toMatchObject({
    ok: true,
    text: expect.stringMatching(/^hello there/),
  })
  expect(await runOnce(['write', pid], JSON.stringify({ text: 'echo milk', enter: true }))).toEqual({
    ok: true,
  })
  // The word must stand alone on its line. The typed "echo milk" would not match, so this proves
  // that the shell ran the command.
  await soon(() => runOnce(['read', pid, '50'])).toMatchObject({ text: expect.stringMatching(/\nmilk\n/) })
})
