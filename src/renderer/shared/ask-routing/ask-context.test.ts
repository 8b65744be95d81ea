import { expect, test } from 'vitest'
import { type AskContextDeps, createAskContext } from './ask-context.ts'

/**
 * The subject is longer than the limit of 200, and the second address is one that the stripUrl
 * below turns into an empty string.
 */
const session = { subject: 's'.repeat(300), urls: [{ url: 'https://a.example/x' }, { url: 'junk' }] }

function createContext(deps: Partial<AskContextDeps> = {}) {
  return createAskContext({
    activeSession: () => session,
    sessionHistoryDigest: (_, { ask }) => `earlier this session: ${ask}`,
    stripUrl: (address) => (address === 'junk' ? '' : address),
    // Repeats the start of the ask it was given, so "answer: sssss" shows that an empty ask was
    // replaced by the subject.
    memoryForAsk: ({ ask, tag }) => `${tag}: ${ask.slice(0, 5)}`,
    priorConversation: () => '',
    attachedContext: async () => ({ text: 'a note', images: [] }),
    ...deps,
  })
}

test('includes the work session that an ask belongs to', () => {
  const subject = 's'.repeat(200)
  expect(createContext().activeSessionField('')).toEqual({
    session: {
      subject,
      history: 'earlier this session: ',
      urls: ['https://a.example/x'],
      memory: 'answer: sssss',
    },
  })
  const own = createContext().activeSessionField('Go on', { memoryOwnedByCaller: true })
  expect(own.session).not.toHaveProperty('memory')
  const broken = () => {
    throw new Error('no storage')
  }
  // One failing source drops the whole session field, though the subject and addresses were
  // available.
  expect(createContext({ sessionHistoryDigest: broken }).activeSessionField('Go on')).toEqual({})
})

test.each<[string, Partial<AskContextDeps>, string, object]>([
  [
    'a session',
    {},
    '',
    { session: { history: 'earlier this session: Go on', urls: ['https://a.example/x'] } },
  ],
  [
    'a conversation and memories',
    { activeSession: () => null, priorConversation: () => 'You: hello' },
    'likes tea',
    {
      memory: 'likes tea',
      session: { subject: '', history: 'You: hello', urls: [], memory: 'likes tea' },
    },
  ],
  ['nothing', { activeSession: () => null }, '', {}],
])('gathers what an answer should know: %s', async (_, deps, memory, expected) => {
  // The first case has no session memory, although memoryForAsk would supply one, because here
  // memory comes only from the second argument.
  const fields = await createContext(deps).legacyMemoryFields('Go on', { memory })
  expect(fields).toMatchObject(expected)
  // toMatchObject accepts extra fields, so the keys are compared as well. This is what makes the
  // empty case mean that nothing is sent.
  expect(Object.keys(fields)).toEqual(Object.keys(expected))
})

test('continues without unreadable attachments', async () => {
  const attachedContext = () => Promise.reject(new Error('closed'))
  expect(await createContext({ attachedContext }).fetchAttached()).toEqual({ text: '', images: [] })
  // Each field is repaired by itself: the number becomes an empty text, null is dropped from the
  // images, and the empty pointing becomes undefined, which toEqual ignores.
  const odd = async () => ({ text: 5, images: ['data:a', null], pointing: '' })
  expect(await createContext({ attachedContext: odd }).fetchAttached()).toEqual({
    text: '',
    images: ['data:a'],
  })
})
