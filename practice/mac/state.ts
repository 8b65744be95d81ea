import { readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { MacState } from '../../src/platform/chromium/protocol.ts'
import type { ShownState } from './screen/calls.ts'

/** What the Mac remembers between two starts. */
type Kept = Pick<ShownState, 'permissions' | 'openAtLogin' | 'appearance'>

const atFirst: Kept = {
  permissions: {
    microphone: 'not-determined',
    screen: 'not-determined',
    accessibility: 'not-determined',
    input: 'not-determined',
    automation: 'not-determined',
  },
  openAtLogin: false,
  appearance: 'auto',
}

export type MacFacts = MacState & Omit<ShownState, keyof MacState>

export interface StateKeeper {
  facts(): MacFacts
  /** Notes what changed and tells the listeners of it; nothing happens when all of it is as it was. */
  change(change: Partial<MacFacts>): void
  onChange(listener: (change: Partial<MacFacts>) => void): void
}

export function keepState(folder: string, size: { width: number; height: number }): StateKeeper {
  const file = join(folder, 'mac.json')
  const bounds = { x: 0, y: 0, ...size }
  const facts: MacFacts = {
    systemVersion: '15.5',
    displays: [{ id: 1, bounds, workArea: bounds, scaleFactor: 1, builtIn: true }],
    pointer: { x: size.width / 2, y: size.height / 2 },
    lastInputAt: Date.now(),
    locked: false,
    asleep: false,
    ...read(file),
  }
  const listeners: ((change: Partial<MacFacts>) => void)[] = []

  function save() {
    const { permissions, openAtLogin, appearance } = facts
    writeFileSync(`${file}.part`, JSON.stringify({ permissions, openAtLogin, appearance }, null, 2), {
      mode: 0o600,
    })
    renameSync(`${file}.part`, file)
  }

  return {
    facts: () => facts,
    change(change) {
      const changed = Object.fromEntries(
        Object.entries(change).filter(
          ([name, value]) => JSON.stringify(facts[name as keyof MacFacts]) !== JSON.stringify(value),
        ),
      )
      if (Object.keys(changed).length === 0) return
      Object.assign(facts, changed)
      if (Object.keys(atFirst).some((name) => name in changed)) save()
      for (const listener of listeners) listener(changed)
    },
    onChange: (listener) => void listeners.push(listener),
  }
}

/** A file that was cut short or edited badly counts as none. */
function read(file: string): Kept {
  try {
    const kept = JSON.parse(readFileSync(file, 'utf8'))
    return { ...atFirst, ...kept, permissions: { ...atFirst.permissions, ...kept.permissions } }
  } catch {
    return atFirst
  }
}
