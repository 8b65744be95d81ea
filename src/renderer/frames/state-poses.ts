/*
 * Maps a state word to a complete pose by laying the few properties the state changes over the
 * resting pose. Only the table's own keys count, so an inherited name such as "toString" gives
 * undefined.
 */
import type { CharacterState } from '../../shared/island/character-state.ts'
import { EXPRESSION } from '../shared/character/messages.ts'
import { type Pose, RESTING_POSE } from './figure/figure.ts'

/**
 * The Record type makes a new CharacterState fail to compile until it has an entry here.
 */
const STATE_POSES: Record<CharacterState, Partial<Pose>> = {
  idle: {},
  listening: { expression: EXPRESSION.listening },
  thinking: { expression: EXPRESSION.thinking },
  speaking: { talking: true },
  waiting: { expression: EXPRESSION.asking },
  celebrating: { expression: EXPRESSION.happy },
  reading: { activity: 'reading' },
  prompting: { expression: EXPRESSION.working, activity: 'prompting' },
  typing: { expression: EXPRESSION.working, activity: 'typing' },
  navigating: { activity: 'navigating' },
}

/** Returns the whole pose for a state word, or undefined for an unknown word. */
export const poseOfState = (word: string): Pose | undefined =>
  Object.hasOwn(STATE_POSES, word) ? { ...RESTING_POSE, ...STATE_POSES[word as CharacterState] } : undefined
