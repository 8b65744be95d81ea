import type { HandoffBrowserChoice } from '../../../shared/tasks/browser-choice.ts'
import type { TaskWindows } from '../../browsers/hand-off/task-windows.ts'

/** What a task needs of the windows in the user's own browser. */
export type PlaceWindows = Pick<
  TaskWindows,
  'handoffBrowserFor' | 'frontApp' | 'open' | 'offerPageScripts' | 'isOpenedByUser' | 'release'
>

/**
 * The windows of a crew's worker. They stand beside the user's own window, also in the browser that the user works in.
 * Without `isUser`, the worker stays out of the user's browser.
 */
export function workerWindows(windows: PlaceWindows, isUser: boolean): PlaceWindows {
  const { open, offerPageScripts, isOpenedByUser, release } = windows
  async function handoffBrowserFor(): Promise<HandoffBrowserChoice> {
    if (!isUser) return { mode: 'jarn' }
    const { busy: _busy, placement: _placement, ...choice } = await windows.handoffBrowserFor({ busy: false })
    return choice
  }
  return { open, offerPageScripts, isOpenedByUser, release, handoffBrowserFor, frontApp: async () => '' }
}
