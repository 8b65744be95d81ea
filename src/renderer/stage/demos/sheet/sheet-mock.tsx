/*
 * Renders a static spreadsheet from the rows and column widths in sheet.ts. A single flag,
 * `fixed`, changes both the formula bar and the total cell, so the two agree. Cells pass through
 * SheetCell, which picks the markup by kind, and the total carries the anchor that the demo looks
 * up to find what was circled.
 */
import {
  ChevronDown,
  CloudCheck,
  Grid2x2,
  Lock,
  PaintRoller,
  Printer,
  Redo2,
  Sheet,
  Star,
  Undo2,
} from 'lucide-react'
import { DemoWindow } from '../shared/demo-window.tsx'
import { WindowControls } from '../shared/window-controls.tsx'
import { type Cell, COLUMNS, ROWS } from './sheet.ts'
import styles from './sheet-mock.module.css'

interface SheetMockProps {
  /** Whether the total shows its value in place of the error. */
  fixed: boolean
  active?: boolean
}

const MENUS = ['File', 'Edit', 'View', 'Insert', 'Format', 'Data']
/**
 * Rendered with displayName as the key, so an icon may appear here once.
 */
const TOOLS = [Undo2, Redo2, Printer, PaintRoller, Grid2x2]

/**
 * The anchor name must match the `target` that SheetDemo passes to useCircledAsk. The repaired
 * value is written out, not computed: $14,250 + $9,870 + $12,640 + $12,160 = $48,920. Change a
 * sales figure in ROWS and this text must change too.
 */
const Total = ({ fixed }: { fixed: boolean }) => (
  <td className={styles.target} data-fixed={fixed || undefined} data-anchor="ws-cell-ref">
    {fixed ? '$48,920' : <b>#REF!</b>}
    <i className={styles.handle} />
  </td>
)

function SheetCell({ cell: { kind, text }, fixed }: { cell: Cell; fixed: boolean }) {
  // The cell's own text is ignored here, because the total depends on `fixed` and not on the row
  // data.
  if (kind === 'target') return <Total fixed={fixed} />
  if (kind === 'region-west' || kind === 'region-east')
    return (
      <td>
        <span className={styles.region} data-region={kind}>
          {text}
        </span>
      </td>
    )
  return <td data-kind={kind}>{text}</td>
}

/** The drawn window of a spreadsheet, whose total in D6 is broken. */
export const SheetsMock = ({ fixed, active }: SheetMockProps) => (
  <DemoWindow width={960} height={610} active={active} className={styles.sheet}>
    <header className={styles.title}>
      <WindowControls />
      <Sheet size={24} className={styles.logo} />
      <strong>Q3 sales by region</strong>
      <Star size={14} />
      <CloudCheck size={15} />
      <span className={styles.share}>
        <Lock size={13} />
        Share
      </span>
    </header>
    <nav className={styles.tools}>
      {MENUS.map((menu) => (
        <span key={menu}>{menu}</span>
      ))}
      <hr />
      {TOOLS.map((Tool) => (
        <Tool key={Tool.displayName} size={15} />
      ))}
      <span>
        100%
        <ChevronDown size={10} />
      </span>
    </nav>
    <p className={styles.formula}>
      <b>D6</b>
      <em>fx</em>
      {fixed ? '=SUM(D2:D5)' : '=SUM(D2:#REF!)'}
    </p>
    <table>
      <colgroup>
        <col style={{ width: 44 }} />
        {COLUMNS.map((width, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a column is identified by its position
          <col key={i} style={{ width }} />
        ))}
      </colgroup>
      <thead>
        <tr>
          <th />
          {COLUMNS.map((_, i) => {
            // Index 0 gives code 65, "A", and index 3 gives 68, "D". The selected column D and the
            // row with r = 5, numbered 6, together point at D6, so moving the total in ROWS means
            // changing both checks and the formula bar.
            const letter = String.fromCharCode(65 + i)
            return (
              <th key={letter} data-selected={letter === 'D' || undefined}>
                {letter}
              </th>
            )
          })}
        </tr>
      </thead>
      <tbody>
        {ROWS.map((cells, r) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a row is identified by its number
          <tr key={r}>
            <th data-selected={r === 5 || undefined}>{r + 1}</th>
            {cells.map((cell, c) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a cell is identified by its position
              <SheetCell key={c} cell={cell} fixed={fixed} />
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  </DemoWindow>
)
