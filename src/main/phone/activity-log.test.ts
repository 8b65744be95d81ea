import { existsSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../tests/temp-folder.testing.ts'
import { createActivityLog } from './activity-log.ts'

const linesOf = (path: string) =>
  readFileSync(path, 'utf8')
    .trim()
    .split('\n')
    .map((line) => JSON.parse(line))

test('logs what a phone asked for, without its secrets', async () => {
  const path = join(tempFolder(), 'activity.log')
  const audit = createActivityLog(path)
  const key = `sk-ant-api03-${'aB3dE5fG7h'.repeat(9)}`
  await audit('Ana’s phone', { type: 'user.message', text: `${'x '.repeat(80)} ${key}` })
  await audit('Ana’s phone', { type: 'user.nudge', text: 'The wifi password is Blue-Horse-77' })
  await audit('Ana’s phone', { type: 'user.answer', text: 'Blue-Horse-77' })
  await audit('Ana’s phone', { type: 'live.start' })
  await audit('Ana’s phone', { type: 'agents.reply', text: 'go on', sessionId: 's1' })
  for (const index of [0, 1]) await audit('Ana’s phone', { type: 'file.chunk', fileId: 'f', index })

  const [first, second, ...others] = linesOf(path)
  expect(second.text).toBe('The wifi password is [hidden-secret]')
  expect(first.text).toContain('redacted')
  expect(readFileSync(path, 'utf8')).not.toContain(key.slice(0, 25))
  const at = expect.any(String)
  expect(others).toEqual([
    { at, phone: 'Ana’s phone', type: 'user.answer' },
    { at, phone: 'Ana’s phone', type: 'agents.reply', text: 'go on', sessionId: 's1' },
    { at, phone: 'Ana’s phone', type: 'file.chunk' },
  ])
  expect(statSync(path).mode & 0o777).toBe(0o600)
})

test('moves a full log aside before the next line', async () => {
  const path = join(tempFolder(), 'activity.log')
  writeFileSync(path, 'x'.repeat(1_000_001))
  await createActivityLog(path)('Phone', { type: 'run.cancel' })
  expect(linesOf(path)).toHaveLength(1)
  expect(existsSync(`${path}.1`)).toBe(true)
})
