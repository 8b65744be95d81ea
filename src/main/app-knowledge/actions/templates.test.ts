/*
 * Checks in tables what links, command lines and chords become once filled or normalized, and
 * which reason is reported when filling stops.
 */
import { expect, it } from 'vitest'
import type { AtlasEntry } from '../../../shared/atlas/document.ts'
import { normalizeAtlasKeys } from './chords.ts'
import { atlasEntryId } from './entry-id.ts'
import { fillAtlasCommand, fillAtlasUrl } from './templates.ts'

const DECLARED = [
  { name: 'title', required: true },
  { name: 'body', required: false },
]

// In the second row the dropped body leaves "?&title=", which shrinks to "?title=". In the last
// row body is missing and title is bad, and the bad one is reported.
it.each([
  ['app://new?title={title}&body={body}', { title: 'Milk & eggs' }, 'app://new?title=Milk%20%26%20eggs'],
  ['app://new?body={body}&title={title}', { title: '-x' }, 'app://new?title=-x'],
  ['app://new?body={body}', {}, 'app://new'],
  ['app://{title}/{body}', { title: 'a', body: 'b/c' }, 'app://a/b%2Fc'],
  ['app://new?title={title}', { title: ' ' }, 'missing-param title'],
  ['app://{body}?title={title}', { title: 'a\0' }, 'bad-param title'],
])('fills the link %s with %j to "%s"', (template, params, expected) => {
  const filled = fillAtlasUrl(template, params, DECLARED)
  expect(filled.ok ? filled.value : `${filled.reason} ${filled.param}`).toBe(expected)
})

// An optional placeholder is left out only when it is a whole word, so "--out={body}" counts as
// missing. A leading dash is refused only where the value itself starts the word.
it.each([
  ["say 'good day'", {}, ['say', 'good day']],
  ['say {title} {body} --out={title}', { title: 'a b; rm' }, ['say', 'a b; rm', '--out=a b; rm']],
  ['say --out={body}', {}, 'missing-param'],
  ['say {title}', { title: '--force' }, 'bad-param'],
  ['say {title}.txt', { title: '-f' }, 'bad-param'],
  ['  ', {}, 'no-target'],
])('fills the command %s with %j to %j', (template, params, expected) => {
  const filled = fillAtlasCommand(template, params, DECLARED)
  expect(filled.ok ? filled.argv : filled.reason).toEqual(expected)
})

// A plus sign separates keys, except at the end of "⌘+", where it is the key.
it.each([
  ['⌃⌥⌘T', 'ctrl+alt+cmd+t'],
  ['⌘+K', 'cmd+k'],
  ['⌘⇧P', 'shift+cmd+p'],
  ['⌘+', 'cmd++'],
  [' Cmd+Shift+P ', 'cmd+shift+p'],
])('writes the chord %s as %s', (keys, chord) => expect(normalizeAtlasKeys(keys)).toBe(chord))

it('gives an entry without a target of its own the hash of an empty text', () => {
  const entry = { app: { bundleId: 'cli:gh' }, kind: 'learnedPath', invoke: { steps: [] } }
  expect(atlasEntryId(entry as unknown as AtlasEntry)).toBe('cli:gh:learnedPath:811c9dc5')
})
