/*
 * Runs tables of cases against the rules that decide what the island shows and for how long. The
 * largest table sets competing inputs together, so that a change in the order of checks in
 * `pickIslandMode` makes a named case fail. The smaller ones cover when a stray reply closes by
 * itself, when a peek gives way to a voice line, and how long a reply stays readable. Inputs that
 * a case leaves out are undefined and count as off.
 */
import { expect, it } from 'vitest'
import type { PermissionCardPayload, PermissionId, RelaunchReason } from '../../../shared/ipc/permissions.ts'
import type { IslandMode } from '../../../shared/island/sizes.ts'
import { type IslandModeInputs, pickIslandMode } from './mode-choice.ts'
import { sessionPeekYields } from './session-peek.ts'
import { type StrayReplyInputs, shouldAutoDismissStrayReply, strayReplyAutoDismissMs } from './stray-reply.ts'

/**
 * Holds only the two fields that the mode choice reads, hence the cast. With the default reason,
 * `cardFor('ax')` ranks below an answer; `cardFor('ax', 'ax')` ranks above it.
 */
const cardFor = (id: PermissionId, relaunchFor: RelaunchReason = 'mic') =>
  ({ missing: [{ id }], relaunchFor }) as PermissionCardPayload
const live = { status: 'live' } as const
/**
 * Without `capturing` the turn is open but no longer held, so this alone does not pick
 * 'listening'.
 */
const turnOpen = { ...live, pttTurnOpen: true }
const card = { hasAnswer: true, answerCardUp: true }

// The last two cases differ only in `realtimeActive`. The open turn skips the first answer check
// in both; the flag then gives 'realtime', and without it the final answer check gives 'answer'.
it.each<[string, IslandModeInputs, IslandMode]>([
  ['nothing going on', {}, 'panel'],
  ['a running ask', { busy: true }, 'working'],
  ['signing in, before a question', { signInFirst: true, question: true, ...card }, 'panel'],
  [
    'a question, before the microphone card',
    { question: true, permission: cardFor('mic'), realtime: live },
    'question',
  ],
  [
    'the microphone card of a voice line, before a peek',
    { permission: cardFor('mic'), realtime: live, sessionPeek: 'x' },
    'permission',
  ],
  ['a peek, before an answer', { sessionPeek: 'x', ...card }, 'realtime'],
  ['a spoken reply to the card', { ...card, answerVoiceOwned: true, listening: true }, 'answer'],
  ['listening, before an answer that does not own the voice', { ...card, listening: true }, 'listening'],
  ['a held talk key on the line', { ...card, realtime: { ...turnOpen, capturing: true } }, 'listening'],
  [
    'a typed reply to a spoken answer',
    { hasAnswer: true, ordinaryAnswer: true, composingReply: true },
    'panel',
  ],
  ['a spoken answer', { hasAnswer: true, ordinaryAnswer: true }, 'realtime'],
  [
    'the card that asks for the microphone, before an answer',
    { ...card, permission: cardFor('mic') },
    'permission',
  ],
  [
    'the card that the ask needs to click and type, before its answer',
    { ...card, permission: cardFor('ax', 'ax') },
    'permission',
  ],
  [
    'listening, before the card that the ask needs to click and type',
    { ...card, permission: cardFor('ax', 'ax'), listening: true },
    'listening',
  ],
  [
    'a held talk key, before the card that the ask needs to click and type',
    { permission: cardFor('ax', 'ax'), realtime: { ...turnOpen, capturing: true } },
    'listening',
  ],
  [
    'the card that the ask needs to click and type, before a peek',
    { permission: cardFor('ax', 'ax'), sessionPeek: 'x' },
    'permission',
  ],
  ['the microphone card, before listening', { permission: cardFor('mic'), listening: true }, 'permission'],
  ['an answer, before a card about a revoked permission', { ...card, permission: cardFor('ax') }, 'answer'],
  ['an answer, before a permission card', { ...card, permission: cardFor('screen') }, 'answer'],
  ['a permission card, before work', { busy: true, permission: cardFor('screen') }, 'permission'],
  [
    'an open turn, with the line before the answer',
    { ...card, realtime: turnOpen, realtimeActive: true },
    'realtime',
  ],
  ['an open turn, with the answer last', { ...card, realtime: turnOpen }, 'answer'],
])('picks the mode for %s', (_name, inputs, mode) => {
  // The flags go in as written: a live `realtime` does not set `realtimeActive` here, as
  // `modeInputsOf` would.
  expect(pickIslandMode(inputs)).toBe(mode)
})

it.each<[Partial<StrayReplyInputs>, boolean]>([
  [{}, true],
  [{ mode: 'realtime', ordinaryAnswer: true }, true],
  [{ mode: 'realtime' }, false],
  [{ mode: 'question' }, false],
  [{ composingReply: true }, false],
  [{ hasChips: true }, false],
  [{ answerText: 'Run `ls`.' }, false],
  [{ hasFailed: true }, false],
])('decides whether a reply with %j closes by itself', (change, closes) => {
  // `change` is spread last, so each row alters a plain reply that closes; the empty row checks
  // that base itself.
  expect(shouldAutoDismissStrayReply({ mode: 'answer', answerText: 'Noon.', ...card, ...change })).toBe(
    closes,
  )
})

// An ambient line leaves the peek alone until a turn is opened on it, because `isVoiceOpened`
// accepts an open turn before it looks at `ambient`.
it.each<[IslandModeInputs['realtime'], boolean]>([
  [{ status: 'connecting' }, true],
  [{ status: 'ended' }, false],
  [{ ...live, ambient: true }, false],
  [{ ...turnOpen, ambient: true }, true],
])('decides whether a peek yields to the line %j', (realtime, yields) => {
  expect(sessionPeekYields({ realtime })).toBe(yields)
})

// The Chinese and Thai sentences contain no spaces, so a count of space-separated words would take
// each for a single word and allow far too little time.
it.each([
  ['Your meeting with Anna is at ten, and nothing else is on your calendar.', 17_600],
  ['明天上午十点您和安娜在会议室有一个会议，之后没有其他安排。', 18_000],
  ['พรุ่งนี้เวลาสิบโมงเช้าคุณมีประชุมกับแอนนาในห้องประชุม', 17_000],
])('leaves time to read %j', (answer, leastMs) => {
  expect(strayReplyAutoDismissMs(answer)).toBeGreaterThanOrEqual(leastMs)
})
