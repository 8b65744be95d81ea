/*
 * Lists the menu items of an app and presses one by its path of titles. Both start from the menus
 * of the bar and go down level by level, where each item holds a menu and that menu holds the next
 * items. `list` walks the whole tree within a time limit, while `press` follows one path afresh,
 * so a path taken from an earlier list fails if the titles have changed since.
 */
import type { MenuItem, Menus } from '../../program/back.ts'
import { Refusal } from '../../program/commands/command.ts'
import type { Ref } from '../system/functions.ts'
import type { Objects } from '../system/objects.ts'
import type { Attributes } from './attributes.ts'
import { ifReadable } from './read-window.ts'

const MAX_DEPTH = 6
const LIST_MS = 3000

/** The bits of an item's modifiers. The command key counts unless the last one is set. */
const [SHIFT, OPTION, CONTROL, NO_COMMAND] = [1, 2, 4, 8] as const

const ATTRIBUTES = [
  ...(['AXTitle', 'AXEnabled', 'AXMenuItemMarkChar', 'AXMenuItemCmdChar'] as const),
  ...(['AXMenuItemCmdModifiers', 'AXChildren'] as const),
] as const

function keysOf(character: string | undefined, modifiers: number): string | undefined {
  if (!character?.trim()) return undefined
  // Dividing by the bit and rounding down moves it to the last place, where an odd number means
  // set. For 5, the bits 1 and 4 are set, so the letter N gives 'cmd+ctrl+shift+n'; for 0 it gives
  // 'cmd+n'.
  const has = (bit: number) => Math.floor(modifiers / bit) % 2 === 1
  const held = [
    !has(NO_COMMAND) && 'cmd',
    has(CONTROL) && 'ctrl',
    has(OPTION) && 'alt',
    has(SHIFT) && 'shift',
  ]
  return [...held.filter(Boolean), character.toLowerCase()].join('+')
}

/** Other apps' menu bars, which can be read and pressed while they are closed. */
export function createMenus(objects: Objects, { app, read, readAll, perform }: Attributes): Menus {
  const { textOf, numberOf, booleanOf, listOf, elementOf } = objects

  /** The menus of the bar, without the system's own at its start. */
  function menusOf(pid: number): Ref[] {
    const bar = elementOf(read(app(pid), 'AXMenuBar'))
    if (!bar) throw new Refusal('menu-bar')
    return listOf(read(bar, 'AXChildren')).slice(1)
  }

  /** Between an item and the items below it lies their menu. */
  const itemsBelow = (children: readonly Ref[]) =>
    children.flatMap((menu) => listOf(read(menu, 'AXChildren')))

  return {
    list: async (pid) =>
      objects.release(() => {
        const deadline = performance.now() + LIST_MS
        const items: MenuItem[] = []
        let partial = false

        function visit(refs: readonly Ref[], above: readonly string[]): void {
          for (const ref of refs) {
            // The return leaves only this level, but the levels above check the same deadline
            // before their next item, so the whole walk ends. Items found until then are kept, and
            // `partial` tells that some are missing.
            if (performance.now() > deadline) {
              partial = true
              return
            }
            const facts = ifReadable(() => readAll(ref, ATTRIBUTES))
            const title = textOf(facts?.AXTitle)
            // A line between two groups of items has no title.
            if (!facts || !title) continue
            const path = [...above, title]
            const children = listOf(facts.AXChildren)
            // An item at the sixth level isn't opened any more, and is listed as if nothing lay
            // below it. The same happens when its menu can't be read.
            const below = path.length < MAX_DEPTH ? (ifReadable(() => itemsBelow(children)) ?? []) : []
            // An item with others below it only adds its title to their paths and isn't listed
            // itself.
            if (below.length > 0) {
              visit(below, path)
              continue
            }
            const keys = keysOf(textOf(facts.AXMenuItemCmdChar), numberOf(facts.AXMenuItemCmdModifiers) ?? 0)
            // An item counts as enabled unless the app says it isn't, and any mark at all makes it
            // `checked`.
            items.push({
              path,
              enabled: booleanOf(facts.AXEnabled) !== false,
              checked: Boolean(textOf(facts.AXMenuItemMarkChar)),
              ...(keys ? { keys } : {}),
            })
          }
        }

        visit(menusOf(pid), [])
        return { items, partial }
      }),

    press: async (pid, path) =>
      objects.release(() => {
        let items = menusOf(pid)
        let found: Ref | undefined
        for (const title of path) {
          // Titles must match exactly, and of two equal ones on a level the first is taken. For
          // the path File, New, the first round finds File in the bar and the second looks for New
          // only among the items below it.
          found = items.find((item) => textOf(read(item, 'AXTitle')) === title)
          if (!found) throw new Refusal('not-found', { missing: title })
          items = itemsBelow(listOf(read(found, 'AXChildren')))
        }
        // Only an empty path gets here without an item, as a missing title has thrown above.
        if (!found) throw new Refusal('usage')
        // Only the last item is asked, so a disabled one further up doesn't stop the press.
        if (booleanOf(read(found, 'AXEnabled')) === false) throw new Refusal('disabled')
        perform(found, 'AXPress')
      }),
  }
}
