/*
 * Compares the command words of two helpers, one built on the macOS back and one on the practice
 * Mac's. Each set of words is read from the back itself and from the list of modes, so neither has
 * to be kept by hand. Whatever the practice helper answers beyond the real one must be exactly
 * what BEYOND names.
 */
import { expect, test } from 'vitest'
import { createMacBack } from '../../../src/helper/macos/back.ts'
import { createDesk } from '../../../src/helper/macos/stand-in/desk.testing.ts'
import type { Back } from '../../../src/helper/program/back.ts'
import { commandsOf } from '../../../src/helper/program/commands/run-command.ts'
import { MODES } from '../../../src/helper/program/modes/modes.ts'
import { createPracticeBack } from './back.ts'
import { BEYOND, type BeyondMac, hasWord, parseBeyond } from './beyond.ts'
import type { MacForHelper } from './deps.ts'
import { modesOf } from './program/modes.ts'
import type { Sight } from './sight.ts'

const real = createMacBack(createDesk([]).system)

/** What each mode of the shared program needs of its back. */
const NEEDS: Partial<Record<string, keyof Back>> = {
  control: 'watchInput',
  eyes: 'followDisplay',
  'observe-server': 'desktopWatch',
  'ptt-monitor': 'keyWatch',
  watch: 'followDisplay',
  watchbounds: 'holdElement',
  watchclicks: 'pointerWatch',
}

/**
 * A mode counts if NEEDS has no entry for it or if the real back has the member named there. A
 * mode that depends on a member but has no entry would count as present.
 */
const realWords = [
  ...new Set([
    ...Object.keys(commandsOf(real)),
    ...Object.keys(MODES).filter((mode) => !NEEDS[mode] || real[NEEDS[mode]]),
  ]),
]

/**
 * Only names are collected here and no command is run, so a partial Mac and an empty sight are
 * enough to build the back.
 */
function practiceWords(beyond: readonly BeyondMac[]): string[] {
  const back = createPracticeBack({ beyond, home: '/' } as MacForHelper, {} as Sight, 'darwin')
  return [...new Set([...Object.keys(commandsOf(back)), ...modesOf('darwin', beyond)])]
}

test('the practice Mac’s helper answers the words that a real Mac’s answers, and no other by itself', () => {
  expect(practiceWords([]).toSorted()).toEqual(realWords.toSorted())
})

test('what the practice Mac’s helper has beyond a real one is listed', () => {
  // Each key is tested against a list that holds just itself, so the filter drops nothing and
  // serves to narrow the type.
  const all = Object.keys(BEYOND).filter((word): word is BeyondMac => hasWord([word as BeyondMac], word))
  const more = practiceWords(all).filter((word) => !realWords.includes(word))
  expect(more.toSorted()).toEqual(all.toSorted())
  expect(parseBeyond('knock,filefind')).toEqual(['knock', 'filefind'])
  expect(() => parseBeyond('dance')).toThrow('no "dance"')
})
