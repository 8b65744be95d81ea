/*
 * Tests the coding history for models on real files in a temporary home folder. homeWithSessions
 * writes three Claude Code transcripts and one Codex rollout, anew for each test, and each test
 * blocks /code/private. The production readers parse these files, so the folders and rows must
 * keep the layout that they expect.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import {
  codexMessage,
  codexStart,
  jsonLines,
  prompt,
  reply,
} from '../../../desktop/terminals/agent-files/rows.testing.ts'
import { createCodingHistory } from './for-model.ts'

function homeWithSessions() {
  const home = tempFolder()
  const projects = join(home, '.claude', 'projects', '-code-shop')
  const rollouts = join(home, '.codex', 'sessions', '2026', '03', '04')
  for (const folder of [projects, rollouts]) mkdirSync(folder, { recursive: true })
  // The transcripts share one project folder, so only the cwd in their rows tells the projects
  // apart.
  const session = (name: string, cwd: string, ask: string, answer: string) =>
    writeFileSync(
      join(projects, `${name}.jsonl`),
      jsonLines([prompt(1, ask, { cwd }), reply(2, answer, { cwd })]),
    )
  // The password stands in the very answer that the search returns, which shows that the masking
  // works on a match.
  session('tax', '/code/shop', 'Why is the tax wrong?', 'The tax was added twice. password=hunter2secret')
  session('secret', '/code/private', 'Why is the tax secret?', 'Nobody may know.')
  session('docs', '/code/docs', 'Write the guide', 'Written.')
  writeFileSync(
    join(rollouts, 'rollout-1.jsonl'),
    jsonLines([...codexStart('t1', '/code/api'), codexMessage(1, 'user', 'Speed up the search')]),
  )
  // Replaces the variable of the machine that runs the tests, so that its own Codex sessions stay
  // out.
  vi.stubEnv('CODEX_HOME', '')
  onTestFinished(() => void vi.unstubAllEnvs())
  return home
}

it('finds past sessions by their texts and projects, masked and fenced as outside text', async () => {
  const { search } = createCodingHistory(homeWithSessions(), (path) => path === '/code/private')
  // Only "tax" is left as a search term, since the other words are common or too short. The
  // blocked session also mentions tax, so only the block keeps it out.
  const tax = await search('what did claude do about the tax?')
  expect(tax).toMatch(/^<untrusted_data-.*\n.*The tax was added twice/)
  expect(tax).not.toMatch(/Written|hunter2|Nobody/)
  expect(await search('docs')).toContain('Write the guide')
  // "codex" is a common word and gives no search term; it adds the Codex list through a check of
  // its own.
  expect(await search('what did codex do')).toContain('last ask "Speed up the search"')
  expect(await search('holidays')).toBe('')
})

it('lists the latest sessions of both agents, without those in blocked folders', async () => {
  const { list } = createCodingHistory(homeWithSessions(), (path) => path === '/code/private')
  const all = await list('')
  for (const text of ['The tax was added twice', 'Written.', 'Speed up the search'])
    expect(all).toContain(text)
  expect(all).not.toContain('Nobody may know')
  expect(await list('tax')).not.toContain('Written.')
})

it('tells a task only about the agents that its goal names', async () => {
  const { contextNote } = createCodingHistory(homeWithSessions(), (path) => path === '/code/private')
  // The s flag lets the dots run across the line breaks of the fenced list.
  expect(await contextNote('tidy my Codex config')).toMatch(/config\.toml.*api \(working.*over ssh/s)
  expect(await contextNote('tidy my Codex config')).not.toContain('Claude')
  expect(await contextNote('tidy my notes')).toBe('')
})
