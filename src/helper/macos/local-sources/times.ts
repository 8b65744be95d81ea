import { Refusal } from '../../program/commands/command.ts'

const DAY = /^\d{4}-\d\d-\d\d$/

const pad = (value: number) => String(value).padStart(2, '0')

/** "2026-09-24" */
export function dayText(ms: number): string {
  const date = new Date(ms)
  return `${date.getFullYear()}-${pad(date.getMonth() + 1)}-${pad(date.getDate())}`
}

/** "2026-09-24T15:00:00", in local time, as the tools take it too. */
export function timeText(ms: number): string {
  const date = new Date(ms)
  return `${dayText(ms)}T${[date.getHours(), date.getMinutes(), date.getSeconds()].map(pad).join(':')}`
}

/** Reads a day or a time. Without an offset it is local time. Undefined stays so; anything else that is no date is refused. */
export function readTime(said: unknown): { at: number; isDay: boolean } | undefined {
  if (said === undefined || said === null || said === '') return undefined
  const text = String(said).trim()
  const isDay = DAY.test(text)
  const at = Date.parse(isDay ? `${text}T00:00` : text.replace(' ', 'T'))
  if (Number.isNaN(at)) throw new Refusal('bad_input', { detail: `"${text}" is no date` })
  return { at, isDay }
}

/** The last moment of a day, or the time itself. */
export function endOf({ at, isDay }: { at: number; isDay: boolean }): number {
  return isDay ? new Date(at).setHours(23, 59, 59, 0) : at
}
