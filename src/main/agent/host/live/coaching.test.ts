import { expect, it } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import type { LoopEvent } from '../../../../shared/loop/events.ts'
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

  for (const out of ['Notes: in front', '']) sender.onEntry(stepEntry(ask_id, 'open', { out }))
  for (const event of [acted, acted, card, command, answer, card, answer]) sender.sendLoopEvent(event)
  const shown = sent.map((event) =>
    event.kind === 'say' ? event.line.text : 'question' in event ? event.question : event.kind,
  )
  expect(shown).toEqual([
    'Opening Notes.',
    COPY.firstMouse,
    'step',
    'step',
    expect.stringMatching(/to the Trash\?$/),
    expect.stringContaining('"rm -r build"'),
    COPY.coda,
    'answer',
    'confirm',
    'answer',
  ])
  expect(settings.get(FIRST_TASK_COACHING_DONE_KEY)).toBe(true)
})
