import { CREW_LIMITS } from '../../shared/tasks/concurrency.ts'

export interface LeaseHolder {
  taskId: string
  workerId?: string
  crewId?: string
  /** Named when another task is refused. */
  label?: string
}

/** A refused lease has the holder in the way and one sentence about it. */
type LeaseResult = { ok: true; key: string } | { ok: false; key: string; holder: LeaseHolder; line: string }

export type SurfaceLeases = ReturnType<typeof createSurfaceLeases>

const SIMULATOR = 'simulator:'

/** By the part of the key before its first colon. */
const SUBJECTS: Readonly<Record<string, string>> = {
  'browser-window': 'That browser window',
  'browser-tab': 'That browser tab',
  browser: 'That browser',
  terminal: 'That terminal',
  simulator: 'The simulator',
  'workspace-write': "The crew's project copy",
  'screen-tile': 'That screen tile',
  'desk-window': 'That window',
}

const surfaceName = (key: string): string => SUBJECTS[key.split(':', 1)[0]!] ?? 'That surface'

export const isSameHolder = (a: LeaseHolder, b: LeaseHolder): boolean =>
  a.taskId === b.taskId && a.workerId === b.workerId && a.crewId === b.crewId

const inUse = (key: string, { label }: LeaseHolder): string =>
  `${surfaceName(key)} is in use by ${label || 'another Jarn'}.`

/**
 * Keeps who uses which window, terminal, simulator, tile or project copy right now, so that no two tasks use one at the
 * same time. A key is the kind of the surface, a colon and its identity, such as "terminal:TASK:PROCESS".
 */
export function createSurfaceLeases() {
  const held = new Map<string, LeaseHolder>()
  const refuse = (key: string, holder: LeaseHolder, line: string): LeaseResult => ({
    ok: false,
    key,
    holder: { ...holder },
    line,
  })

  return {
    /** A holder that has the surface already keeps it. */
    acquire(key: string, holder: LeaseHolder): LeaseResult {
      const current = held.get(key)
      if (current && !isSameHolder(current, holder)) return refuse(key, current, inUse(key, current))
      if (!current && key.startsWith(SIMULATOR)) {
        const others = [...held].filter(
          ([other, { taskId }]) => other.startsWith(SIMULATOR) && taskId !== holder.taskId,
        )
        if (others.length >= CREW_LIMITS.simulators) {
          const [, first] = others[0]!
          return refuse(key, first, `${inUse(key, first)} Leave the iPhone steps to that Jarn.`)
        }
      }
      held.set(key, { ...holder })
      return { ok: true, key }
    },

    /** Does nothing when the lease has passed to another holder. */
    release(key: string, holder: LeaseHolder): void {
      const current = held.get(key)
      if (current && isSameHolder(current, holder)) held.delete(key)
    },

    releaseTask(taskId: string): void {
      for (const [key, holder] of held) if (holder.taskId === taskId) held.delete(key)
    },

    holderOf(key: string): LeaseHolder | null {
      const holder = held.get(key)
      return holder ? { ...holder } : null
    },

    /** Oldest first. */
    list: (): { key: string; holder: LeaseHolder }[] =>
      [...held].map(([key, holder]) => ({ key, holder: { ...holder } })),
  }
}
