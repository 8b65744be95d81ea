/*
 * Reads the plan inside a goal text: it cuts out the part between the start and end marks, splits
 * it at the step numbers and parts each step from its closing condition.
 */
import type { TaskPlanStep } from '../../../shared/tasks/task.ts'
import { trimEndChars } from '../../../shared/util/trim-chars.ts'

const STEPS_MAX = 8
const TEXT_CHARS = 240
const CONDITION_CHARS = 200
const START = /(?:^|[\s.:;)])Plan:\s*/
const END = /(?:^|[\s.;)])(?:Report:|\(Your project folder|When you start a plan step)/
/**
 * Needs a space after the dot, so "version 2.5" does not begin a step.
 */
const NUMBER = /(?:^|\s)\d{1,2}[.)]\s/
const DONE_WHEN = /\((?:([^()]*);\s*)?done(?: when\b|:)\s*((?:[^()]|\([^()]*\))+)\)\.?$/i

function stepOf(given: string): TaskPlanStep {
  const whole = given.trim()
  const [found = '', notes = '', condition = ''] = DONE_WHEN.exec(whole) ?? []
  // "Patch it (keep the API; done: tests pass)" becomes "Patch it (keep the API)" with the
  // condition "tests pass".
  const text = whole.slice(0, whole.length - found.length).trimEnd() + (notes && ` (${notes.trim()})`)
  const doneWhen = condition.trim().slice(0, CONDITION_CHARS)
  return {
    text: trimEndChars(text, '.; \n').slice(0, TEXT_CHARS),
    ...(doneWhen && { doneWhen }),
    status: 'pending',
  }
}

/** The numbered steps after "Plan:" in a goal. Empty when it has no plan. */
export function parsePlan(goal: string): TaskPlanStep[] {
  const start = START.exec(goal)
  if (!start) return []
  const rest = goal.slice(start.index + start[0].length)
  const body = rest.slice(0, END.exec(rest)?.index)
  return body
    .split(NUMBER)
    .slice(1)
    .map(stepOf)
    .filter(({ text }) => text)
    .slice(0, STEPS_MAX)
}
