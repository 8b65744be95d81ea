import { expect, it } from 'vitest'
import { loopStep } from '../../../../shared/loop/plan/builders.testing.ts'
import type { ProjectKnowledge } from '../../../projects/install-knowledge.ts'
import { githubOperations } from './github-operations.ts'
import type { ProjectStep } from './operation.ts'

const pr = {
  ...{ number: 7, title: 'Add a cart', author: 'ada', isDraft: true, branch: 'cart', updatedAt: 1 },
  ...{ reviewDecision: 'REVIEW_REQUIRED', mergeable: 'MERGEABLE' },
  checks: [
    { name: 'test', workflow: 'CI', bucket: 'fail' as const },
    { name: 'lint', workflow: '', bucket: 'pass' as const },
  ],
}

it.each([
  [
    {},
    'shop',
    /^1 pull request in ada\/shop\n<untrusted_data-.*\n#7 Add a cart \(ada; draft; review required; failed: CI \/ test\)\n/,
  ],
  [{}, 'larkspur/blog', /^1 pull request in larkspur\/blog/],
  [{ author: '--web' }, 'shop', /is no GitHub user name/],
])('lists pull requests for %j of %s', async (input, target, out) => {
  const pullRequests = {
    repositoryOf: async () => 'ada/shop',
    list: async (repo: string) => ({ ok: true, repo, prs: [pr], isCut: false }),
  }
  const operations = githubOperations({ pullRequests } as unknown as ProjectKnowledge)
  const step = { folder: '/shop', step: loopStep('projects', { target, input }) } as ProjectStep
  expect((await operations.pull_requests!.run(step)).out).toMatch(out)
})
