// The unit test files share a few worker processes, since a process for each file would take three times the processor
// time. This runs before each file, so that it meets nothing that an earlier file has changed or left running.
import { afterAll, vi } from 'vitest'

vi.resetModules()
vi.unstubAllGlobals()
vi.unstubAllEnvs()
vi.useRealTimers()

// A loop that an earlier file has left running would go on under the fake clock of a later one.
const original = { setTimeout, setInterval, setImmediate }
const started: (NodeJS.Timeout | NodeJS.Immediate)[] = []
const recorded = <Start extends (...args: never[]) => NodeJS.Timeout | NodeJS.Immediate>(start: Start) =>
  new Proxy(start, {
    apply(target, self, args) {
      const timer = Reflect.apply(target, self, args)
      started.push(timer)
      return timer
    },
  })
Object.assign(globalThis, {
  setTimeout: recorded(setTimeout),
  setInterval: recorded(setInterval),
  setImmediate: recorded(setImmediate),
})
afterAll(() => {
  Object.assign(globalThis, original)
  // Packages stay loaded, and their lasting timers are unreferenced.
  for (const timer of started) if (timer.hasRef()) timer[Symbol.dispose]()
})
