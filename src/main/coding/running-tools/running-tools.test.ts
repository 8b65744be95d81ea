/*
 * Checks which terminal commands count as running tools, with POSIX path rules on whatever system
 * the tests run. The cases cover duplicates, unusable folders, ignored or empty commands, and dev
 * servers.
 */
import { posix } from 'node:path'
import { expect, it } from 'vitest'
import { deriveRunningTools } from './running-tools.ts'

const terminal = { app: 'Terminal', cwd: '/code/shop', command: 'docker' }

it.each([
  [
    [terminal, terminal, { ...terminal, app: 'iTerm2' }],
    ['docker in Terminal', 'docker in iTerm2'],
  ],
  [
    [
      { ...terminal, cwd: '/' },
      { ...terminal, cwd: 'code' },
      { ...terminal, cwd: '/a\x07' },
    ],
    [],
  ],
  [
    [
      { ...terminal, command: 'vim' },
      { ...terminal, command: '' },
    ],
    [],
  ],
  [
    [
      { ...terminal, cwd: '/code/site/', command: 'node' },
      { ...terminal, cwd: '/code/site' },
    ],
    ['docker in Terminal'],
  ],
])('finds the tools of %j', (terminals, expected) => {
  // The dev server also hides "node" in "/code/site/", because the trailing slash is dropped
  // before comparing, while "docker" in that folder remains.
  const tools = deriveRunningTools(terminals, [{ cwd: '/code/site', command: 'node' }], posix)
  expect(tools.map(({ command, hostApp }) => `${command} in ${hostApp}`)).toEqual(expected)
})
