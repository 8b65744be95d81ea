/*
 * Checks which face wins when several flags of a view are set at once, and that a running task
 * needs a step before it looks busy.
 */
import { expect, it } from 'vitest'
import { EXPRESSION } from '../../shared/character/messages.ts'
import { agentExpression, type ExpressionView, notchExpression } from './expressions.ts'

it.each<[ExpressionView, keyof typeof EXPRESSION]>([
  [{ mode: 'listening', transcribing: true }, 'thinking'],
  [{ mode: 'working', stopped: true, thinking: true }, 'sad'],
  [{ mode: 'realtime', active: true, listening: true }, 'working'],
  [{ mode: 'permission', thinking: true }, 'asking'],
  [{ mode: 'answer', thinking: true }, 'neutral'],
])('gives the view %o the face %s', (view, face) => {
  // The table names faces by key, so the cases do not depend on the numbers behind them.
  expect(notchExpression(view)).toBe(EXPRESSION[face])
})

it('shows a running task as working only once it has taken a step', () => {
  expect(agentExpression({ status: 'running', steps: [] })).toBe(EXPRESSION.thinking)
  expect(agentExpression({ status: 'running', steps: ['read'] })).toBe(EXPRESSION.working)
})
