import type { SessionRow } from '../../../../../shared/loop/situation.ts'

const FIELDS = [
  ['kind', 'kind'],
  ['cli', 'cli'],
  ['model', 'model'],
  ['project', 'project'],
  ['cwd', 'cwd'],
] as const

/** Describes sessions for the planner, so that it can choose one or ask the user. */
export function describe(rows: readonly SessionRow[], ids: readonly string[]): string {
  return ids
    .map((id) => {
      const row = rows.find((each) => each.id === id)
      if (!row) return id
      const fields = FIELDS.flatMap(([label, key]) => (row[key] ? [`${label}=${row[key]}`] : []))
      const age = row.age_min === undefined ? [] : [`age=${row.age_min}m`]
      return [id, ...fields, ...age, ...(row.front ? ['front'] : [])].join(' ')
    })
    .join('; ')
}
