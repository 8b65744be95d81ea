/*
 * Holds the island states for the samples of the strip, from working and listening to a live call
 * and a spoken answer. They are plain data, apart from the walkthrough, which also emits an event
 * once the island is shown. The moment of the live call is a fixed local time, while the spoken
 * answer counts back from the load of the module.
 */
import { IPC_DOMAIN } from '../../../src/shared/ipc/ipc.ts'
import type { Sample } from './sample.ts'

/**
 * Used as the answer, as the answer that came by voice, and for the length of the text read along.
 * One constant keeps the three in step, so a new wording needs no other change.
 */
const SPOKEN = 'It is 18 degrees in Lisbon. Rain starts around four. Take a jacket if you stay out late.'

/**
 * Each state sets just the fields its sample is about. The context chips cover a detail that
 * repeats the text, one that adds to it and an empty one. Months count from 0, so `new Date(2026,
 * 11, 29, 9, 41)` is 29 December at 9:41. Reading along starts two seconds before the module
 * loads, so how far it has come depends on how long the island takes to show.
 */
export const STRIPS: Record<string, Sample> = {
  'strip working': { state: { active: true, intent: 'Opening Notes' } },
  'strip working long': {
    state: {
      active: true,
      autopilot: true,
      intent: 'Comparing the three cheapest flights to Lisbon on Friday evening and the weekend',
    },
  },
  'strip working with context': {
    state: {
      active: true,
      intent: 'Writing the notes for the release',
      contextLoading: true,
      contextChips: [
        {
          id: 'a',
          kind: 'memory',
          source: 'Saved memory',
          text: 'Prefers short answers',
          detail: 'Prefers short answers',
        },
        {
          id: 'b',
          kind: 'skill',
          source: 'Your skills',
          text: 'Release notes',
          detail: 'How we write what is new',
        },
        { id: 'c', kind: 'memory', source: 'Saved memory', text: 'Ships on Thursdays', detail: '' },
      ],
    },
  },
  'strip walkthrough': {
    state: {
      active: true,
      intent: 'Click File, then Export',
      nextAction: { label: 'Done · next step', ask: 'I did it' },
    },
    // Composing is started by an event and not by a field of the state, so it has to come after
    // the state is shown.
    events: (main) => main.emit(IPC_DOMAIN.island, 'island:compose'),
  },
  'strip system prompt': {
    state: {
      active: true,
      systemPrompt:
        'macOS is asking whether Jarn may use Calendar and Reminders. Answer its question and Jarn goes on.',
    },
  },
  'strip paused': {
    state: {
      active: true,
      intent: 'Waiting for you',
      paused: { text: 'Sign in to the shop', doneAsk: 'Done' },
    },
  },
  'strip listening': { state: { listening: true, level: 0.6, targetApp: 'Notes' } },
  'strip heard': {
    state: {
      listening: true,
      level: 0.3,
      targetApp: 'Notes',
      transcript: 'find the invoice from March and send it to Robin before lunch',
    },
  },
  'strip not heard': {
    state: {
      voiceNotice: "I couldn't hear you: the mic sent no sound. If a call has it, try again or hang up.",
    },
  },
  'strip review': {
    state: { review: true, transcript: 'Tell Robin that I will be ten minutes late for the review' },
  },
  'strip calling': { state: { realtime: { status: 'connecting' } } },
  'strip dropped': { state: { realtime: { status: 'error', error: 'The network went away.' } } },
  'strip live': {
    state: {
      level: 0.5,
      contextSharedAt: new Date(2026, 11, 29, 9, 41).getTime(),
      nextAction: { label: 'Book it', ask: 'Book the earlier one' },
      realtime: {
        status: 'live',
        turns: [
          { role: 'user', text: 'When is the next train to Porto?' },
          { role: 'assistant', text: 'There are two. Should I take the 14:39 or the 15:09?' },
        ],
      },
    },
  },
  'strip spoken': {
    state: {
      speaking: true,
      answer: SPOKEN,
      answerVia: { answer: SPOKEN, source: 'voice' },
      readAlong: { startedAt: Date.now() - 2000, chars: SPOKEN.length },
    },
  },
  'strip peek': { state: { sessionPeek: 'storefront is waiting on you.' } },
}
