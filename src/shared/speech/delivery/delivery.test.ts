/*
 * Checks the decisions made before a line is spoken: its mood, whether it may be retold, whether
 * an ask gets an opener or counts as small talk, and how names, keys and context blocks are
 * treated. Most cases are tables of near misses, where a small change in wording turns the result
 * around.
 */
import { expect, test } from 'vitest'
import { shouldDeliverConversationally } from './conversational.ts'
import { isDirectRealtimeChatAsk } from './direct-chat.ts'
import { splitInjectedContext } from './injected-context.ts'
import { inferDeliveryMood, timeOfDayVocalCue } from './mood.ts'
import { shouldSpeakConversationalOpener } from './opener.ts'
import { isShortAckPhrase, normalizeSpeechKey } from './speech-key.ts'
import { spokenForm, writtenForm } from './spoken-names.ts'

// Two rows hold rival cues: asking "are you sure" outranks "failed", and "failed" outranks "Great
// news".
test.each([
  ['  ', 'neutral'],
  ['The meeting is at three.', 'neutral'],
  ['Sorry, that failed. Are you  sure you want to retry?', 'serious_confirm'],
  ['Great news, though one upload failed.', 'calm_error'],
  ['I can’t wait, congratulations!', 'excited'],
  ['Hey, fun fact about otters.', 'playful'],
  ['Good morning!', 'warm'],
])('the mood of "%s" is %s', (line, mood) => expect(inferDeliveryMood(line)).toBe(mood))

// Hours 4 and 5, and 21 and 22, lie on both sides of a change of cue.
test.each([
  [4, 'late-night'],
  [5, 'morning'],
  [11, 'daytime'],
  [21, 'evening'],
  [22, 'late-night'],
])('hour %i has the %s cue', (hour, word) =>
  expect(timeOfDayVocalCue(new Date(2026, 0, 1, hour))).toContain(word),
)

/**
 * Long enough to be retold, with a slash that must not pass for a path, so each false row below
 * fails only by what it adds or sets.
 */
const LONG = 'The train leaves at nine and/or ten from platform four.'
test.each([
  [LONG, {}, true],
  ['x'.repeat(44), {}, false],
  ['x'.repeat(45), {}, true],
  [LONG, { ack: true }, false],
  [LONG, { readInFull: true }, false],
  [LONG, { taskNarration: true }, false],
  [`${LONG} Shall I book it?  `, {}, false],
  [`${LONG} See WWW.example.com.`, {}, false],
  [`${LONG} It is in ~/Documents.`, {}, false],
  [`${LONG} Run \`ls\`.`, {}, false],
])('"%s" with %o is retold: %s', (line, options, retold) =>
  expect(shouldDeliverConversationally(line, options)).toBe(retold),
)

// A command gets no opener, even behind a greeting, "please" or "could you".
test.each([
  ['compare these two flights for me', true],
  ['Why thunderstorms?', true],
  ['why is it?!', false],
  ['summarise everything', false],
  ['yes please, go ahead', false],
  ['please make it snow', false],
  ['could you pause the music', false],
  ['hey Jarn, can you click the blue button', false],
  ['please remind me to call Sam', false],
  ['hey Jarn, could you', false],
])('"%s" gets an opener: %s', (ask, opener) => expect(shouldSpeakConversationalOpener(ask)).toBe(opener))

// A friendly start is not enough: "what's up with you?" is chat, but "what's up with the server"
// is not. The last row is a joke request stretched to 323 characters.
test.each([
  ['tell me a joke', true],
  ['Hey, how are you doing today?', true],
  ['what do you think about this page', false],
  ['tell me a joke and send it to Sam', false],
  ['good morning, what is the weather', false],
  ['no, tell me another joke', false],
  ['the capital of France', false],
  ['Good morning, Jarn!', true],
  ['good morning, is the server up?', false],
  ["I'm tired, turn down the brightness", false],
  ['what do you think of pizza', true],
  ["what do you think of Anna's proposal", false],
  ["what's up with the server", false],
  ["how's it going with the upload?", false],
  ["let's talk to Anna", false],
  ["what's up with you?", true],
  ["I'm tired, lock the Mac", false],
  ['how do you feel about the new design', false],
  [`tell me a joke${' ha'.repeat(103)}`, false],
])('"%s" is direct chat: %s', (ask, chat) => expect(isDirectRealtimeChatAsk(ask)).toBe(chat))

// Respelling needs the capital letter, while restoring accepts any case and returns the
// capitalised name.
test('respells a name for the voice only as a whole word, and restores it in any case', () => {
  expect(spokenForm("Claude's claude Claudette")).toBe("Clawd's claude Claudette")
  expect(writtenForm("CLAWD's clawd clawdia")).toBe("Claude's Claude clawdia")
})

// Punctuation alone leaves an empty key.
test('the speech key ignores case, punctuation and audio tags, but not numbers', () => {
  expect(normalizeSpeechKey('[warm] It’s done!')).toBe(normalizeSpeechKey("it's done"))
  expect(normalizeSpeechKey('3 left')).not.toBe(normalizeSpeechKey('4 left'))
  expect(normalizeSpeechKey(' … ')).toBe('')
})

// An opening "Okay" does not make an acknowledgement of a line that goes on to state something.
test.each([
  ['Okay, I’m on it.', true],
  ['One sec!', true],
  ['Okay, it is 4 pm.', false],
  ['', false],
])('"%s" is an acknowledgement: %s', (line, ack) => expect(isShortAckPhrase(line)).toBe(ack))

// "[nowhere]" must not match as "[now]", while "[ Screen]" counts despite its space. Everything
// from there on is context, including the second block.
test('splits off an appended context block and leaves other brackets', () => {
  expect(splitInjectedContext('Use [nowhere] [ Screen] Notes\n[now] 4 pm')).toEqual({
    spoken: 'Use [nowhere]',
    context: '[ Screen] Notes\n[now] 4 pm',
  })
})
