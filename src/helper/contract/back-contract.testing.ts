import { beforeAll, expect, test } from 'vitest'
import { soon } from '../../../tests/soon.testing.ts'
import { centreOf } from '../../shared/desktop/frame.ts'
import type { HelperElement, HelperReplies } from '../../shared/desktop/helper/commands.ts'

/** A desktop with an app in front, whose window has a text field. */
export interface Desk {
  /** Runs a command, and returns its reply. */
  run(args: readonly string[], input?: string): Promise<object>
  /** The app in front. */
  app: string
  /** The tag of its text field, "textfield" or "textarea". */
  field: string
  /** The system's chord that selects all text. */
  selectAll: string
  /** Reads the field without the helper. */
  typed(): string | Promise<string>
  /** Shows a web page with a link, for a system whose browsers tell of such elements. */
  showLink?(): Promise<{ pid: number; caption: string; isPressed(): boolean | Promise<boolean> }>
  /** Opens a dialog, and returns the name of the button that Return presses. */
  openDialog?(): Promise<{ pid: number; button: string }>
}

const TEXT = 'milk 牛奶 €'

/** What Jarn needs of every system's helper to carry out an ask. */
export function testBack(setUp: () => Promise<Desk>): void {
  let desk: Desk
  const ask = async <Word extends keyof HelperReplies>(word: Word, ...args: (string | number)[]) =>
    (await desk.run([word, ...args.map(String)])) as HelperReplies[Word] & { error?: string }

  beforeAll(async () => {
    desk = await setUp()
  })

  // The time for a reading may pass before it has reached the field.
  const findField = (): Promise<HelperElement> =>
    soon.passes(async () => {
      const { pid } = await ask('frontapp')
      const { elements } = await ask('dump', `--pid=${pid}`, '--total-ms=2000')
      const field = elements.find(({ tag }) => tag === desk.field)
      expect(field).toBeDefined()
      return field!
    })

  test('names the app in front, and lists it among the running apps and the windows', async () => {
    const front = await ask('frontapp')
    expect(front).toMatchObject({ ok: true, name: desk.app, pid: expect.any(Number) })
    expect(await ask('meeting')).toMatchObject({ front: desk.app })
    expect((await ask('runningapps')).apps).toContainEqual(expect.objectContaining({ pid: front.pid }))
    const { windows } = await ask('listwindows')
    const window = windows.find(({ pid }) => pid === front.pid)
    expect(window).toMatchObject({ id: expect.any(Number), app: desk.app, w: expect.any(Number) })
    expect(await ask('raisewindow', `--pid=${front.pid}`, `--id=${window!.id}`)).toMatchObject({ ok: true })
    expect((await ask('sysmodal')).windows).toContainEqual(expect.objectContaining({ pid: front.pid }))
  })

  test('finds a field, clicks it, types any characters into it, and reads them back', async () => {
    const { x, y } = centreOf(await findField())
    const { pid } = await ask('frontapp')
    expect(await ask('hittest', x, y)).toMatchObject({ ok: true, pid, tag: desk.field })
    expect(await ask('clickat', x, y, 'left')).toMatchObject({ ok: true, via: 'input' })
    await soon(() => ask('focused')).toMatchObject({ ok: true, editable: true })
    expect(await ask('keys', desk.selectAll)).toMatchObject({ ok: true })
    expect(await ask('typefocus', TEXT)).toMatchObject({ ok: true, focused: true, verified: true })
    await soon(async () => desk.typed()).toBe(TEXT)
    expect((await findField()).value).toBe(TEXT)
    await ask('keys', 'backspace')
    await ask('typeraw', '$')
    await soon(async () => desk.typed()).toBe(`${TEXT.slice(0, -1)}$`)
  })

  test('presses a link by its caption, which is an element of its own', async ({ skip }) => {
    if (!desk.showLink) skip()
    const { pid, caption, isPressed } = await desk.showLink!()
    const rows = await soon.passes(async () => {
      const { elements } = await ask('dump', `--pid=${pid}`)
      const named = elements.filter(({ label }) => label === caption)
      expect(named.map(({ tag }) => tag)).toEqual(['link', 'text'])
      return named
    })
    const { x, y } = centreOf(rows[1]!)
    expect(await ask('hittest', x, y)).toMatchObject({ tag: 'text', title: caption })
    expect(await ask('pressat', x, y, '--row-tag=link', '--row-label=Elsewhere')).toMatchObject({
      error: 'target-mismatch',
    })
    expect(await isPressed()).toBe(false)
    const press = await ask('pressat', x, y, '--row-tag=text', `--row-label=${caption}`)
    expect(press).toMatchObject({ ok: true, hit: { role: 'AXLink' } })
    await soon(async () => isPressed()).toBe(true)
  })

  test('marks the button of a dialog that Return presses', async ({ skip }) => {
    if (!desk.openDialog) skip()
    const { pid, button } = await desk.openDialog!()
    await soon.passes(async () => {
      const { elements } = await ask('dump', `--pid=${pid}`)
      expect(elements.filter(({ isDefault }) => isDefault).map(({ label }) => label)).toEqual([button])
    })
  })

  test.each<[string[], string]>([
    [['dance'], 'unknown-command'],
    [['clickat', '1'], 'usage'],
    [['keys', 'cmd+nothing'], 'unsupported-key'],
    [['raisewindow', '--pid=1'], 'window-not-found'],
  ])('refuses %j with "%s"', async (args, error) => {
    expect(await desk.run(args)).toMatchObject({ ok: false, error })
  })
}
