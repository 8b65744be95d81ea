/*
 * Turns the first 20 rows of a chart into bars, with negative values in the danger color since
 * BarList draws sizes without their sign.
 */
import type { BarRow } from '../../../../shared/answers/visuals/figures.ts'
import { barFigure } from '../labels.ts'
import { BarList } from './bar-list.tsx'

const MAX_BARS = 20

export function Chart({ bars }: { bars: BarRow[] }) {
  const shown = bars.slice(0, MAX_BARS).map((bar) => ({
    ...bar,
    figure: barFigure(bar),
    color: bar.value < 0 ? 'var(--danger)' : 'var(--show-1)',
  }))
  return <BarList bars={shown} data-slot="chart" />
}
