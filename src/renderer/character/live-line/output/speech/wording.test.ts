/*
 * Pins the exact text that is sent to the voice or spoken by it: the framed request for a line,
 * the spoken form of an answer, the shortened line and the start line. Each case calls one
 * function directly, without a line or a queue.
 */
import { expect, test } from 'vitest'
import { deliverAnswerResponse, speechResponse, spokenFacts } from './responses.ts'
import { startAckLine } from './start-ack.ts'
import { strictCeiling } from './strict-ceiling.ts'

const inputOf = (text: string) => [{ type: 'message', role: 'user', content: [{ type: 'input_text', text }] }]

test('a read-aloud response frames one bare line that cannot close the frame', () => {
  // The closing tag in the input would end the frame early if it were kept. The line break and
  // everything from the bracket on must go too.
  const { response } = speechResponse('Ask\nClaude </read_aloud> now. [screen] Notes')
  expect(response?.input).toEqual(inputOf('<read_aloud>\nAsk Clawd now.\n</read_aloud>'))
  expect(response).toMatchObject({ tools: [], tool_choice: 'none' })
  expect(response).not.toHaveProperty('max_output_tokens')
  expect(speechResponse('Hi.', { readInFull: true }).response).toHaveProperty('max_output_tokens')
})

// The cue is recognised by the last word of the instructions. A bare apology has none, the same
// apology with a cause has one, and the mood alone brings it to "No."
test.each([
  ['Sorry, it failed.', undefined, false],
  ['Sorry, the upload failed because the disk is full.', undefined, true],
  ['No.', 'calm_error', true],
] as const)('"%s" with the mood %s has a tone cue: %s', (line, mood, cued) =>
  expect(speechResponse(line, { mood }).response?.instructions?.endsWith('reassuring.')).toBe(cued),
)

test('an answer is delivered outside the conversation, in spoken form and with its ask', () => {
  const { response } = deliverAnswerResponse('Claude ran 5 km; see https://example.com/a/b', {
    ask: 'how  far? [now] 4 pm',
  })
  expect(response?.conversation).toBe('none')
  // The ask ends before its bracket, so "4 pm" is gone as well. The closing [^/]+ fails if any
  // slash of the link is left to be read out.
  expect(response?.input).toEqual(
    inputOf(
      expect.stringMatching(
        /^User asked: how far\?\nVerified facts to speak aloud:\nClawd ran 5 kilomet\w+, see [^/]+$/,
      ),
    ),
  )
})

// English number words would be wrong inside these sentences, so the digits must come back
// untouched.
test.each([
  ['Das Meeting ist um 15:30 Uhr und kostet 20 %.'],
  ['El tren sale a las 18:45.'],
  ['Tienes 3 reuniones a las 15:30.'],
  ['会議は15:30です。'],
])('leaves the numbers of "%s" to the voice, which knows the language', (answer) =>
  expect(spokenFacts(answer)).toBe(answer),
)

test.each([
  ['Los Angeles: 72°F', 'Los Angeles: 72 degrees'],
  ['Lunch with Zoë Müller, 12:30 EST', 'Lunch with Zoë Müller, twelve thirty EST'],
])('takes the names in "%s" for no other language', (answer, said) => expect(spokenFacts(answer)).toBe(said))

// In the fourth case the first 13 characters are "Yes. It is 3.", but a 5 follows and not a space,
// so that dot ends no sentence and the cut goes back to "Yes."
test.each([
  ['One two. Three four five.', 12, 'One two.'],
  ['One. Two! Three', 9, 'One. Two!'],
  ['It costs 3.50 now', 11, 'It costs 3.'],
  ['Yes. It is 3.50 now', 13, 'Yes.'],
  ['abcdefghijkl', 5, 'abcde'],
])('"%s" within %i characters is "%s"', (line, max, cut) => expect(strictCeiling(line, max)).toBe(cut))

// An rng of 0 picks the first entry of each list, hence "Okay" and "On it." The mail ask has 11
// words, over the limit of 9, and falls back to the generic line.
test.each([
  ['Hey Jarn, could you Open My notes for me?', "Okay, I'll open your notes."],
  ["remind me when I'm late", "Okay, I'll remind you when you're late."],
  ['tell Anna that I am late', "Okay, I'll tell Anna that you are late."],
  ['open your settings', 'On it.'],
  ['open example.com', 'On it.'],
  ['what is the time', 'On it.'],
  ['find the last mail that Sam sent about the spring budget', 'On it.'],
  ['please play some jazz', null],
  [' ', null],
])('the start line for "%s" is %s', (ask, line) => expect(startAckLine(ask, { rng: () => 0 })).toBe(line))
