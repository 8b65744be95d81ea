import { type Commands, pause, Refusal, requestOf } from '../../../../src/helper/program/commands/command.ts'
import type { Point } from '../../../../src/platform/screen.ts'
import type { HelperInputs, UiMapReply } from '../../../../src/shared/desktop/helper/commands.ts'
import type { ScreenElement } from '../accessibility.ts'
import { elementAt } from '../back/elements.ts'
import type { MacForHelper } from '../deps.ts'
import { isRow, roleOf } from '../rows.ts'
import { flat, isOnScreen, type ReadWindow, type Sight } from '../sight.ts'

/** Groups that hold what the person works on, and those that hold an app's own buttons. */
const contentGroups = new Set(['grid', 'listbox', 'log'])
const toolbars = new Set(['banner', 'form', 'region', 'tablist', 'toolbar'])

const rowOf = (element: ScreenElement, order: number, { elements }: ReadWindow) => {
  const { name, value, editable, group, bounds, enabled, help } = element
  const inPage = elements.some(({ role, session }) => role === 'webarea' && session === element.session)
  return {
    id: order,
    ...roleOf(element),
    label: name || value || '',
    labelSource: name ? 'title' : value ? 'value' : 'none',
    frame: flat(bounds),
    group: { role: `AX${group.role.replace(/^./, (first) => first.toUpperCase())}`, label: group.name },
    order,
    inContent: inPage || contentGroups.has(group.role) || editable === true,
    inToolbar: !inPage && toolbars.has(group.role),
    ...(enabled ? {} : { enabled: false as const }),
    ...(help ? { help } : {}),
  }
}

/** The helper's commands that map an app's own buttons. */
export function createUiMapCommands(mac: MacForHelper, sight: Sight): Commands {
  async function scan(pid: number): Promise<UiMapReply> {
    const window = (await sight.read()).find(
      (each) => each.app.pid === pid && isOnScreen(each) && !each.alert,
    )
    if (!window) throw new Refusal('no-window')
    const { title, bounds, elements } = window
    return {
      ok: true,
      window: { role: 'AXWindow', subrole: 'AXStandardWindow', title, frame: flat(bounds) },
      rows: elements
        .filter((element) => isRow(element) && element.visible)
        .map((element, order) => rowOf(element, order, window)),
      partial: false,
    }
  }

  /** Hovers the points one after the other; the pointer goes back to where it was. */
  async function readTooltips(
    points: Point[],
    perMs: number,
    totalMs: number,
    signal: AbortSignal,
  ): Promise<UiMapReply> {
    const deadline = performance.now() + totalMs
    const { pointer } = mac.state()
    const results: UiMapReply['results'] = []
    let stopped: string | undefined
    try {
      for (const [i, point] of points.entries()) {
        if (performance.now() + perMs > deadline) stopped = 'deadline'
        else if (mac.state().personActedAt > Date.now() - perMs) stopped = 'user-active'
        if (stopped) break
        await mac.aim('jarn', point)
        await pause(perMs, signal)
        const text = elementAt(await sight.read(), point).element?.help ?? ''
        results.push({ i, text, window: text !== '', via: 'help' })
      }
    } finally {
      // If the person moved the pointer, it is left where it is.
      if (stopped !== 'user-active') await mac.aim('jarn', pointer)
    }
    const { x, y } = mac.state().pointer
    const restored = x === pointer.x && y === pointer.y
    return { ok: true, results, ...(stopped ? { stopped } : {}), restored }
  }

  return {
    uimap({ input, signal }) {
      const asked = requestOf<HelperInputs['uimap']>(input)
      return asked.op === 'scan'
        ? scan(asked.pid)
        : readTooltips(asked.points, asked.perMs, asked.totalMs, signal)
    },
  }
}
