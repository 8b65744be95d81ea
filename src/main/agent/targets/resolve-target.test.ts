/*
 * Checks resolveOpenTarget and matchSession against the shared desktop fixture, with a list of
 * installed apps added. Results are flattened to short strings, so each table row reads as input
 * and outcome.
 */
import { expect, it } from 'vitest'
import { desktop } from '../situation/desktop.testing.ts'
import { matchSession } from './match-session.ts'
import { resolveOpenTarget } from './resolve-target.ts'

/**
 * Several names are close on purpose, such as Photos, Photo Booth and Adobe Photoshop, so that a
 * looser score or tie rule changes a row below.
 */
const installed = [
  'Figma.app',
  'Slack.app',
  'Xcode Beta',
  'Xcode Tools',
  'Note',
  'Adobe Photoshop',
  'Adobe Photoshop Beta',
  'Photos',
  'Photo Booth',
  '1Password',
  'Microsoft Word',
  'Mail',
  'Google Chrome',
  'Google Drive',
]

/**
 * The text follows the order of the result's properties: kind, id, how for something open, and
 * kind, what, value for a launch. A list of ids is joined by commas.
 */
const resolve = (target: string, isNew = false) =>
  Object.values(resolveOpenTarget(target, desktop(), { installed, new: isNew })).join(' ')

// Some rows guard a boundary in pairs: "lease.pdf" is open while "ase.pdf" is only part of that
// word, and "Note" must not become the open Notes. "w12" looks like a handle but isn't listed, so
// it must not be tried as an app name.
it.each([
  ['w3', 'existing w3 id'],
  ['w12', 'unknown'],
  ['github.com/issues', 'existing t2 tab'],
  ['https://www.github.com/', 'existing t1 tab'],
  ['github.com/settings', 'launch url https://github.com/settings'],
  ['~/code/lantern/', 'existing s3 session'],
  ['~/Documents/lease.pdf', 'existing w4 window'],
  ['~/Documents/Git', 'launch path ~/Documents/Git'],
  ['~/Documents/ase.pdf', 'launch path ~/Documents/ase.pdf'],
  ['~/Documents/will.pdf', 'launch path ~/Documents/will.pdf'],
  ['the notes app', 'existing w2 window'],
  ['spotify', 'existing Spotify app'],
  ['pull requests', 'existing t1 tab'],
  ['GitHub', 'ambiguous t1,t2'],
  ['github issues', 'existing t2 tab'],
  ['lantern', 'existing s3 session'],
  ['Figma', 'existing t3 tab'],
  ['Slack', 'launch app Slack'],
  ['photoshop', 'launch app Adobe Photoshop'],
  ['xcode', 'ambiguous Xcode Beta,Xcode Tools'],
  ['Note', 'launch app Note'],
  ['Word', 'launch app Microsoft Word'],
  ['Photo', 'launch app Photos'],
  ['Zither', 'launch app Zither'],
  ['Gmail', 'launch url https://mail.google.com'],
  ['Google', 'launch url https://www.google.com'],
  ['localhost 3000', 'launch url http://localhost:3000'],
  ['192.168.1.1', 'launch url http://192.168.1.1'],
  ['34.120.5.6:3000', 'launch url http://34.120.5.6:3000'],
  ['192.168.1.1:8443', 'launch url https://192.168.1.1:8443'],
  ['homeassistant.local:8123', 'launch url http://homeassistant.local:8123'],
  ['that thing from last week', 'unknown'],
])('resolves %j to %s', (target, expected) => {
  expect(resolve(target)).toBe(expected)
})

it('launches what is already open when a new window or tab is asked for', () => {
  expect([resolve('notes', true), resolve('github.com', true)]).toEqual([
    'launch app Notes',
    'launch url https://github.com',
  ])
})

// One missing letter turns a single match into a choice of two, and an unknown id is not rescued
// by a good name.
it.each([
  [{ name: 'harbor' }, 'one s1'],
  [{ name: 'harbo' }, 'ambiguous s2,s1'],
  [{ cwd: '~/code/lantern/src' }, 'one s3'],
  [{ name: 'lantern', kind: 'codex' }, 'one s3'],
  [{ id: 's9', name: 'harbor' }, 'none'],
])('matches the session query %j to %s', (query, expected) => {
  // The slice drops the score, which would tie the rows to exact weights.
  expect(Object.values(matchSession(query, desktop().sessions)).slice(0, 2).join(' ')).toBe(expected)
})
