/*
 * Measures how long it takes to gather the work context for 24 shells. It builds a temporary home
 * with a repository and a transcript for every shell, and answers the process tools from fixed
 * text, so the figure leaves out their cost. Each round then repeats the whole way from process
 * readers to context, and the median becomes the result.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Figure } from '../../../../../scripts/figure.ts'
import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import { runTool } from '../../../../platform/run-tool.ts'
import { testReader } from '../../../safety/blocked-folders/folder-reader.testing.ts'
import { createProcessReaders } from '../processes.ts'
import { createTerminalShells } from '../tabs/terminal-shells.ts'
import { gatherWorkContext } from './work-context.ts'

const SHELLS = 24
const ROUNDS = 7
const TERMINAL = '/System/Applications/Utilities/Terminal.app/Contents/MacOS/Terminal'

/** Reads 24 shells, each in a repository of its own. `ps` and `lsof` answer at once. */
export default async function measureWorkContext(): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), 'jarn-bench-'))
  const folders = Array.from({ length: SHELLS }, (_, index) => join(home, 'code', `project-${index}`))
  const transcripts = join(home, '.claude', 'projects', 'bench')
  mkdirSync(transcripts, { recursive: true })
  for (const [index, folder] of folders.entries()) {
    mkdirSync(folder, { recursive: true })
    writeFileSync(join(folder, 'package.json'), '{"dependencies":{"react":"19"}}')
    execFileSync('git', ['init', '-q', folder])
    const row = { type: 'user', cwd: folder, message: { content: 'Add a cart page' } }
    writeFileSync(join(transcripts, `${index}.jsonl`), `${JSON.stringify(row)}\n`)
  }
  const rows = folders.map((_, index) => {
    // The same number must appear in the `ps` and `lsof` texts: project 3 is pid 103 on ttys003,
    // and its folder follows `p103`.
    const pid = 100 + index
    return `${pid} 50 ${pid} ${pid} S+ ttys0${String(index).padStart(2, '0')} -zsh`
  })
  const outputs: Record<string, string> = {
    '/bin/ps': [`50 1 50 0 S ?? ${TERMINAL}`, ...rows].join('\n'),
    '/usr/sbin/lsof': folders.map((folder, index) => `p${100 + index}\nn${folder}\n`).join(''),
    '/usr/bin/pgrep': '',
  }
  const os: Pick<OperatingSystem, 'name' | 'homeFolder' | 'run'> = {
    name: 'darwin',
    homeFolder: home,
    // A tool is matched by its full path, and one that is not in the table really runs.
    run: async (tool, args, options) =>
      tool in outputs ? { code: 0, stdout: outputs[tool]!, stderr: '' } : runTool(tool, args, options),
  }
  try {
    const times: number[] = []
    for (let round = 0; round < ROUNDS; round++) {
      const start = performance.now()
      // New readers in each round keep what an earlier round's readers hold out of the time.
      const processes = createProcessReaders(os)
      const { terminalShells } = createTerminalShells(processes)
      const { terminals } = await gatherWorkContext(os, processes, terminalShells, testReader())
      times.push(performance.now() - start)
      // A round that finds no shells skips much of the work, so its time would mean nothing.
      if (terminals.length === 0) throw new Error('The shells were not found.')
    }
    // The comparator is needed because a plain sort compares numbers as text. Index 3 of the 7
    // sorted times is the median, so a single slow round does not decide the figure.
    const value = times.sort((one, other) => one - other)[Math.floor(ROUNDS / 2)]!
    return [{ name: 'the work context with 24 shells', value, unit: 'ms', limit: 500 }]
  } finally {
    rmSync(home, { recursive: true, force: true })
  }
}
