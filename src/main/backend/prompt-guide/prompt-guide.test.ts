/*
 * Tests the prompt writer from the request it builds to the outcome it returns. The body builder
 * and the reply reader are tested directly, the whole client with a fake backend that answers from
 * a list of replies. The clipboard is a mock, which shows whether a prompt was copied.
 */
import { expect, it, vi } from 'vitest'
import { backendWith } from '../call-as-user.testing.ts'
import { parsePromptGuideBody } from './read-reply.ts'
import { createPromptGuideClient, promptGuideBody } from './write-prompt.ts'

/**
 * The spaces around the ask are there to show that it is trimmed.
 */
const REQUEST = { ask: ' a page ', recentConversation: [], memory: '', skills: [] }
/**
 * The Windows line break and the capital in the target must both be normalised by the reader.
 */
const WRITTEN = { mode: 'prompt', prompt: 'Create a page.\r\nIn blue.', target: 'V0', targetLabel: 'v0' }

it('sends the last six turns, with whole minutes', () => {
  // Written with the newest turn first and reversed below, as the builder expects the oldest
  // first. The last six are then 1, 1, 1, 0, -4 and 2.6, which become 1, 1, 1, 0, 0 and 3.
  const turns = [2.6, -4, 0, 1, 1, 1, 1].map((agoMin) => ({ ask: 'a'.repeat(500), outcome: '', agoMin }))
  const { ask, recentConversation } = promptGuideBody({ ...REQUEST, recentConversation: turns.toReversed() })
  expect(ask).toBe('a page')
  expect(recentConversation.map(({ agoMin }) => agoMin)).toEqual([1, 1, 1, 0, 0, 3])
  // The ask had 500 characters, so this shows the cut for past turns, which is shorter than that
  // of the current ask.
  expect(recentConversation[0]!.ask).toHaveLength(400)
})

it('names the coding tool, and keeps skills and a session apart from the ask', () => {
  const session = { subject: 'Codex in shop', history: 'h'.repeat(9000) }
  // Ten skills go in and the first eight must come out. The history above likewise shrinks from
  // 9000 to 8000 characters.
  const skills = Array.from({ length: 10 }, (_, at) => ({ name: `${at}`, content: 'Use Astro.' }))
  const body = promptGuideBody({ ...REQUEST, target: ' Codex ', skills, session })
  expect(body).toMatchObject({
    ask: 'a page',
    target: 'codex',
    personalContext: { skills: skills.slice(0, 8) },
    session: { subject: 'Codex in shop', history: 'h'.repeat(8000) },
  })
  // A target that does not give a valid id is left out altogether, not sent as an empty field.
  expect(promptGuideBody({ ...REQUEST, target: 'a tool?' })).not.toHaveProperty('target')
})

it('copies the prompt, and says so only when that worked', async () => {
  // One reply for each of the two writes below.
  const { callAsUser, sent } = backendWith([WRITTEN, WRITTEN])
  const writeClipboard = vi.fn(async (text: string) => ({ ok: text.length > 0 }))
  const write = createPromptGuideClient({ callAsUser, writeClipboard })
  const result = expect.objectContaining({
    prompt: 'Create a page.\nIn blue.',
    say: "Your v0 prompt is ready. It's copied.",
  })
  expect(await write(REQUEST)).toEqual({ ok: true, copied: true, result })
  writeClipboard.mockResolvedValue({ ok: false })
  expect(await write(REQUEST)).toEqual({ ok: true, copied: false, result })
  // The time must end in a numeric offset such as +02:00. A plain "Z" would not match.
  expect(sent[0]).toMatchObject({
    mode: 'prompt',
    surface: 'desktop',
    clientTime: expect.stringMatching(/[+-]\d\d:\d\d$/),
  })
})

it('leaves the clipboard alone when the prompt is no longer wanted', async () => {
  const { callAsUser } = backendWith([WRITTEN])
  const writeClipboard = vi.fn(async () => ({ ok: true }))
  const wanted = new AbortController()
  // Not awaited, so that the abort below comes while the client still waits for the backend. The
  // reply itself is a good one, so only the signal can cause the refusal.
  const outcome = createPromptGuideClient({ callAsUser, writeClipboard })(REQUEST, wanted.signal)
  wanted.abort()
  expect(await outcome).toMatchObject({ ok: false })
  expect(writeClipboard).not.toHaveBeenCalled()
})

// Each row holds a change to the request, the backend's replies, its options and the expected
// message. The blank ask needs no reply, because it is refused before the backend is called.
it.each([
  [{ ask: '  ' }, [], {}, 'No ask to write a prompt for.'],
  [{}, [], { signedIn: false }, 'Sign in to Jarn to write prompts.'],
  [{}, [403], {}, 'Sign in to Jarn again to write prompts.'],
  [{}, [500], {}, 'The prompt writer is unavailable right now (500).'],
  [{}, [{ mode: 'answer' }], {}, 'The prompt writer sent nothing usable. Try again.'],
])('answers %j after the replies %j and %j with "%s"', async (change, replies, options, message) => {
  const { callAsUser } = backendWith(replies, options)
  const write = createPromptGuideClient({ callAsUser, writeClipboard: async () => ({ ok: true }) })
  expect(await write({ ...REQUEST, ...change })).toEqual({ ok: false, message })
})

// In the first body the address is https and still dropped, since an address is kept only beside a
// prompt.
it('reads a question, and drops what is malformed beside a prompt', () => {
  expect(
    parsePromptGuideBody({ question: 'For whom — and where?', openUrl: 'https://v0.dev' }),
  ).toMatchObject({
    prompt: '',
    question: 'For whom, and where?',
    say: 'For whom, and where?',
    openUrl: undefined,
  })
  // Only 'bolt' survives: 'v0' is the target itself, 'any-tool' has the barred prefix and 'x' has
  // no label.
  const alternatives = [
    { id: 'v0', label: 'v0' },
    { id: 'any-tool', label: 'Any' },
    { id: 'bolt', label: 'Bolt' },
    { id: 'x' },
  ]
  expect(parsePromptGuideBody({ ...WRITTEN, alternatives, openUrl: 'http://v0.dev' })).toMatchObject({
    target: 'v0',
    title: 'v0 prompt',
    alternatives: [{ id: 'bolt', label: 'Bolt' }],
    openUrl: undefined,
  })
})
