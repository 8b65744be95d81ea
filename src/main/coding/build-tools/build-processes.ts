import { basename } from 'node:path'

const ACTIONS = /^(?:build|test|archive|analyze|clean|build-for-testing|test-without-building|install)$/
const WORD = /^[\w.-]{1,40}$/
const MAX_ROWS = 6

export interface BuildToolRun {
  /** How long it has run. */
  seconds: number
  label: string
}

/** Reads the time that `ps` prints: "[[dd-]hh:]mm:ss". */
function secondsOf(elapsed: string): number | undefined {
  const [, days = 0, hours = 0, minutes, seconds] = /^(?:(?:(\d+)-)?(\d+):)?(\d+):(\d+)$/.exec(elapsed) ?? []
  if (minutes === undefined) return undefined
  return ((Number(days) * 24 + Number(hours)) * 60 + Number(minutes)) * 60 + Number(seconds)
}

function labelOf(words: readonly string[]): string | undefined {
  const names = words.slice(0, 3).map((word) => basename(word))
  const isArgument = (word: string) => WORD.test(word) && !word.startsWith('-')
  if (names[0] === 'xcodebuild') {
    const scheme = words[words.indexOf('-scheme', 1) + 1] ?? ''
    const hasScheme = words.includes('-scheme') && WORD.test(scheme)
    const action = words.slice(1).find((word) => ACTIONS.test(word))
    return ['xcodebuild', action, hasScheme && `(scheme ${scheme})`].filter(Boolean).join(' ')
  }
  const fastlane = names.indexOf('fastlane')
  if (fastlane >= 0)
    return ['fastlane', ...words.slice(fastlane + 1, fastlane + 3).filter(isArgument)].join(' ')
  const gradle = names.indexOf('gradlew')
  if (gradle < 0) return undefined
  const task = words.slice(gradle + 1).find(isArgument)
  return task ? `gradlew ${task}` : 'gradlew'
}

/** Reads the running builds from `ps -axo etime=,args=`. */
export const parseBuildTools = (text: string): BuildToolRun[] =>
  text
    .split('\n')
    .flatMap((line): BuildToolRun[] => {
      const [elapsed = '', ...words] = line.trim().split(/\s+/)
      const [seconds, label] = [secondsOf(elapsed), labelOf(words)]
      return seconds === undefined || !label ? [] : [{ seconds, label }]
    })
    .slice(0, MAX_ROWS)
