/*
 * Drives the pull_requests action through the real projects tool, with a fake reader of pull
 * requests behind it, and matches the text that comes back. The first case finds a folder and
 * takes the repository from it, the second has no folder and goes by the hosted path, and the
 * third stops at the check of the author's name.
 */
import { expect, it } from 'vitest'
import { loopStep } from '../../../../shared/loop/plan/builders.testing.ts'
import type { ProjectKnowledge } from '../../../projects/install-knowledge.ts'
import type { ToolRunContext } from '../../loop/tool-contract.ts'
import { githubOperations } from './github-operations.ts'
import { projectsTool } from './projects-tool.ts'

/**
 * The failed check is named in the expected line as "CI / test", while the passed one leaves no
 * trace there.
 */
const pr = {
  number: 7,
  title: 'Add a cart',
  author: 'ada',
  isDraft: true,
  branch: 'cart',
  updatedAt: 1,
  reviewDecision: 'REVIEW_REQUIRED',
  mergeable: 'MERGEABLE',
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
  const tool = projectsTool({
    operations: githubOperations({ pullRequests } as unknown as ProjectKnowledge),
    // No folder is found for larkspur/blog, so runHosted takes the asked name itself as the
    // repository.
    projectFolder: async (name) =>
      name === 'shop' ? { ok: true, root: '/shop' } : { ok: false, why: 'unknown' },
  })
  const step = loopStep('projects', { action: 'pull_requests', target, input })
  const { signal } = new AbortController()
  expect((await tool.run({ step, signal } as ToolRunContext)).out).toMatch(out)
})
