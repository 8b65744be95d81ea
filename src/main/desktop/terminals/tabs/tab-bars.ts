import { barTitleKey, type ListedTab, type TabBarPlace, type TabGroup } from './tab-row.ts'

const keysFit = (a: string, b: string) =>
  a !== '' && b !== '' && (a === b || a.startsWith(`${b} `) || b.startsWith(`${a} `))

/** The positions of all bars. macOS lists a bar once for each of its tabs, so repeats are skipped. */
function positionsOf(groups: readonly TabGroup[]) {
  const seen = new Set<string>()
  return groups.flatMap(({ tabs }, window) => {
    const keys = tabs.map(({ title }) => barTitleKey(title))
    if (tabs.length < 2 || seen.has(keys.join('\0'))) return []
    seen.add(keys.join('\0'))
    const activeIndex = tabs.findIndex(({ selected }) => selected)
    return keys.map((key, index) => ({ key, name: `ax${window}`, index, count: keys.length, activeIndex }))
  })
}

/** Places rows into the application's tab bars by title. An ambiguous title gets no place. */
export function withTabBars(rows: readonly ListedTab[], groups: readonly TabGroup[]): ListedTab[] {
  const positions = positionsOf(groups)
  const claims = rows.map(({ title }) => {
    const fitting = positions.filter(({ key }) => keysFit(key, barTitleKey(title)))
    return fitting.length === 1 ? fitting[0] : undefined
  })
  return rows.map((row, at) => {
    const claim = claims[at]
    if (!claim || claims.indexOf(claim) !== claims.lastIndexOf(claim)) return row
    const { name, index, count, activeIndex } = claim
    const active = activeIndex < 0 ? row.selected : activeIndex === index
    return { ...row, bar: { bar: `${row.app}:${row.pid}:${name}`, index, count, active } }
  })
}

/** Places the rows that have no bar yet by their tab numbers. Split panes share one position. */
export function placeTabs(rows: readonly ListedTab[]): ListedTab[] {
  const keyOf = ({ app, pid, window }: ListedTab) => `${app}:${pid}:w${window}`
  const windows = Map.groupBy(
    rows.filter(({ bar, tab }) => !bar && tab >= 0),
    keyOf,
  )
  return rows.map((row) => {
    const group = windows.get(keyOf(row)) ?? []
    const tabs = [...new Set(group.map(({ tab }) => tab))].sort((a, b) => a - b)
    if (!group.includes(row) || tabs.length < 2) return row
    const active = group.some(({ tab, selected }) => tab === row.tab && selected)
    const bar: TabBarPlace = { bar: keyOf(row), index: tabs.indexOf(row.tab), count: tabs.length, active }
    return { ...row, bar }
  })
}
