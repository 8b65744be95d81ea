import { countOf, listWords } from '../util/words.ts'
import type { BrowserFallback, CrewRun, CrewUnshown } from './crew.ts'

/** "3 Jarns are on it: Research, Build and Docs." The part before the colon is the crew's title. */
export const crewAckLine = (labels: readonly string[]): string =>
  `${countOf(labels.length, 'Jarn')} ${labels.length === 1 ? 'is' : 'are'} on it: ${listWords(labels)}.`

export const crewUnshownLine = (reason: CrewUnshown): string =>
  reason === 'share'
    ? 'You are sharing your screen, so the Jarns work out of sight.'
    : 'You are on a call, so the Jarns work out of sight.'

const SPOKEN_ACK_MAX = 160

/** What is said aloud when a crew starts: its line, without the reasons for headless browsers when it is long. */
export function crewStartSpoken({ ackLine = '', workers }: Pick<CrewRun, 'ackLine' | 'workers'>): string {
  if (ackLine.length <= SPOKEN_ACK_MAX || workers.length < 2) return ackLine
  const headless = workers.filter(({ browserMode }) => browserMode === 'headless').map(({ label }) => label)
  if (headless.length === 0) return ackLine
  const use = headless.length === 1 ? 'uses' : 'use'
  return `${crewAckLine(workers.map(({ label }) => label))} ${listWords(headless)} ${use} a headless browser.`
}

/** Completes "uses a headless browser because …". */
export function browserFallbackLine(reason: BrowserFallback = 'no-browser', app = 'your browser'): string {
  switch (reason) {
    case 'no-browser':
      return `${app} is not open`
    case 'unsupported-browser':
      return `${app} cannot be used from outside`
    case 'automation-denied':
      return `${app} may not be controlled by Jarn`
    case 'js-off':
      return `${app} does not allow JavaScript from Apple Events`
    case 'window-failed':
      return `${app} opened no window for it`
  }
}
