// biome-ignore-all lint/suspicious/noArrayIndexKey: cells have no identity but their position
import type { PropsOf } from '../../../shared/answers/show/components.ts'
import kit from '../visuals/visuals.module.css'
import styles from './show.module.css'

/**
 * Limits both the cells in a row and the number of rows.
 */
const MAX_SIDE = 10

export function Grid({ cells, highlight = [], label }: PropsOf<'Grid'>) {
  // Empty rows are dropped before the rows are counted, so they do not use up any of the ten
  // places.
  const rows = cells
    .map((row) => row.slice(0, MAX_SIDE))
    .filter((row) => row.length > 0)
    .slice(0, MAX_SIDE)
  if (rows.length === 0) return null
  // As text, the pair [1, 2] and the string "1,2" are equal, so either form marks the third cell
  // of the second row.
  const isHot = (row: number, column: number) => highlight.some((entry) => `${entry}` === `${row},${column}`)
  // A highlight that hits no visible cell must not dim the whole grid.
  const dimmed = rows.some((row, at) => row.some((_, column) => isHot(at, column)))
  return (
    <div className={styles.grid} data-dimmed={dimmed}>
      <table>
        <tbody>
          {rows.map((row, at) => (
            <tr key={at}>
              {row.map((cell, column) => (
                <td key={column} data-hot={isHot(at, column)}>
                  {cell}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
      <p className={kit.sub}>{label}</p>
    </div>
  )
}
