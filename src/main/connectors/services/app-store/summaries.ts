import type { ReportRow } from './report.ts'

const MAX_LISTED = 20

type Amounts = Record<string, number>

const num = (cell: string | undefined): number => Number(cell) || 0
const round2 = (value: number): number => Math.round((value + Number.EPSILON) * 100) / 100

function add(amounts: Amounts, currency: string, amount: number): void {
  amounts[currency] = round2((amounts[currency] ?? 0) + amount)
}

/** Units and proceeds, in total and for each app or product. */
export function summarizeSales(rows: readonly ReportRow[]) {
  const proceeds: Amounts = {}
  const titles = new Map<string, { title: string; units: number; proceeds: Amounts }>()
  let units = 0
  for (const row of rows) {
    const title = row.Title || row.SKU || 'Unknown'
    const entry = titles.get(title) ?? { title, units: 0, proceeds: {} }
    titles.set(title, entry)
    const sold = num(row.Units)
    const currency = row['Currency of Proceeds'] || 'USD'
    const amount = sold * num(row['Developer Proceeds'])
    units += sold
    entry.units += sold
    add(proceeds, currency, amount)
    add(entry.proceeds, currency, amount)
  }
  const byTitle = [...titles.values()].sort((a, b) => b.units - a.units).slice(0, MAX_LISTED)
  return { units, proceeds, byTitle }
}

/** Active subscriptions, in total and for each app. */
export function summarizeSubscriptions(rows: readonly ReportRow[]) {
  const apps = new Map<string, number>()
  for (const row of rows) {
    const app = row['App Name'] || 'Unknown'
    const active = Object.entries(row)
      .filter(([column]) => column.startsWith('Active '))
      .reduce((sum, [, cell]) => sum + num(cell), 0)
    apps.set(app, (apps.get(app) ?? 0) + active)
  }
  const byApp = Array.from(apps, ([app, active]) => ({ app, active })).sort((a, b) => b.active - a.active)
  const total = byApp.reduce((sum, { active }) => sum + active, 0)
  return { total, apps: apps.size, byApp: byApp.slice(0, MAX_LISTED) }
}

/** Units, and what Apple owes in each currency. */
export function summarizeFinance(rows: readonly ReportRow[]) {
  const earnings: Amounts = {}
  let units = 0
  for (const row of rows) {
    if (row['Extended Partner Share'] === undefined) continue
    units += num(row.Quantity)
    add(earnings, row['Partner Share Currency'] || 'USD', num(row['Extended Partner Share']))
  }
  return { units, earnings }
}
