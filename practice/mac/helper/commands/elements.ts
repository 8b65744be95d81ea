import {
  type Commands,
  numbersOf,
  pointOf,
  Refusal,
  readOptions,
  requestOf,
  shows,
} from '../../../../src/helper/program/commands/command.ts'
import { buttonOf, modifiersOf } from '../../../../src/helper/program/commands/pointer.ts'
import type { Point } from '../../../../src/platform/screen.ts'
import type { HelperInputs } from '../../../../src/shared/desktop/helper/commands.ts'
import type { ScreenElement } from '../accessibility.ts'
import { ACTIONS, elementAt } from '../back/elements.ts'
import { heldKeys } from '../back/input.ts'
import type { MacForHelper } from '../deps.ts'
import { callOn } from '../nodes.ts'
import { hitOf, isRow, kindOf, rowOf } from '../rows.ts'
import { isOnScreen, type ReadWindow, type Sight } from '../sight.ts'

/** How long an app may take to show what a press did. */
const CHANGE_MS = 300
const SCROLL_STEP = 100

/** Roles that can be pressed directly. Anything else needs a real click. */
const pressable = new Set(['button', 'checkbox', 'link', 'menuitem', 'radio', 'tab'])

/** Scrolls the element's scroll container. Returns its position before and after. */
const scrollAround = `function (x, y) {
  let box = this
  const scrolls = () => {
    const { overflowX, overflowY } = getComputedStyle(box)
    return /auto|scroll/.test(y ? overflowY : overflowX) &&
      (y ? box.scrollHeight > box.clientHeight : box.scrollWidth > box.clientWidth)
  }
  while (box.parentElement && !scrolls()) box = box.parentElement
  if (!box.parentElement) box = document.scrollingElement
  const place = () => (y ? box.scrollTop : box.scrollLeft)
  const before = place()
  box.scrollBy({ left: x, top: y, behavior: 'instant' })
  const end = y ? box.scrollHeight - box.clientHeight : box.scrollWidth - box.clientWidth
  return { before, after: place(), end }
}`

/** The helper's commands that act on apps without the person's pointer or keyboard. */
export function createElementCommands(mac: MacForHelper, sight: Sight): Commands {
  const { devtools, input } = mac
  const call = <T>(element: ScreenElement, script: string, ...args: unknown[]) =>
    callOn<T>(devtools, element, script, ...args)

  async function find(at: Point) {
    const { window, element } = elementAt(await sight.read(), at)
    if (!window) throw new Refusal('nothing-there')
    return { window, element }
  }

  const stateOf = (window: ReadWindow | undefined) => JSON.stringify(window?.elements ?? null)

  /** Makes a real click, then restores the person's pointer and focus. */
  async function clickUnnoticed(at: Point, kind: string, mods: string | undefined, signal: AbortSignal) {
    const { pointer, frontApp } = mac.state()
    const count = { double: 2, triple: 3 }[kind] ?? 1
    const [button, held] = [buttonOf(count > 1 ? 'left' : kind), heldKeys(modifiersOf(mods))]
    const front = (await sight.windows()).find((each) => each.app.name === frontApp && isOnScreen(each))
    await mac.aim('behind', at)
    if (!signal.aborted) await input.click('behind', at, button, count, held)
    await mac.aim('behind', pointer)
    if (front && mac.state().frontApp !== frontApp) {
      await mac.screen.call('changeWindow', { window: front.id, focus: true })
    }
  }

  async function press(element: ScreenElement) {
    if (!element.enabled) throw new Refusal('disabled', { hit: hitOf(element) })
    await call(element, ACTIONS.press)
  }

  const allRows = (windows: ReadWindow[], pid: number | undefined) =>
    windows
      .filter((window) => isOnScreen(window) && (pid === undefined || window.app.pid === pid))
      .flatMap((window) => window.elements.filter(isRow).map((element) => ({ element, window })))

  return {
    async pidclick({ args, signal }) {
      const started = performance.now()
      const { options, rest } = readOptions(args)
      const at = pointOf(rest)
      const kind = rest[2] ?? 'left'
      const { window, element } = await find(at)
      const before = stateOf(window)
      const pressed = element && kind === 'left' && !options.mods && pressable.has(kindOf(element).tag)
      if (pressed) await press(element)
      else await clickUnnoticed(at, kind, options.mods, signal)
      const changed = await shows(
        async () => stateOf((await sight.read()).find(({ id }) => id === window.id)) !== before,
        CHANGE_MS,
        signal,
      )
      return {
        ok: true,
        method: pressed ? 'ax-press' : 'posted',
        delivery: changed ? 'exact' : 'posted-unverified',
        evidence: changed
          ? 'the window changed after the click'
          : 'the window did not change after the click',
        pid: window.app.pid,
        windowId: window.id,
        settleMs: Math.round(performance.now() - started),
        changed,
        cursorMoved: false,
        ...(element ? { hit: hitOf(element) } : {}),
      }
    },

    async pidscroll({ args }) {
      const started = performance.now()
      const { options, rest } = readOptions(args)
      const [amount] = numbersOf([options.amount ?? '1'])
      const way = { up: [0, -1], down: [0, 1], left: [-1, 0], right: [1, 0] }[options.dir ?? '']
      if (!way) throw new Refusal('bad-direction')
      const { window, element } = await find(pointOf(rest))
      if (!element) throw new Refusal('nothing-there')
      const [x, y] = way.map((part) => part * amount! * SCROLL_STEP)
      const moved = await call<{ before: number; after: number; end: number }>(element, scrollAround, x, y)
      const changed = moved.after !== moved.before
      const atEdge = (x! + y! < 0 && moved.after <= 0) || (x! + y! > 0 && moved.after >= moved.end - 1)
      return {
        ok: true,
        method: 'ax-scroll',
        pid: window.app.pid,
        settleMs: Math.round(performance.now() - started),
        changed,
        verifiable: true,
        atEdge,
        cursorMoved: false,
        scroll: { axis: y ? 'v' : 'h', before: moved.before, after: moved.after },
      }
    },

    async scrollto({ args }) {
      const [pid] = numbersOf(args.slice(0, 1))
      const text = args.at(-1)?.trim().toLowerCase()
      if (args.length < 2 || !text) throw new Refusal('usage')
      const rows = allRows(await sight.read(), pid)
      const named = (test: (name: string) => boolean) =>
        rows.find(({ element }) => test(element.name.trim().toLowerCase()))?.element
      const exact = named((name) => name === text)
      const element = exact ?? named((name) => name.includes(text))
      if (!element) throw new Refusal('text-not-found')
      await call(element, ACTIONS['scroll-to-visible'])
      return {
        ok: true,
        method: 'ax-scroll-to-visible',
        changed: !element.visible,
        exact: exact !== undefined,
      }
    },

    async axfind({ input }) {
      const started = performance.now()
      const { pid, role = '', text = '', limit = 10 } = requestOf<HelperInputs['axfind']>(input)
      const elements = allRows(await sight.read(), pid)
        .filter(({ element }) => {
          const { tag, role: long } = kindOf(element)
          const fits = !role || [tag, long.toLowerCase()].includes(role.toLowerCase())
          return fits && element.name.toLowerCase().includes(text.toLowerCase())
        })
        .slice(0, limit)
        .map(({ element, window }) => ({ ...rowOf(element, window, 0), pid: window.app.pid }))
      return { ok: true, elements, method: 'tree', ms: Math.round(performance.now() - started) }
    },
  }
}
