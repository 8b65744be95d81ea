/*
 * Checks how a skill's name and parameters become actions or a refusal. The table runs
 * skillActions alone on the bundled cards and the diary card; the last test runs the computer tool
 * around it. Both use the same skills object, whose record is a spy.
 */
import { expect, test, vi } from 'vitest'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { BUNDLED_CARDS } from '../../../app-knowledge/skill-cards/bundled-cards.ts'
import type { SkillCard } from '../../../app-knowledge/skill-cards/skill-card.ts'
import type { ToolRunContext } from '../../loop/tool-contract.ts'
import { type ComputerToolDeps, computerTool } from './computer-tool.ts'
import { skillActions } from './skill-step.ts'

/**
 * No row gives the parameter "unknown", so the keys rung cannot be filled and skillActions moves
 * on to the link rung. That one yields a refusal naming the step to plan instead, with the slash
 * of "1/2" encoded as %2F so that it does not split the path.
 */
const diary: SkillCard = {
  id: 'diary',
  app: 'Diary',
  verbs: {
    open_day: {
      does: 'opens a day',
      effect: 'read',
      status: 'unverified',
      rungs: [
        { channel: 'keys', do: [{ type: '{unknown}' }] },
        { channel: 'link', url: 'https://diary.test/{day}' },
      ],
    },
  },
}
const skills = { cards: () => [...BUNDLED_CARDS, diary], knownParams: () => ({}), record: vi.fn() }
const contextOf = (input: JsonObject) =>
  ({
    ask_id: 'a',
    step: { id: 's', tool: 'computer', target: 'front', input, effect: 'change', done_when: [] },
    situation: { windows: [], tabs: [], thread: [], front: { app: '' } },
    signal: new AbortController().signal,
  }) as unknown as ToolRunContext

test.each([
  ['photoshop/duplicate_layer', {}, { actions: [{ key: 'cmd+j' }] }],
  [
    'AutoCAD/draw_circle(center, radius)',
    { center: '0,0', radius: 5 },
    { actions: expect.arrayContaining([{ type: 'CIRCLE' }, { type: '5' }]) },
  ],
  ['autocad/draw_circle', { center: '0,0' }, { ok: false, out: expect.stringContaining('center, radius') }],
  ['autocad/explode', {}, { ok: false, out: expect.stringContaining('no skill') }],
  [
    'diary/open_day',
    { day: '1/2' },
    { ok: false, out: expect.stringContaining('open target "https://diary.test/1%2F2"') },
  ],
])('the skill %s with %j gives %j', (skill, params, expected) => {
  expect(skillActions(contextOf({ skill, params }), skills)).toMatchObject(expected)
})

test('presses nothing while another application is in front', async () => {
  const gateStep = vi.fn()
  const tool = computerTool({
    mayUseApps: () => true,
    skills,
    gateStep,
    // Notes is in front while the skill belongs to Photoshop, so the run must end with not_front
    // before the gate is asked or the ledger counts anything.
    keysFor: () => ({ desktop: { front: async () => ({ name: 'Notes', bundle: 'com.apple.Notes' }) } }),
  } as unknown as ComputerToolDeps)
  expect(await tool.run(contextOf({ skill: 'photoshop/undo' }))).toMatchObject({
    ok: false,
    error: 'not_front',
  })
  expect(gateStep).not.toHaveBeenCalled()
  expect(skills.record).not.toHaveBeenCalled()
})
