import { cutCharsSafe } from '../../../util/cut-text.ts'
import { oneLine } from '../../../util/one-line.ts'

/** As long as a saved fact can be, so that the user sees all that is forgotten. */
const CONFIRM_ITEM_CHARS = 400
export const CONFIRM_ITEMS_MAX = 50

const distinctLines = (items: readonly unknown[], max?: number): string[] => [
  ...new Set(items.map((item) => oneLine(String(item ?? ''), max)).filter(Boolean)),
]

/** The items that a confirm card lists. */
export const boundItems = (items: readonly unknown[]): string[] =>
  distinctLines(items, CONFIRM_ITEM_CHARS).slice(0, CONFIRM_ITEMS_MAX)

/** How many distinct items there are, including those that `boundItems` leaves out. */
export const countItems = (items: readonly unknown[]): number => distinctLines(items).length

/** The folder that all paths share, and each path below it. Without one, `dir` is empty. */
export function commonDir(items: readonly string[]): { dir: string; names: string[] } {
  const unshared = { dir: '', names: [...items] }
  if (items.length < 2 || !items.every((item) => /^[~/]/.test(item))) return unshared
  const paths = items.map((item) => item.split('/'))
  const first = paths[0]!
  let shared = 0
  while (paths.every((path) => shared < path.length - 1 && path[shared] === first[shared])) shared++
  const dir = first.slice(0, shared).join('/')
  return dir ? { dir, names: paths.map((path) => path.slice(shared).join('/')) } : unshared
}

/** The items as one line. `total` counts the items that the list already leaves out. */
export function itemsPreview(items: readonly string[], limit = 400, total = items.length): string {
  if (total <= 1) return cutCharsSafe(items[0] ?? '', limit)
  // The items that are left out may lie in other folders.
  const { dir, names } = total > items.length ? { dir: '', names: items } : commonDir(items)
  const head = `${total} items${dir && ` in ${dir}`}: `
  const lineWith = (count: number) =>
    head + [...names.slice(0, count), ...(count < total ? [`and ${total - count} more`] : [])].join(', ')
  let written = 0
  while (written < names.length && lineWith(written + 1).length <= limit) written++
  return cutCharsSafe(lineWith(written), limit)
}
