import { expect, it, vi } from 'vitest'
import { loopStep } from '../../../../shared/loop/plan/builders.testing.ts'
import type { Debugging } from '../../../projects/debugging/debugging.ts'
import type { DebugEvidence } from '../../../projects/debugging/evidence/evidence.ts'
import type { ToolRunContext } from '../../loop/tool-contract.ts'
import { homeOf } from '../files/paths/home.ts'
import { debugOperations } from './debug-operations.ts'
import type { ProjectStep } from './operation.ts'

const SITE = 'https://larkspur.com'

async function explain(evidence: DebugEvidence) {
  const importFixes = { inPlaceFixStatus: () => ({ state: 'intact', changes: [{ detail: 'added a.ts' }] }) }
  const debugging = { explain: async () => evidence, importFixes } as unknown as Debugging
  const readLocalSources = async () => ({ files: [], errors: [] })
  const { debug } = debugOperations(
    { debugging, readLocalSources, hostedSubject: () => null },
    homeOf('/home/ada'),
  )
  const step = { folder: '/home/ada/shop', step: loopStep('projects', {}) } as ProjectStep
  return (await debug!.run(step)).out
}

it.each<[DebugEvidence, string]>([
  [{ site: { url: SITE, reachable: false, httpStatus: 404 } }, `${SITE} answers with the status 404.`],
  [
    { site: { url: SITE, reachable: false, error: 'Could not reach the site.' } },
    'Could not reach the site.',
  ],
  [{ deploy: { provider: 'github-actions', state: 'error' } }, 'A recent run of GitHub Actions failed.'],
  [{}, 'Nothing is known that explains it.'],
])('says what was found: %j', async (evidence, said) => {
  const out = await explain(evidence)
  expect(out).toContain(said)
  expect(out).toContain('An earlier fix_import still stands: added a.ts.')
})

it.each([
  ['src/cart.js', true],
  [undefined, false],
])('offers to repair a missing import in %j: %s', async (file, offers) => {
  const firstError = {
    kind: 'missing-file',
    message: './site.json does not exist',
    ...(file && { file }),
  } as const
  const out = await explain({ build: { ok: false, command: 'npm run build', firstError } })
  expect(out?.includes('fix_import can repair this')).toBe(offers)
})

it('explains a site whose project has no folder here', async () => {
  const explainHosted = vi.fn(async () => ({ site: { url: SITE, reachable: false, httpStatus: 404 } }))
  const { debug } = debugOperations(
    {
      debugging: { explainHosted } as unknown as Debugging,
      readLocalSources: async () => ({ files: [], errors: [] }),
      hostedSubject: (asked) => (asked === 'larkspur' ? { liveUrl: SITE } : null),
    },
    homeOf('/home/ada'),
  )
  const context = { step: loopStep('projects', { input: { symptom: 'white-screen' } }) } as ToolRunContext
  expect(await debug!.runHosted!(context, 'larkspur')).toMatchObject({
    ok: true,
    out: expect.stringContaining('answers with the status 404'),
  })
  expect(explainHosted).toHaveBeenCalledWith({ liveUrl: SITE }, 'white-screen')
  expect(await debug!.runHosted!(context, 'attic')).toBeNull()
})
