import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { newWindowsOf } from '../../../desktop/terminals/tiling.ts'
import { isVisible } from '../../../desktop/windows/app-windows.ts'
import type { Windows } from '../../../desktop/windows/install.ts'
import { keptSteps } from '../../loop/action-log/entries.ts'
import type { AskHook, FinishedAsk } from '../base/deps.ts'
import type { AskFootprints } from './footprints.ts'

const ANSWERING = ['answer', 'explain', 'research']
const READING_TOOLS = [
  'open',
  'look',
  'answer',
  'docs_fetch',
  'history_search',
  'memory_search',
  'world_search',
]
/** "Open the invoice and tell me its number" wants the window too. */
const WANTS_TO_SEE = phrase`\b(?:open|show|launch|start|bring|pull up|go to|switch to|take me)\b`

/** Whether the ask opened what it opened only to read it. After a failure or a question, the user may need the window. */
function onlyLooked({
  request,
  outcome,
  entries,
}: Pick<FinishedAsk, 'request' | 'outcome' | 'entries'>): boolean {
  const steps = keptSteps(entries)
  return (
    outcome.status === 'done' &&
    !outcome.lacks &&
    ANSWERING.includes(outcome.mode ?? '') &&
    steps.some(({ result }) => result.tool === 'look') &&
    steps.every(({ result, effect }) => READING_TOOLS.includes(result.tool) && effect === 'read') &&
    !WANTS_TO_SEE.test(request.said)
  )
}

/** Closes the windows that an ask opened only to read them. */
export function closeLookedAtHook({
  footprints,
  windows,
}: {
  footprints: AskFootprints
  windows: Pick<Windows, 'listWindows' | 'closeWindow'>
}): AskHook {
  return {
    async afterAsk(ask) {
      const { windowsBefore, openedApps } = footprints.of(ask.request.ask_id)
      const before = await windowsBefore
      if (!before || openedApps.size === 0 || !onlyLooked(ask)) return
      const now = (await windows.listWindows({ fresh: true, quiet: true })).windows.filter(isVisible)
      for (const window of newWindowsOf(before, now, process.pid, [...openedApps])) {
        if (ask.signal.aborted) return
        const isClosed = await windows.closeWindow(window)
        console.log(
          `[jarn-loop] a window of ${window.app} that was opened to read it ${isClosed ? 'is closed' : 'stayed open'}`,
        )
      }
    },
  }
}
