import { IPC_DOMAIN } from '../../../src/shared/ipc/ipc.ts'
import type { Sample } from './sample.ts'

export type Main = Parameters<NonNullable<Sample['events']>>[0]

/** Opens the page of a tab, on a screen that is tall enough for all of it. `answer` plays the main process for it. */
export const openPage = (tab: string, answer: (main: Main) => void, clicks: string[] = []): Sample => ({
  events(main) {
    Object.defineProperty(screen, 'height', { value: 8000 })
    answer(main)
    main.emit(IPC_DOMAIN.island, 'island:expand')
  },
  clicks: [`[data-tour="${tab}"]`, ...clicks],
})
