import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import type { PermissionStatus } from '../../shared/ipc/permissions.ts'

/** The record that lets the next launch detect revoked permissions. */
export interface PermissionMemory {
  version: string
  screen: PermissionStatus
  ax: PermissionStatus
  /** The native helper's signature; absent when it could not be read. */
  helperId?: string
}

export interface PermissionRevocation {
  screen: boolean
  ax: boolean
  afterUpdate: boolean
  /** Present when the helper was signed again within the same version. */
  afterResign?: boolean
}

export interface PermissionMemoryStore {
  read(): PermissionMemory | null
  write(record: PermissionMemory): void
}

export const NOTHING_REVOKED: PermissionRevocation = { screen: false, ax: false, afterUpdate: false }

export function fileMemoryStore(path: string): PermissionMemoryStore {
  return {
    read() {
      try {
        const record = JSON.parse(readFileSync(path, 'utf8'))
        return typeof record?.version === 'string' ? record : null
      } catch {
        return null
      }
    },
    write(record) {
      try {
        mkdirSync(dirname(path), { recursive: true, mode: 0o700 })
        writeFileSync(path, JSON.stringify(record), { mode: 0o600 })
      } catch {
        // The next launch compares with an older record.
      }
    },
  }
}

const isLost = (before: PermissionStatus, now: PermissionStatus) =>
  before === 'granted' && now !== 'granted' && now !== 'unknown'

/**
 * A permission counts as revoked by the system only when Jarn or its helper changed; otherwise the user
 * turned it off.
 */
export function detectRevocation(prev: PermissionMemory | null, now: PermissionMemory): PermissionRevocation {
  if (!prev) return NOTHING_REVOKED
  const updated = prev.version !== now.version
  const resigned = !updated && Boolean(prev.helperId && now.helperId) && prev.helperId !== now.helperId
  if (!updated && !resigned) return NOTHING_REVOKED
  const screen = isLost(prev.screen, now.screen)
  const ax = isLost(prev.ax, now.ax)
  const lost = screen || ax
  return { screen, ax, afterUpdate: updated && lost, ...(resigned && { afterResign: lost }) }
}

/** An unreadable permission keeps its last known value. */
export function nextPermissionMemory(prev: PermissionMemory | null, now: PermissionMemory): PermissionMemory {
  const known = (id: 'screen' | 'ax') => (now[id] === 'unknown' && prev ? prev[id] : now[id])
  return { ...now, screen: known('screen'), ax: known('ax') }
}
