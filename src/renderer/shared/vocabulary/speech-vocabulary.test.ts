/*
 * Runs the whole speech vocabulary against in-memory sources and fake time. The tests change the
 * shared user object between holds, and the sources read it afresh at each call, so a change of
 * memory, wipe count or account shows at the next read. A hold primes the vocabulary, lets the
 * build finish, and then returns the terms and the mended transcript. Together the tests check
 * that corrections and names appear when allowed and vanish with the memory or account they came
 * from.
 */
import { expect, it, vi } from 'vitest'
import { RecentConversation } from '../conversation/recent-conversation.ts'
import { createSpeechVocabulary } from './speech-vocabulary.ts'
import type { MemoryRow } from './terms/learned.ts'

function setUp(rows: MemoryRow[]) {
  vi.useFakeTimers()
  const user = { account: 'ada', memoryOn: true, wipes: 0, rows }
  const stored = new Map<string, string>()
  const recent = new RecentConversation()
  const jarn = {
    frontmostAppInfo: async () => ({ name: 'Notes', bundle: 'com.apple.Notes', appKey: 'notes' }),
    installedApps: vi.fn(async () => ['OmniFocus']),
    runningAppsDetailed: async () => [],
    // One source always fails, so each test also shows that the build goes on without it.
    workspacesList: () => Promise.reject(new Error('unreadable')),
    setVoiceVocabulary: vi.fn(async () => {}),
  }
  const vocabulary = createSpeechVocabulary({
    jarn,
    recent,
    memory: {
      memoryEnabled: () => user.memoryOn,
      memoryWipeGeneration: () => user.wipes,
      readMemory: () => user.rows,
      // Takes staleAt out because a MemoryRow has no such field. The new length that push returns
      // is truthy, so commitVocabDraft counts the row as saved.
      rememberDurably: async ({ staleAt, ...row }) => user.rows.push(row),
    },
    savedUrls: {
      peekUserSavedUrls: () => undefined,
      fetchUserSavedUrls: async () => ({ urls: [], projects: [] }),
    },
    storage: { getItem: (key) => stored.get(key) ?? null, setItem: (key, value) => stored.set(key, value) },
    locale: 'en-US',
    account: () => user.account,
    liveProjectNames: () => [],
    worldNames: async () => [],
  })
  // Without the listener, turns recorded in recent would never reach the said terms.
  vocabulary.installSaidListener()

  /** One hold: returns the terms that go to the recogniser, and the mended transcript. */
  async function hold(heard = '') {
    vocabulary.primeVoiceVocabulary()
    // The build gets its time before the terms are requested, as holdVocabulary waits only 50 ms
    // for one.
    await vi.advanceTimersByTimeAsync(2000)
    const terms = await vocabulary.holdVocabulary()
    // Learned corrections go first, and grounding then works on the corrected text, the same order
    // as for a real transcript.
    return { terms, text: vocabulary.applyTranscriptGrounding(vocabulary.correctTranscript(heard), {}).text }
  }
  return { user, jarn, recent, vocabulary, hold }
}

const CORRECTION: MemoryRow = { kind: 'vocab', text: "'Neve' means Niamh", heard: 'Neve', meant: 'Niamh' }
const FRIEND: MemoryRow = { kind: 'fact', text: 'My friend Karl likes tea' }

it('builds from the sources that work, and sends the list to the main process once', async () => {
  const { hold, jarn } = setUp([CORRECTION, FRIEND])
  const { terms, text } = await hold('tell Neve and Carl')
  expect(terms).toEqual(expect.arrayContaining(['Notes', 'Niamh', 'Karl', 'OmniFocus']))
  // The text of the correction row names Neve, but minableTexts leaves out vocab rows, so the
  // misheard word does not become a term.
  expect(terms).not.toContain('Neve')
  expect(text).toBe('tell Niamh and Karl')
  await hold()
  // The second hold yields the same list, which is not sent again.
  expect(jarn.setVoiceVocabulary).toHaveBeenCalledTimes(1)
})

it('applies a confirmed correction at once, asks only once, and stops when the last one is forgotten', async () => {
  const { vocabulary, user, hold } = setUp([])
  vocabulary.noteHeardTranscript('call Neve')
  const draft = vocabulary.learnFrom('not Neve but Niamh', { spoken: false })!
  expect(vocabulary.learnFrom('not neve but Niamh', { spoken: false })).toBeNull()
  // The repeated correction, for which no second question is asked, is still noted as a said term.
  // So Niamh is sent to the recogniser while transcripts stay unmended until the user confirms.
  expect(await hold('call Neve')).toEqual({ terms: expect.arrayContaining(['Niamh']), text: 'call Neve' })
  await vocabulary.commitVocabDraft(draft)
  expect(user.rows).toMatchObject([CORRECTION])
  // No hold comes between the commit and this line, so the correction works before any rebuild.
  expect(vocabulary.correctTranscript('call Neve')).toBe('call Niamh')
  user.rows = []
  expect((await hold('call Neve')).text).toBe('call Neve')
})

it('uses no correction, person or said term while memory is off', async () => {
  const { user, hold, recent } = setUp([CORRECTION, FRIEND])
  // A typed term weighs 2, above the 1.5 needed to be ranked, so a single mention is enough.
  recent.recordConversationTurn('user', 'open PostHog', 'typed')
  expect((await hold()).terms).toContain('PostHog')
  user.memoryOn = false
  const { terms, text } = await hold('tell Neve and Carl')
  expect(terms.join()).not.toMatch(/Niamh|Karl|PostHog/)
  expect(text).toBe('tell Neve and Carl')
})

it('erases the said terms with the memory', async () => {
  const { user, hold, recent } = setUp([])
  recent.recordConversationTurn('user', 'open PostHog', 'typed')
  // Raising the count stands for an erased memory, and the next hold has to notice it without
  // being told.
  user.wipes += 1
  expect((await hold()).terms).not.toContain('PostHog')
})

it("drops the last account's people, corrections and unfinished build", async () => {
  const { user, jarn, vocabulary, hold } = setUp([CORRECTION, FRIEND])
  // The app list takes 500 ms, so the first account's build is still running when the account
  // changes.
  jarn.installedApps.mockImplementation(() => new Promise((resolve) => setTimeout(resolve, 500, [])))
  vocabulary.primeVoiceVocabulary()
  Object.assign(user, { account: 'bob', rows: [] })
  vocabulary.resetForAccount()
  await vi.advanceTimersByTimeAsync(1000)
  // The only call is the empty list from the reset. The old build ends within the 1000 ms above
  // and must not send its terms after it.
  expect(jarn.setVoiceVocabulary.mock.calls).toEqual([[[]]])
  expect(
    vocabulary.applyTranscriptGrounding(vocabulary.correctTranscript('tell Neve and Carl'), {}).text,
  ).toBe('tell Neve and Carl')
  expect((await hold()).terms.join()).not.toMatch(/Niamh|Karl/)
})
