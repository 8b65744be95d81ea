/*
 * Measures how long quitting takes while 20 process groups run: from the call of `killAll` until
 * every child has reported its exit. The limit is 1000 ms.
 */
import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import type { Figure } from '../../../../../scripts/figure.ts'
import { ledgerIn } from '../processes.testing.ts'

const GROUPS = 20

export default async function measureProcessLedger(): Promise<Figure[]> {
  const folder = mkdtempSync(`${tmpdir()}/jarn-processes-`)
  const ledger = ledgerIn(folder)
  ledger.load()
  // `detached` makes each child lead a process group of its own, which `record` requires because
  // the ledger signals groups.
  const children = Array.from({ length: GROUPS }, () => spawn('sleep', ['1000'], { detached: true }))
  for (const { pid } of children) ledger.record({ pid: pid!, cwd: folder, label: 'sleep', retained: false })
  const began = performance.now()
  const ended = Promise.all(children.map((child) => new Promise((resolve) => child.on('exit', resolve))))
  ledger.killAll('before-quit')
  await ended
  const value = performance.now() - began
  rmSync(folder, { recursive: true })
  return [{ name: `quitting with ${GROUPS} process groups`, value, unit: 'ms', limit: 1000 }]
}
