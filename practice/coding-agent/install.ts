import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

/**
 * Puts a scripted Claude Code where the real one's installer would. The user has worked with it before: Jarn notices the
 * folders of its very first session only after some seconds.
 */
export function installCodingAgent(home: string): void {
  const folder = join(home, '.local', 'bin')
  const program = fileURLToPath(new URL('./claude.ts', import.meta.url))
  mkdirSync(folder, { recursive: true })
  for (const kept of ['projects', 'sessions']) mkdirSync(join(home, '.claude', kept), { recursive: true })
  writeFileSync(
    join(folder, 'claude'),
    `#!/bin/bash\nexec -a claude '${process.execPath}' '${program}' "$@"\n`,
    { mode: 0o755 },
  )
}
