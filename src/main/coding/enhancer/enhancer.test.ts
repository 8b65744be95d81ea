import { expect, it, vi } from 'vitest'
import { createEnhancer } from './enhance.ts'
import { buildSystemPrompt } from './prompts.ts'

it.each([
  ['make a landing page', 'CREATE', true],
  ['Start a new app for my recipes', 'CREATE', false],
  ['fix the button', 'ITERATE', true],
  ['make the dashboard load faster', 'ITERATE', true],
  ['make a copy button for my page', 'ITERATE', true],
  [`fix the button ${'that does nothing when I click it '.repeat(4)}`, 'ITERATE', false],
])('takes "%s" for %s, and lets the model assume details: %s', (idea, mode, assumes) => {
  const prompt = buildSystemPrompt(idea)
  expect(prompt).toContain(`<mode>\n${mode}\n</mode>`)
  expect(prompt.includes('<short_prompt_rule>')).toBe(assumes)
})

const options = { style: 'detailed', includeUI: true, includeSteps: false, includeTech: false } as const

it.each([
  [
    { ok: true, body: { text: ' Add a login form.\n' } },
    { success: true, text: 'Add a login form.' },
  ],
  [
    { ok: true, body: { text: 'Add a login form.\n\nI need more context to go on.' } },
    { success: true, text: 'Add a login form.' },
  ],
  [
    {
      ok: true,
      body: { text: 'Add a Share button, so that players can share a screenshot of their score.' },
    },
    { success: true, text: 'Add a Share button, so that players can share a screenshot of their score.' },
  ],
  [
    { ok: true, body: { text: 'Add a login form. To go on, I need more context.' } },
    { success: true, text: 'Add a login form.' },
  ],
  [{ ok: true, body: { text: 'I need more context. Share a screenshot.' } }, { success: false }],
  [{ ok: true, body: null }, { success: false }],
  [
    { ok: false, body: { error: 'no_model', message: 'No model is set.' } },
    { success: false, error: 'No model is set.' },
  ],
  [
    { ok: false, body: null, error: 'signed-out' },
    { success: false, error: 'signed-out' },
  ],
])('turns the reply %j into %j', async (reply, result) => {
  const call = vi.fn(async () => ({ status: 200, ms: 1, ...reply }))
  expect(await createEnhancer(call)({ idea: 'make a login form', options })).toMatchObject(result)
  expect(call).toHaveBeenCalledWith(
    'extension-enhance',
    expect.objectContaining({
      userPrompt: expect.stringMatching(/^"make a login form"\n\n---\n.*\nInclude UI/),
    }),
    expect.anything(),
  )
})
