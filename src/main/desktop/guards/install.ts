import type { Jarn } from '../../jarn.ts'
import { axControlAllowed } from '../../storage/privacy-gate.ts'
import { createDesktopStateReader } from './desktop-state.ts'
import { createSystemModalReader } from './system-modal.ts'

export type Guards = ReturnType<typeof createGuards>

/** What the system shows in front of everything, which no input may touch. */
function createGuards({ platform, helper, apps, windows }: Jarn) {
  const { os } = platform
  const readDesktopState = createDesktopStateReader({ ...helper, os })
  return {
    readDesktopState,
    ...createSystemModalReader({ ...helper, ...apps, ...windows, readDesktopState, os, axControlAllowed }),
  }
}

export function installGuards(jarn: Jarn): void {
  jarn.guards = createGuards(jarn)
}
