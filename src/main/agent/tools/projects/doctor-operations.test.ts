import { expect, it } from 'vitest'
import { loopStep } from '../../../../shared/loop/plan/builders.testing.ts'
import { createPractice } from '../../../projects/doctor/doctor.testing.ts'
import { homeOf } from '../files/paths/home.ts'
import { doctorOperations } from './doctor-operations.ts'
import type { ProjectStep } from './operation.ts'

it('asks for a push with the addresses that it reaches and the secret file that it publishes', async () => {
  const { home, root, git, doctor } = createPractice({ '.env': 'KEY=1' })
  git('remote', 'add', 'origin', 'https://ada:token@example.com/shop.git')
  git('config', '--add', 'remote.origin.pushurl', 'https://example.com/shop.git')
  git('config', '--add', 'remote.origin.pushurl', 'https://other.example/copy.git')
  const { repair } = doctorOperations({ doctor }, homeOf(home))
  const ask = (input: Record<string, unknown>) =>
    repair!.question!({ folder: root, step: loopStep('projects', { input }) } as unknown as ProjectStep)
  expect(await ask({ repair: 'push' })).toBe(
    'Push main from ~/shop to https://example.com/shop.git and https://other.example/copy.git? The secret file .env is part of it.',
  )
  expect(await ask({ repair: 'add-remote', url: 'https://example.com/new.git' })).toBe(
    'Connect ~/shop to https://example.com/new.git instead of https://example.com/shop.git?',
  )
})
