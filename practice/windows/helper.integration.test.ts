import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { testBack } from '../../src/helper/contract/back-contract.testing.ts'
import { centreOf } from '../../src/shared/desktop/frame.ts'
import type { HelperElement } from '../../src/shared/desktop/helper/commands.ts'
import { soon } from '../../tests/soon.testing.ts'
import { startWine, type Wine, type WineProgram } from './wine.ts'

const HELPER = join(import.meta.dirname, '../../src/helper/windows/main.ts')
const RIGHT_CTRL = 0xa3
const TEXT = 'milk 牛奶 €'

let wine: Wine

beforeAll(async () => {
  wine = await startWine()
})
afterAll(() => wine?.stop())

/** Keeps a helper running, and returns a function that runs commands in it. */
function serveHelper() {
  const helper = wine.startScript(HELPER, 'serve')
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
    while ((await run(['frontapp'])).name !== 'notepad') await sleep(100)
  })
  afterAll(() => notepad?.kill())

  testBack(async () => ({
    run,
    app: 'notepad',
    field: 'textarea',
    selectAll: 'ctrl+a',
    typed: () => wine.runScript(join(import.meta.dirname, 'read-notepad.ts')),
  }))

  test('saves a text with a click on the button of the dialog', async () => {
    const click = async (tag: string, label: string) => {
      const { elements } = await run(['dump', '--total-ms=2000'])
      const named = (element: HelperElement) => element.tag === tag && element.label === label
      const { x, y } = centreOf(elements.find(named))
      return run(['clickat', `${x}`, `${y}`, 'left'])
    }
    await run(['keys', 'ctrl+a'])
    await run(['typeraw', TEXT])
    await run(['keys', 'ctrl+s'])
    await soon(() => run(['focused'])).toMatchObject({ in_dialog: true, editable: true })
    await run(['keys', 'ctrl+a'])
    await run(['typeraw', 'C:\\shopping.txt'])
    // The last encoding is UTF-8. Notepad's own would lose most of the text.
    await click('combobox', 'Encoding:')
    await run(['keys', 'end'])
    await run(['keys', 'enter'])
    expect(await click('button', 'Save')).toMatchObject({
      ok: true,
      hit: { role: 'AXButton', label: 'Save' },
    })
    await soon(() => readFile(join(wine.drive, 'shopping.txt'), 'utf8').catch(() => '')).toContain(TEXT)
  })
})

test('reports the press and the release of the right Ctrl key', async () => {
  const monitor = wine.startScript(HELPER, 'ptt-monitor', '--trigger=rctrl')
  const lines = createInterface(monitor.output)[Symbol.asyncIterator]()
  const next = async (wanted: string) => {
    for (;;) if ((await lines.next()).value?.startsWith(wanted)) return
  }
  await next('ready')
  const pressed = wine.runScript(join(import.meta.dirname, 'press-key.ts'), String(RIGHT_CTRL), '300')
  await next('down')
  await next('up')
  await pressed
  monitor.kill()
})
