import { join } from 'node:path'

const PROGRAMS = {
  biome: '@biomejs/biome/bin/biome',
  'electron-vite': 'electron-vite/bin/electron-vite.js',
  'install-electron': 'electron/install.js',
  tsc: 'typescript/bin/tsc',
  vitest: 'vitest/vitest.mjs',
}

export type Tool = keyof typeof PROGRAMS

/** What runs a package's tool. On Windows npm makes batch files of them, which only a shell could start. */
export const toolCommand = (tool: Tool, args: string[] = []): [string, string[]] => [
  process.execPath,
  [join(import.meta.dirname, '../node_modules', PROGRAMS[tool]), ...args],
]
