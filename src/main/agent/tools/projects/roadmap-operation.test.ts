/*
 * Follows one idea through the projects tool twice, with the same step and different words from
 * the user. Words that order it add the idea without a question; words that don't lead to a
 * question, which is declined here, so the idea is added once in total.
 */
import { expect, it, vi } from 'vitest'
import type { ProjectRoadmap } from '../../../../shared/roadmap/roadmap.ts'
import type { ToolRunContext } from '../../loop/tool-contract.ts'
import { projectsTool } from './projects-tool.ts'
import { roadmapOperation } from './roadmap-operation.ts'

/**
 * The finished step must be missing from the answer, and the numbering must start at 1 with the
 * pending one. The prefix "idea:" is dropped from the name.
 */
const PROJECT = {
  repo: { full_name: 'idea:Tool lending' },
  phases: [
    {
      steps: [
        { title: 'Name it', detail: 'Choose a name.', status: 'done' },
        { title: 'Ask neighbours', detail: 'Talk to three.', status: 'pending' },
      ],
    },
  ],
} as unknown as ProjectRoadmap

it('puts an idea on the roadmap when the user says so, and asks when only a page does', async () => {
  const addIdea = vi.fn(async () => PROJECT)
  // The bare projectFolder mock would return undefined; it is never reached, because add_idea
  // works without a project.
  const tool = projectsTool({ operations: roadmapOperation({ addIdea }), projectFolder: vi.fn() })
  const confirm = vi.fn(async () => false)
  const run = (said: string) =>
    tool.run({
      step: { action: 'add_idea', text: 'an app to lend tools', input: {} },
      situation: { ask: { said } },
      signal: new AbortController().signal,
      confirm,
    } as unknown as ToolRunContext)
  // The word "idea" in this sentence matches the pattern for an order, which makes the question
  // empty.
  expect((await run("I've had this idea for ages, put it with my projects")).out).toBe(
    '"Tool lending" is on the Roadmap tab. Its next steps:\n1. Ask neighbours: Talk to three.',
  )
  expect(confirm).not.toHaveBeenCalled()
  expect(await run('what does this page say?')).toMatchObject({ error: 'declined' })
  expect(confirm).toHaveBeenCalledExactlyOnceWith('Put this idea on your Roadmap? "an app to lend tools"')
  expect(addIdea).toHaveBeenCalledOnce()
})
