/*
 * Checks the line that tells what an ask may read. Each row of the table holds a title, the change
 * made to a common scope and the exact words expected, so a row states just what differs from the
 * plain case.
 */
import { expect, it } from 'vitest'
import type { LoopScope } from '../../../shared/loop/controls.ts'
import { scopeWords } from './scope-line.tsx'

const service = (name: string) => ({ id: name.toLowerCase(), name, write: false })
/**
 * Alone, this gives "Jarn can read Notes": both screen and ax are on, and either would do.
 */
const scope: LoopScope = {
  frontApp: 'Notes',
  otherAppsCount: 3,
  sensors: { screen: true, ax: true, mic: true },
  screenSightPaused: false,
  blockedFoldersCount: 0,
  hotConnectors: [],
}

it.each<[string, Partial<LoopScope>, string]>([
  ['the app in front', {}, 'Jarn can read Notes'],
  [
    'two services by name',
    { hotConnectors: ['Linear', 'GitHub'].map(service) },
    'Jarn can read Notes, Linear and GitHub',
  ],
  [
    'an app and the service of its name once',
    { hotConnectors: ['Notes', 'Linear'].map(service) },
    'Jarn can read Notes and Linear',
  ],
  [
    'more services by number',
    { hotConnectors: ['A', 'B', 'C'].map(service) },
    'Jarn can read Notes and 3 services',
  ],
  [
    'what the user keeps from Jarn',
    { screenSightPaused: true, sensors: { screen: false, ax: true, mic: true }, blockedFoldersCount: 1 },
    'Jarn can read Notes · Screen paused · 1 blocked folder',
  ],
  ['no app that Jarn may not read', { sensors: { screen: false, ax: false, mic: true } }, ''],
])('names %s', (_name, change, words) => {
  // The spread is shallow, so a row that changes sensors must give all three.
  expect(scopeWords({ ...scope, ...change })).toBe(words)
})
