/*
 * Runs two voice asks through a test host with the hook attached and checks which names come out
 * as events. The first hears "at last" with two candidates and ends on a question. The second
 * either follows it and picks one candidate, or stands alone and asks something else.
 */
import { expect, it } from 'vitest'
import type { LoopEvent } from '../../../../shared/loop/events.ts'
import { answerPlan, plan, type ScriptedTurn } from '../../loop/turn/loop.testing.ts'
import { bareSituation } from '../../situation/bare-situation.ts'
import { hostForTests } from '../host.testing.ts'
import { heardNamesHook } from './heard-names-hook.ts'

const asks = plan([], { ask: { question: 'Which one, Atlas or Atlantis?', options: [] } })

// The loop refuses an ask's first question, so that the planner looks for an answer itself.
it.each<[string, ScriptedTurn[], string, object[]]>([
  [
    'the reply to its question',
    [asks, asks, answerPlan('Opened.')],
    'the Atlas one',
    [{ heard: 'at last', meant: 'Atlas' }],
  ],
  ['no reply', [asks, asks, answerPlan('It is 5.')], 'what time is it', []],
])('learns a misheard name from %s', async (_name, turns, said, names) => {
  const events: LoopEvent[] = []
  const candidates = ['Atlas', 'Atlantis'].map((name) => ({ name }))
  const { host } = hostForTests(turns, {
    hooks: [heardNamesHook((event) => events.push(event))],
    // Only the first ask gets near names, so a name learned from the second must come from what
    // the hook kept.
    buildSituation: async ({ ask_id, said, via }, tools) => ({
      ...bareSituation(ask_id, { said, via }, tools, 'now'),
      near_names: said === 'open at last' ? [{ heard: 'at last', candidates }] : [],
    }),
  })
  await host.run({ ask_id: 'first-ask', said: 'open at last', via: 'voice' })
  // Lets queued promise callbacks run, since the hook keeps the open question only once afterAsk
  // is called.
  await new Promise(setImmediate)
  await host.run({
    ask_id: 'second-ask',
    said,
    via: 'voice',
    follows: names.length > 0 ? 'first-ask' : undefined,
  })
  await new Promise(setImmediate)
  expect(events.flatMap((event) => (event.kind === 'names' ? event.names : []))).toEqual(names)
})
