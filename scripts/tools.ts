import { spawn } from 'node:child_process'
import { join } from 'node:path'

const PROGRAMS = {
  biome: '@biomejs/biome/bin/biome',
  depcruise: 'dependency-cruiser/bin/dependency-cruiser.mjs',
  'electron-vite': 'electron-vite/bin/electron-vite.js',
  'install-electron': 'electron/install.js',
  knip: 'knip/bin/knip.js',
  postject: 'postject/dist/cli.js',
  tsc: 'typescript/bin/tsc',
  vitest: 'vitest/vitest.mjs',
}

export type Tool = keyof typeof PROGRAMS

/** Returns the command for a package's tool. npm's own launchers are batch files on Windows, which need a shell. */
export const toolCommand = (tool: Tool, args: string[] = []): [string, string[]] => [
  process.execPath,
  [join(import.meta.dirname, '../node_modules', PROGRAMS[tool]), ...args],
]

export interface ToolRun {
  code: number
  stdout: string
  /** Both streams, in the order in which they arrived. */
  output: string
}

/** Runs a package's tool and collects what it prints. */
export function runTool(tool: Tool, args: string[]): Promise<ToolRun> {
  return new Promise((resolve) => {
    let stdout = ''
    let output = ''
    const child = spawn(...toolCommand(tool, args), {
      env: { ...process.env, NO_COLOR: '1', FORCE_COLOR: undefined },
    })
    child.stdout.setEncoding('utf8').on('data', (text) => {
      stdout += text
      output += text
    })
    child.stderr.setEncoding('utf8').on('data', (text) => (output += text))
    child.on('error', (error) => resolve({ code: 1, stdout, output: String(error) }))
    child.on('close', (code) => resolve({ code: code ?? 1, stdout, output }))
  })
}
