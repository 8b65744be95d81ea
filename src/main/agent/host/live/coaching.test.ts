/*
 * Plays a whole first task through the sender and compares everything that reached the window, in
 * order. Log entries and loop events arrive by separate methods, and both end in `sent`.
 */
import { expect, it } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import type { LoopEvent } from '../../../../shared/loop/events.ts'
import { wirePlan, wireStep } from '../../../../shared/loop/plan/wire-plan.ts'
import {
  FIRST_TASK_COACHING_DONE_KEY,
  FIRST_TASK_COACHING_KEY,
} from '../../../reporting/analytics/install-flags.ts'
import { createKeyValueStores } from '../../../storage/key-value-store.ts'
import { stepEntry } from '../../loop/action-log/entries.testing.ts'
import { FIRST_TASK_COACHING_COPY as COPY, createCoachedSender } from './coaching.ts'

it('explains each stage of the first task once, and nothing after its answer', () => {
  const settings = createKeyValueStores(tempFolder()).open('settings')
  settings.set(FIRST_TASK_COACHING_KEY, true)
  const sent: LoopEvent[] = []
  const sender = createCoachedSender({
    settings,
    // `push` returns the new length, so this reports that the window received the event.
    deliver: (event) => sent.push(event) > 0,
    updateIsland() {},
  })
  const ask_id = 'first-ask'
  const acted: LoopEvent = { ask_id, kind: 'step', step: 's', tool: 'computer', state: 'verified' }
  const card: LoopEvent = {
    ask_id,
    kind: 'confirm',
    confirm_id: 'c',
    step: 's',
    tool: 'files',
    effect: 'delete',
    target: 'a.txt',
    preview: '',
  }
  const command: LoopEvent = { ...card, tool: 'session', question: 'Run this? "rm -r build"' }
  const answer: LoopEvent = { ask_id, kind: 'answer', step: 's', artifact: 'a', text: 'Done.' }

  const steps = [wireStep({ id: 's', tool: 'computer' })]
  // The plan alone brings the line about the mouse, ahead of the step event.
  sender.onEntry({ t: 'plan', ask_id, at: 0, turn: 1, ms: 0, plan: wirePlan({ steps }) })
  // Two of the four results name an app. The address is passed over because a name may not contain
  // a colon or a slash, and the empty result has no name.
  for (const out of ['Notes is in front (w3)', 'opened Mail', 'opened https://a.example/x in Safari', ''])
    sender.onEntry(stepEntry(ask_id, 'open', { out }))
  const unsure: LoopEvent = { ask_id, kind: 'question', question: 'Which Anna?', options: [] }
  // 'front' means something only to the planner, so the expected question ends after the verb
  // without a target.
  const publish: LoopEvent = { ...card, tool: 'computer', effect: 'publish', target: 'front' }
  // The first answer ends the coaching, so the second card and answer arrive unchanged.
  for (const event of [acted, card, publish, command, unsure, answer, card, answer])
    sender.sendLoopEvent(event)
  // Reduces an event to its spoken text, else its question, else its kind, so a bare 'confirm'
  // below shows a card without added words.
  const shown = sent.map((event) =>
    event.kind === 'say' ? event.line.text : 'question' in event ? event.question : event.kind,
  )
  expect(shown).toEqual([
    COPY.firstMouse,
    'Opening Notes.',
    'Opening Mail.',
    'step',
    expect.stringMatching(/to the Trash\?$/),
    expect.stringMatching(/Okay to publish\?$/),
    expect.stringContaining('"rm -r build"'),
    "When I'm not sure, I ask.",
    'Which Anna?',
    COPY.coda,
    'answer',
    'confirm',
    'answer',
  ])
  expect(settings.get(FIRST_TASK_COACHING_DONE_KEY)).toBe(true)
})
