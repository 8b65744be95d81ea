/*
 * Draws a share's day as a price, a small line chart and a row of facts. The quote arrives
 * unchecked: parseStockToday has to accept it before stockTodayView turns it into texts and
 * coordinates, and the markup only places these. Line and dots share one scale from 0 to 100 in
 * both directions.
 */
import { parseStockToday } from '../../../../shared/answers/stock/quote.ts'
import { type StockLine, stockTodayView } from '../../../../shared/answers/stock/view.ts'
import { classNames } from '../../../shared/class-names.ts'
import text from '../../controls/text.module.css'
import kit from '../visuals.module.css'
import styles from './figures.module.css'

/**
 * Writes points the way a polyline takes them: (0, 50) and (10, 40) become "0,50 10,40".
 */
const pointsText = (points: StockLine['points']) => points.map(({ x, y }) => `${x},${y}`).join(' ')

/**
 * The drawing is 100 by 100 units and stretches to its box, so a coordinate serves as a percentage
 * too. As an element outside the SVG, the dot is not stretched along with it.
 */
const Dot = ({ x, y }: StockLine['open']) => <i style={{ left: `${x}%`, top: `${y}%` }} />

/** Draws nothing for a quote that is stale, inconsistent or from an unexpected source. */
export function StockToday({ quote }: { quote: unknown }) {
  // The clock is read at each render, so a quote that was drawn before can be refused later.
  const checked = parseStockToday(quote, Date.now())
  if (!checked) return null
  const view = stockTodayView(checked)
  // The dashed line joins the open to the first point, or straight to the latest when there are no
  // points; the solid line is then left out.
  const { open, points, latest } = view.line
  return (
    <div
      className={classNames(kit.panel, kit.padded, kit.stack, styles.stock)}
      data-slot="stock-today"
      data-trend={view.trend}
    >
      <div>
        <p className={kit.line}>
          <strong className={styles.amount}>{view.symbol}</strong>
          <span className={classNames(kit.sub, text.oneLine)}>{view.name}</span>
        </p>
        <p className={styles.price}>
          <span className={kit.figure}>{view.price}</span> {`${view.marker} ${view.change}`.trim()}
        </p>
      </div>
      <div className={styles.trend}>
        <svg viewBox="0 0 100 100" preserveAspectRatio="none" role="img" aria-label={view.summary}>
          <polyline
            points={pointsText([open, points[0] ?? latest])}
            strokeWidth="1.25"
            strokeDasharray="2 3"
          />
          {points.length > 0 && <polyline points={pointsText(points)} strokeWidth="1.75" />}
        </svg>
        <Dot {...open} />
        <Dot {...latest} />
      </div>
      <p className={styles.facts}>
        {[view.openLine, view.rangeLine, view.asOfLine, view.sourceLine].map((fact) => (
          <span key={fact}>{fact}</span>
        ))}
      </p>
    </div>
  )
}
