/*
 * Puts the choice of the app that gets the front back through a table of situations. Each case
 * states the facts that matter to it, and `handOff` fills in a computer where activation works and
 * the clock stands still. The results are matched in part, together with the app that was
 * activated, if one was.
 */
import { expect, test } from 'vitest'
import { type FocusHistoryEntry, type HandOffDeps, handOffFromJarn } from './hand-off.ts'
import type { AppRef } from './same-app.ts'

const NOW = 1_000_000
const NOTES = { name: 'Notes', bundle: 'com.apple.Notes' }
const CHAT = { name: 'Chat', bundle: 'chat' }
const JARN = { name: 'Jarn', bundle: '' }

/**
 * Turns an age in seconds into a time. An entry of 3600 seconds lies far beyond the five minutes
 * for which history counts.
 */
const came = (app: AppRef, secondsAgo: number, unbroken = false): FocusHistoryEntry => ({
  ...app,
  at: NOW - secondsAgo * 1000,
  unbroken,
})

/** Runs a hand-off on a computer where activation always succeeds. */
async function handOff(facts: {
  preferred?: AppRef
  history?: FocusHistoryEntry[]
  user?: AppRef & { guessed?: boolean }
  activatable?: HandOffDeps['activatable']
  comes?: boolean
}) {
  const activated: string[] = []
  const result = await handOffFromJarn({
    preferred: async () => facts.preferred ?? null,
    focusHistory: () => facts.history ?? [],
    resolveUserApp: async () => facts.user ?? null,
    activatable: facts.activatable ?? (async () => true),
    activate: async ({ name }) => activated.push(name),
    wait: async () => {},
    // Jarn stays in front until something is activated, and also afterwards when `comes` is false.
    reread: async () =>
      facts.comes === false || activated.length === 0 ? JARN : { name: activated[0]!, bundle: '' },
    isJarn: ({ name }) => name === 'Jarn',
    now: () => NOW,
  })
  return { ...result, activated: activated[0] }
}

// Two cases differ in little. A history without a gap overrules the resolved app: Jarn's entry is
// skipped and Chat, five seconds old, wins over a guessed Notes. A history with a gap only
// confirms: it turns a guess of Chat into a choice, but gives way to an observed Notes.
test.each<[string, Parameters<typeof handOff>[0], object]>([
  [
    'the ask’s own app comes before the user’s',
    { preferred: CHAT, history: [came(NOTES, 5, true)], user: NOTES },
    { activated: 'Chat', preferred: true },
  ],
  [
    'an unbroken history knows better than an old snapshot',
    { history: [came(CHAT, 5, true), came(JARN, 1, true)], user: { ...NOTES, guessed: true } },
    { activated: 'Chat', fromHistory: true },
  ],
  [
    'a guess that the history backs is taken',
    { history: [came(CHAT, 5)], user: { ...CHAT, guessed: true } },
    { activated: 'Chat', fromHistory: true },
  ],
  [
    'a broken history that says otherwise is left',
    { history: [came(CHAT, 5)], user: NOTES },
    { activated: 'Notes' },
  ],
  ['nobody is known', {}, { activated: undefined, front: null, unknownUserApp: true }],
  [
    'a guess alone is never activated',
    { history: [came(CHAT, 5)], user: { ...NOTES, guessed: true } },
    { activated: undefined, unknownUserApp: true, declined: 'Notes' },
  ],
  [
    'a history of long ago doesn’t count',
    { history: [came(CHAT, 3600, true)], user: { ...CHAT, guessed: true } },
    { activated: undefined, declined: 'Chat' },
  ],
  [
    'an app that nobody works in stays where it is',
    { user: NOTES, activatable: async () => false },
    { activated: undefined, declined: 'Notes' },
  ],
  [
    'the app doesn’t come',
    { user: NOTES, comes: false },
    { activated: 'Notes', front: null, reason: 'jarn-frontmost' },
  ],
])('%s', async (_, facts, result) => {
  expect(await handOff(facts)).toMatchObject(result)
})
