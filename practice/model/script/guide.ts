/** Tours, walkthroughs and drawings. The script explains nothing: it only names what it points at. */
import {
  emptyInterpretation,
  type WirePlan,
  wirePlan,
  wireStep,
} from '../../../src/shared/loop/plan/wire-plan.ts'
import type { Situation } from '../../../src/shared/loop/situation.ts'
import { askOf, type MessagesBody, sectionsOf } from '../request.ts'
import { parseClauses } from './forms.ts'
import { targetOf } from './targets.ts'

const TOUR_STOPS = 4
/**
 * Tested against the start of a label, so "Close tab" is left out of a tour as well, while
 * "Disclose" stays.
 */
const WINDOW_BUTTON_RE = /^(?:close|minimi[sz]e|zoom|full screen|delete)\b/i

interface Row {
  index: number
  tag: string
  label: string
}

/**
 * Takes the oldest "screen" section of the request, and no rows when there is none.
 */
const rowsOf = (body: MessagesBody) => sectionsOf<{ elements: Row[] }>(body, 'screen')[0]?.elements ?? []
/**
 * Reads just the first line of the ask. A goal with a clause of unknown form counts as having no
 * clauses at all.
 */
const goalOf = (body: MessagesBody) => parseClauses(askOf(body).split('\n')[0]!) ?? []

function guidePlan(action: 'tour' | 'walk', target: string, text: string): WirePlan {
  return wirePlan({
    interpretation: emptyInterpretation('show_how', 'result'),
    steps: [wireStep({ id: 'guide', tool: 'guide', action, target, text })],
  })
}

function drawingPlan(label: string): WirePlan {
  // Each pair becomes a point: [0.01, 0.38] turns into x 0.01 and y 0.38.
  const shape = (kind: string, label: string, ...points: number[][]) => ({
    kind: 'shape',
    mark: { kind, label, points: points.map(([x, y]) => ({ x, y })) },
  })
  const beats = [
    { speech: 'This is the left side.', visual: shape('circle', 'Left side', [0.01, 0.38], [0.34, 0.85]) },
    { speech: 'This is the middle.', visual: shape('arrow', 'Middle', [0.45, 0.75], [0.6, 0.45]) },
    { speech: `This is ${label}.`, visual: { kind: 'highlight', text: label }, afterVisualDelayMs: 10_000 },
  ]
  // The beats travel as JSON text in the input of a single answer step.
  return wirePlan({
    interpretation: emptyInterpretation('explain', 'answer'),
    steps: [
      wireStep({
        id: 'reply',
        tool: 'answer',
        text: `I am marking ${label}.`,
        input: JSON.stringify({ beats }),
      }),
    ],
  })
}

/** Returns undefined for any other ask than the three forms. */
export function teachingPlan(ask: string, situation: Partial<Situation>): WirePlan | undefined {
  // Without this the closing mark would end up in the captured name, as in "a tour of Notes?".
  const sentence = ask.trim().replace(/[.?!]$/, '')
  const toured = /^give me a tour of (.+)$/i.exec(sentence)?.[1]
  if (toured) return guidePlan('tour', targetOf(toured, situation), `a tour of ${toured}`)
  const goal = /^show me how to (.+)$/i.exec(sentence)?.[1] ?? ''
  const [first] = parseClauses(goal) ?? []
  // An empty goal parses to no clause, so an ask of another form falls through to the drawing.
  // Only "press" hands on its place as the target; the other verbs pass an empty name.
  if (first) return guidePlan('walk', targetOf(first.verb === 'press' ? first.where : '', situation), goal)
  const drawn = /^explain (.+) on the screen$/i.exec(sentence)?.[1]
  return drawn ? drawingPlan(drawn) : undefined
}

function tour(body: MessagesBody) {
  // A row without a label is skipped, since the label is what the line says.
  const stops = rowsOf(body).filter(
    ({ tag, label }) => /button|textarea|textfield|link/.test(tag) && label && !WINDOW_BUTTON_RE.test(label),
  )
  return {
    beats: stops.slice(0, TOUR_STOPS).map(({ tag, label }) => {
      const line = `This ${tag} is called ${label}.`
      return { text: label, explanation: line, speech: line }
    }),
  }
}

/**
 * The values of a step that aims at nothing. Spread first, so that each reply overrides just what
 * it needs.
 */
const NO_STEP = {
  detail: '',
  targetIndex: null,
  targetLabel: '',
  targetRegion: null,
  typeText: '',
  navigateUrl: '',
  choices: [],
  answer: '',
  planProgress: null,
}

/** One step for each clause of the goal. */
function nextStep(body: MessagesBody) {
  const [history = []] = sectionsOf<{ say?: string; result?: string }[]>(body, 'history')
  // An entry counts once it was both said and done, so a step that didn't succeed leaves the count
  // alone and the same clause comes up again. For "open Notes, then type milk into Notes" with one
  // step done, the clause is the second and planProgress is 2.
  const done = history.filter(({ say, result }) => say && result === 'done').length
  const clause = goalOf(body)[done]
  // Reached after the last clause, and at once for a goal that could not be parsed.
  if (!clause) return { ...NO_STEP, action: 'done', say: 'Those were all the steps.' }
  const { verb, what, where } = clause
  // "press Save in Notes" aims at Save, but "type milk into Notes" aims at Notes.
  const targetLabel = verb === 'press' ? what : where
  // The whole label has to match, apart from its case. Otherwise the index is null and the label
  // alone tells the target.
  const targetIndex =
    rowsOf(body).find(({ label }) => label.toLowerCase() === targetLabel.toLowerCase())?.index ?? null
  const aimed = { ...NO_STEP, targetIndex, targetLabel, planProgress: done + 1 }
  if (verb === 'type') return { ...aimed, action: 'type', say: `Type ${what} into ${where}.`, typeText: what }
  return { ...aimed, action: 'click', say: `${verb === 'open' ? 'Open' : 'Click'} ${what}.` }
}

export const GUIDE_REPLIES = {
  guide_tour: tour,
  // Takes its clauses from goalOf, as nextStep does, so planProgress counts along these
  // milestones.
  guide_plan: (body: MessagesBody) => ({ milestones: goalOf(body).map(({ text }) => text) }),
  guide_step: (body: MessagesBody) => ({ step: nextStep(body) }),
}
