import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PersonInput } from '../../program/back.ts'
import { createMacBack } from '../back.ts'
import { createDesk, type StandInApp } from '../stand-in/desk.testing.ts'

const [NOTES, CHAT] = [501, 502]
const [KEY, CLICK, MOVE] = [{ type: 10 }, { type: 1 }, { type: 5 }]

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function setUp() {
  const app = (pid: number): StandInApp => ({
    pid,
    name: `App ${pid}`,
    bundle: 'com.example.app',
    windows: [],
  })
  const desk = createDesk([app(NOTES), app(CHAT)])
  desk.state.listens = true
  const back = createMacBack(desk.system)
  const seen: string[] = []
  const acted = ({ kind, pid }: PersonInput) => seen.push(`${kind} ${pid}`)
  const handled = () => {
    vi.advanceTimersByTime(50)
    return seen.splice(0)
  }
  return { ...desk, back, acted, handled }
}

test.each([
  ['any process', 'any', ['key 501', 'pointer 502']],
  ['one process', [CHAT], ['pointer 502']],
  ['several', [NOTES, CHAT], ['key 501', 'pointer 502']],
] as const)('reports the user’s input to %s, and not the helper’s own', async (_, pids, reported) => {
  const { back, taps, acted, handled, memory, system } = setUp()
  system.constant('kCFRunLoopDefaultMode')
  const before = memory.count()
  const stop = await back.watchInput!(pids, acted)
  taps.pass(KEY, NOTES)
  taps.pass(MOVE, CHAT)
  taps.pass(CLICK, CHAT)
  await back.keyboard!.press({ key: 'left', cmd: false, ctrl: false, alt: false, shift: false })
  expect(handled()).toEqual(reported)

  taps.turnOff()
  handled()
  taps.pass(CLICK, CHAT)
  expect(handled()).toEqual(['pointer 502'])
  stop!()
  taps.pass(CLICK, CHAT)
  expect(handled()).toEqual([])
  expect(memory.count()).toBe(before)
  expect(memory.faults).toEqual([])
})

test('reports nothing without the permission for Input Monitoring', async () => {
  const { back, state, acted } = setUp()
  state.listens = false
  expect(await back.watchInput!('any', acted)).toBeUndefined()
})
