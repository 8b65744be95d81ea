import { FIELD_SEPARATOR } from './scripts.ts'

export const isTtyPath = (text: string): boolean => /^\/dev\/ttys?\d+$/.test(text)

/** `window`, `tab` and `session` count from 0. */
interface ItermSession {
  window: number
  tab: number
  session: number
  tty: string
  title: string
  current: boolean
  /** The number of tabs in its window, and of sessions in its tab. */
  tabs: number
  sessions: number
}

export function parseItermSessionList(out: string): ItermSession[] {
  return out.split('\n').flatMap((line) => {
    const fields = line.split(FIELD_SEPARATOR)
    const [window = 0, tab = 0, session = 0, , , tabs, sessions] = fields.map(Number)
    const tty = fields[3]?.trim() ?? ''
    const isPlace = [window, tab, session].every((number) => Number.isInteger(number) && number >= 1)
    if (fields.length < 8 || !isPlace || !isTtyPath(tty)) return []
    return {
      window: window - 1,
      tab: tab - 1,
      session: session - 1,
      tty,
      title: fields.slice(7).join(FIELD_SEPARATOR).trim(),
      current: fields[4]!.trim().toLowerCase() === 'true',
      tabs: tabs || 1,
      sessions: sessions || 1,
    }
  })
}

/** The ids of the windows that hold these ttys, in their order and without repeats. */
export function terminalWindowIds(ttys: readonly string[], out: string): number[] {
  const idByTty = new Map<string, number>()
  for (const line of out.split('\n')) {
    const [tty = '', id = ''] = line.split(FIELD_SEPARATOR).map((field) => field.trim())
    if (/^\d+$/.test(id)) idByTty.set(tty, Number(id))
  }
  return [...new Set(ttys.flatMap((tty) => idByTty.get(tty) ?? []))]
}
