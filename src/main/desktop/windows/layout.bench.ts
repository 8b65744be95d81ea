import { setImmediate as later } from 'node:timers/promises'
import type { Figure } from '../../../../scripts/figure.ts'
import { windowsForTests } from './test-windows.ts'

const WINDOWS = 10

/** A round begins when the helper is asked after everything else was answered. */
async function countRounds(): Promise<number> {
  let asking = 0
  let rounds = 0
  async function movewindow() {
    if (asking++ === 0) rounds++
    await later()
    asking--
    return { ok: true }
  }
  const rows = Array.from({ length: WINDOWS }, (_, at) => ({ x: at * 30 }))
  const windows = windowsForTests('darwin', rows, { movewindow })
  windows.installWorkspaceGeometry()
  const frames = await windows.listWindowFrames()
  const moves = frames.map((frame) => windows.applyWindowFrame(frame, { ...frame, y: 500 }))
  const placed = (await Promise.all(moves)).filter(({ ok }) => ok)
  if (placed.length !== WINDOWS) throw new Error('Not every window was placed.')
  const looks = windows.asked.filter((line) => line.startsWith('listwindows')).length
  return rounds + looks - 1
}

export default async function measureLayout(): Promise<Figure[]> {
  const { log } = console
  console.log = () => {}
  const value = await countRounds().finally(() => {
    console.log = log
  })
  return [{ name: `Requests one after the other that place ${WINDOWS} windows`, value, unit: '', limit: 1 }]
}
