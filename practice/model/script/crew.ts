/** The script's lead of a crew: it splits a comparison, and puts the workers' reports together. */
import type { CrewWorkerSpec } from '../../../src/shared/crews/plan.ts'
import { CREW_PLAN_TOOL } from '../../../src/shared/crews/plan-tool.ts'
import { capitalised, listWords } from '../../../src/shared/util/words.ts'
import type { ModelReply } from '../replies.ts'
import { type MessagesBody, textsOf, userBlocks } from '../request.ts'

const FRAMEWORKS = ['larch', 'alder']
const FACTS: Record<string, string> = { larch: '12 kB, draws 1,000 rows in 8 ms', alder: '40 kB, 31 ms' }
/** "Compare these frameworks and build a prototype with the best" */
const COMPARISON = /\bcompare\b.*\b(?:build|make|write)\b/is

/**
 * The file in the goal and the one in "produces" must stay the same, because the prototype asks
 * for it as "larch:findings.md".
 */
const research = (id: string): CrewWorkerSpec => ({
  id,
  label: capitalised(id),
  role: 'research',
  surfaces: [],
  goal: `Think for $1, then write ${capitalised(id)}: ${FACTS[id]} to @crew/${id}/findings.md`,
  doneWhen: 'findings.md has the size and the time for 1,000 rows.',
  produces: ['findings.md'],
  needs: [],
})

const PROTOTYPE: CrewWorkerSpec = {
  id: 'prototype',
  label: 'Prototype',
  role: 'build',
  surfaces: ['terminal'],
  goal: `Read @crew/larch/findings.md, then read @crew/alder/findings.md, then think for $1, then write export const framework = 'larch' to prototype.js`,
  doneWhen: 'prototype.js names the framework.',
  produces: [],
  needs: FRAMEWORKS.map((id) => `${id}:findings.md`),
  writer: true,
}

const textOf = (body: MessagesBody): string => textsOf(userBlocks(body)).join('\n')

/**
 * "Compare" has to come before "build", "make" or "write", though they may stand on different
 * lines. Any other text gives the plan for a single worker.
 */
export function scriptedCrewPlan(body: MessagesBody): ModelReply {
  const input = COMPARISON.test(textOf(body))
    ? { workers: [...FRAMEWORKS.map(research), PROTOTYPE] }
    : { single: true }
  return { calls: [{ name: CREW_PLAN_TOOL, input }] }
}

/** Returns undefined for a request that does not list how the workers ended. */
export function scriptedCrewAnswer(body: MessagesBody): ModelReply | undefined {
  // A line such as "## Larch (larch): completed" yields the label "Larch" and the state
  // "completed"; the id in the brackets is matched but not kept.
  const parts = [...textOf(body).matchAll(/^## (.+) \([\w-]+\): (\w+)$/gm)]
  // Any state other than "completed" counts as missing.
  const labels = (isDone: boolean) =>
    parts.filter(([, , state]) => (state === 'completed') === isDone).map(([, label = '']) => label)
  if (parts.length === 0) return undefined
  // With no worker missing, the second sentence is false and the filter below drops it.
  const [done, missing] = [labels(true), labels(false)]
  return {
    text: [
      done.length > 0 ? `I have the results for ${listWords(done)}.` : 'I have no results.',
      missing.length > 0 && `${listWords(missing)} is missing.`,
    ]
      .filter(Boolean)
      .join('\n'),
  }
}
