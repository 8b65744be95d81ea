import { expect, it, vi } from 'vitest'
import { loopStep } from '../../../../shared/loop/plan/builders.testing.ts'
import type { ToolRunContext } from '../../loop/tool-contract.ts'
import { type SaveSkill, withSkills } from './save-skill.ts'

it('saves the rules for a kind of work, and says when that failed', async () => {
  const save = vi.fn<SaveSkill>(async () => ({ ok: true }))
  const memory = {
    lane: 'free' as const,
    gate: 'loop' as const,
    run: async () => ({ ok: true, out: 'fact' }),
  }
  const run = (action: string, input: object, text = 'Decisions first.') => {
    const step = loopStep('memory_write', { action, text, input: { ...input } })
    return withSkills(memory, save).run({ step } as ToolRunContext)
  }
  const skill = { name: 'Meeting minutes', when: 'the user asks for minutes' }
  expect(await run('save_skill', skill)).toMatchObject({ ok: true })
  expect(save).toHaveBeenCalledWith({
    name: 'Meeting minutes',
    description: 'the user asks for minutes',
    content: 'Decisions first.',
  })
  save.mockResolvedValue({ ok: false, error: 'signed-out' })
  expect(await run('save_skill', skill)).toMatchObject({ ok: false, error: 'signed-out' })
  expect(await run('save_skill', {})).toMatchObject({ ok: false, error: 'bad_input' })
  expect(await run('save_skill', skill, 'My wifi password is hunter2')).toMatchObject({ error: 'secret' })
  expect(await run('save', {})).toMatchObject({ out: 'fact' })
})
