/*
 * Lists the visible controls of an app's window as rows, and looks up the tooltips of given
 * points. Both ways start from a fresh reading of the screen and change nothing on it. A scan
 * takes the app's first on-screen window that isn't an alert, and refuses when there is none.
 */
import { type Commands, Refusal, requestOf } from '../../../../src/helper/program/commands/command.ts'
import type { Point } from '../../../../src/platform/screen.ts'
import type { HelperInputs, UiMapReply } from '../../../../src/shared/desktop/helper/commands.ts'
import type { ScreenElement } from '../accessibility.ts'
import { elementAt } from '../back/elements.ts'
import { isRow, roleOf } from '../rows.ts'
import { flat, isOnScreen, type ReadWindow, type Sight } from '../sight.ts'

/** Groups that hold what the person works on, and those that hold an app's own buttons. */
const contentGroups = new Set(['grid', 'listbox', 'log'])
const toolbars = new Set(['banner', 'form', 'region', 'tablist', 'toolbar'])

/**
 * The id and the order are the position among the visible rows of this scan, from 0. An id from an
 * earlier scan may therefore mean another element now.
 */
const rowOf = (element: ScreenElement, order: number, { elements }: ReadWindow) => {
  const { name, value, editable, group, bounds, enabled, help } = element
  // A web area of the same session makes the element part of a page. It then counts as content and
  // never as toolbar, even when its group is a toolbar of that page.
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
export function createUiMapCommands(sight: Sight): Commands {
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

  /** Elements tell their tooltips, so the pointer needn't move. */
  async function readTooltips(points: Point[]): Promise<UiMapReply> {
    const windows = await sight.read()
    // All points are looked up in the same reading. Each result carries the index of its point,
    // and a point without an element or a help text still gets a result, only without text.
    const results = points.map((point, i) => {
      const text = elementAt(windows, point).element?.help
      return { i, ...(text ? { text } : {}), window: false, via: 'help' }
    })
    return { ok: true, results, restored: true }
  }

  return {
    uimap({ input }) {
      const asked = requestOf<HelperInputs['uimap']>(input)
      return asked.op === 'scan' ? scan(asked.pid) : readTooltips(asked.points)
    },
  }
}
