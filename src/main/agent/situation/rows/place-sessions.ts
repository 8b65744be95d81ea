import type { SessionRow } from '../../../../shared/loop/situation.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { barTitleKey } from '../../../desktop/terminals/tabs/tab-row.ts'
import type { TermTabRow } from '../readers.ts'

export interface OwnedWindow {
  id: string
  pid?: number
  title?: string
}

const only = <Item>(items: readonly Item[]) => (items.length === 1 ? items[0] : undefined)

function windowByTitle(
  { title = '' }: SessionRow,
  tab: TermTabRow | undefined,
  windows: readonly OwnedWindow[],
) {
  const key = barTitleKey(title)
  const own = windows.filter(({ pid }) => key && pid !== undefined && pid === tab?.pid)
  const equal = own.filter((window) => barTitleKey(window.title ?? '') === key)
  return only(
    equal.length > 0 ? equal : own.filter((window) => barTitleKey(window.title ?? '').startsWith(key)),
  )?.id
}

/** Adds each session's window and its neighbours in the tab bar, where they are certain. `tabs` go with `rows` by index. */
export function placeSessions(
  rows: readonly SessionRow[],
  tabs: readonly (TermTabRow | undefined)[],
  windows: readonly OwnedWindow[],
): SessionRow[] {
  const byTitle = rows.map((row, at) => windowByTitle(row, tabs[at], windows))
  return rows.map((row, at) => {
    const tab = tabs[at]
    if (!tab) return row
    // A window's title is that of its selected tab, so the other tabs take the window from that one.
    const ofTwin = byTitle.find(
      (id, other) => id && tab.tab >= 0 && tabs[other]?.pid === tab.pid && tabs[other]?.window === tab.window,
    )
    const neighbour = (offset: number) =>
      only(
        rows.filter(
          (_, other) =>
            tab.bar &&
            tabs[other]?.bar?.bar === tab.bar.bar &&
            tabs[other].bar.index === tab.bar.index + offset,
        ),
      )?.id
    return {
      ...row,
      ...presentFields({ window: byTitle[at] ?? ofTwin, left: neighbour(-1), right: neighbour(1) }),
    }
  })
}
