/*
 * Tests the enhancer without a network: callAsUser is a mock that returns a fixed reply, and the
 * assertions look at both the request it got and the result made from the reply. The choice of
 * mode and the score are tested directly, as they depend on the text alone.
 */
import { expect, it, vi } from 'vitest'
import { createEnhancer } from './enhance.ts'
import { buildSystemPrompt } from './prompts.ts'
import { calculateBasicScore } from './score.ts'

// The second idea is short, but "start a new" names a new project outright, which turns the
// short-prompt rule off. The last one is 150 characters long after trimming, above the limit of
// 90, so it is expected to hold its own details.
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

const captureScreen = async () => 'data:image/jpeg;base64,AA'
const options = { style: 'detailed', includeUI: true, includeSteps: false, includeTech: false } as const

// The score of 50 is 50, less 15 for a length of 17 characters, plus 15 for starting with "Add".
// The cases about context check where the answer is cut: a request for more is removed from its
// sentence on, "share a screenshot" inside a sentence stays, and an answer that is nothing but a
// request leaves no text and fails.
it.each([
  [
    { ok: true, body: { text: ' Add a login form.\n' } },
    { success: true, text: 'Add a login form.', score: 50 },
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
  // The reply is spread last, so a case may override the status, which is otherwise 200 even for
  // failures.
  const call = vi.fn(async () => ({ status: 200, ms: 1, ...reply }))
  expect(
    await createEnhancer({ callAsUser: call, captureScreen })({ idea: 'make a login form', options }),
  ).toMatchObject(result)
  // Without a site there is no line for the tool, so the style is the first note and the UI line
  // follows it directly.
  expect(call).toHaveBeenCalledWith(
    'extension-enhance',
    expect.objectContaining({
      userPrompt: expect.stringMatching(/^"make a login form"\n\n---\n.*\nInclude UI/),
    }),
    expect.anything(),
  )
})

it('sends what is known of the tool, the work and the screen along', async () => {
  const call = vi.fn(async () => ({ ok: true, status: 200, ms: 1, body: { text: 'Add a menu.' } }))
  // The skill with blank content must leave neither a heading nor a separator.
  const skills = [
    { name: 'Forms', content: 'Label every field.' },
    { name: 'Empty', content: ' ' },
  ]
  const request = { idea: 'menu', options, site: 'v0', memory: ' Uses Vue. ', includeScreen: true, skills }
  await createEnhancer({ callAsUser: call, captureScreen })(request)
  // The pattern ends with "$", so the skills have to be the last part, after the trimmed memory.
  const body = expect.objectContaining({
    site: 'v0',
    screenContext: 'data:image/jpeg;base64,AA',
    userPrompt: expect.stringMatching(
      /^"menu"\n\n---\nFor v0[\s\S]*did say\]\nUses Vue\.\n\n---\nUse the following skills.*\n\n### Skill: Forms\n\nLabel every field\.$/,
    ),
  })
  expect(call).toHaveBeenCalledWith('extension-enhance', body, expect.anything())
})

// The first prompt is 199 characters long: 50 + 25 + 15 + 15 = 105, cut to 100. "nice" gets 50 -
// 30 - 10 = 10. The third has 43 characters, which add nothing, so only its verb counts: 50 + 15 =
// 65.
it.each([
  [`Add a box of 40px ${'with a label '.repeat(14)}`, 100],
  ['nice', 10],
  ['Fix the Save button so that it submits once', 65],
])('scores "%s" as %d', (prompt, score) => expect(calculateBasicScore(prompt)).toBe(score))
