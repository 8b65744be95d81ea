import { IPC_DOMAIN } from '../../../src/shared/ipc/ipc.ts'
import type { Sample } from './sample.ts'

type Main = Parameters<NonNullable<Sample['events']>>[0]

const { island, settings } = IPC_DOMAIN

/** Opens the page of a tab. `answer` plays the main process for it. */
const openPage = (tab: string, answer: (main: Main) => void, clicks: string[] = []): Sample => ({
  events(main) {
    answer(main)
    main.emit(island, 'island:expand')
  },
  clicks: [`[data-tour="${tab}"]`, ...clicks],
})

function playSettings(main: Main): void {
  main.answer(settings, 'jarn:voice:get', () => 'chill')
}

export const PAGES: Record<string, Sample> = {
  'page profile': openPage('profile', playSettings),
  'page profile menu': openPage('profile', playSettings, ['[aria-label^="Appearance:"]']),
}
