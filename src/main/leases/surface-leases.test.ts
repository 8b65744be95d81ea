import { describe, expect, it } from 'vitest'
import { createSurfaceLeases } from './surface-leases.ts'

const holder = (taskId: string, label?: string) => ({ crewId: 'crew', workerId: taskId, taskId, label })

describe('surface leases', () => {
  it('refuses a held surface by the name of its holder, who can take it again', () => {
    const leases = createSurfaceLeases()
    expect(leases.acquire('browser-window:Safari:7', holder('one', 'Research')).ok).toBe(true)
    expect(leases.acquire('browser-window:Safari:7', holder('one', 'Renamed')).ok).toBe(true)
    expect(leases.acquire('browser-window:Safari:7', holder('two'))).toMatchObject({
      ok: false,
      line: 'That browser window is in use by Renamed.',
    })
    leases.acquire('lamp:1', holder('one'))
    expect(leases.acquire('lamp:1', holder('two'))).toMatchObject({
      line: 'That surface is in use by another Jarn.',
    })
  })

  it('lets one task have a simulator, which may change its key', () => {
    const leases = createSurfaceLeases()
    leases.acquire('simulator:pending:one', holder('one', 'QA'))
    expect(leases.acquire('simulator:DEVICE', holder('one', 'QA')).ok).toBe(true)
    expect(leases.acquire('simulator:pending:two', holder('two'))).toMatchObject({
      line: 'The simulator is in use by QA. Leave the iPhone steps to that Jarn.',
    })
  })

  it('keeps a lease that has passed on when its former holder gives it back', () => {
    const leases = createSurfaceLeases()
    leases.acquire('terminal:one:1', holder('one'))
    leases.acquire('browser:one', holder('one'))
    leases.acquire('browser:two', holder('two'))
    leases.releaseTask('one')
    leases.acquire('terminal:one:1', holder('two'))
    leases.release('terminal:one:1', holder('one'))
    expect(leases.list().map(({ key }) => key)).toEqual(['browser:two', 'terminal:one:1'])
  })
})
