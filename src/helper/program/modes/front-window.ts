import { ask, type Session } from '../session.ts'

/** Reads which app is in front, its windows from front to back, and the display that has the first of them. */
export async function readFront(session: Session) {
  const [app, list] = await Promise.all([
    ask(session, 'frontapp'),
    ask(session, 'listwindows', '--no-ax-probe'),
  ])
  const windows = list.windows.filter(({ pid, onScreen }) => pid === app.pid && onScreen !== false)
  const { displays = [] } = list
  const display = displays.find(({ id }) => id === windows[0]?.display) ?? displays[0]
  if (!display) throw new Error('no-display')
  return { app, windows, display }
}
