import { expect, it } from 'vitest'
import { runTool } from '../../../platform/run-tool.ts'
import { runHelperProcess } from './run-once.ts'

it.each([
  ['fails', 'exit 3', { code: 3, signal: null, killed: false }],
  ['crashes', 'kill -KILL $$', { code: undefined, signal: 'SIGKILL', killed: false }],
])('reports how a helper ended that %s', async (_, script, facts) => {
  await expect(runHelperProcess({ run: runTool }, '/bin/sh', ['-c', script])).rejects.toMatchObject(facts)
})
