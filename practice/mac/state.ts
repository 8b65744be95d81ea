import { readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { MacState } from '../../src/platform/chromium/protocol.ts'
import { builtInDisplay } from './displays.ts'
import { firstState, type ShownState } from './screen/calls.ts'

/** What the Mac remembers between two starts. */
const keptOf = ({ permissions, openAtLogin, appearance }: ShownState) => ({
  permissions,
  openAtLogin,
  appearance,
})

export type MacFacts = MacState &
  Omit<ShownState, keyof MacState> & {
    /** The name of the app in front. */
    frontApp: string
    /** When the person or Jarn last pressed a key or a button, in milliseconds since 1970. */
    lastPressAt: number
    /** When the person last used a key, a button or the wheel. */
    personActedAt: number
    /** The device with which they did it. */
    lastInputKind: 'pointer' | 'key'
    /** Whether a wireless headset is connected. */
    headset: boolean
  }

/** The part of a change that is mirrored to Jarn. */
export function mirroredOf<T extends Partial<MacFacts>>(facts: T) {
  const { appearance, asleep, cutout, frontApp, headset, ...others } = facts
  const { lastPressAt, personActedAt, lastInputKind, ...mirrored } = others
  return mirrored
}

export interface StateKeeper {
  facts(): MacFacts
  /** Applies the change and notifies the listeners. Does nothing when no value differs. */
  change(change: Partial<MacFacts>): void
  onChange(listener: (change: Partial<MacFacts>) => void): void
}

export function keepState(folder: string, size: { width: number; height: number }): StateKeeper {
  const file = join(folder, 'mac.json')
  const bounds = { x: 0, y: 0, ...size }
  const facts: MacFacts = {
    systemVersion: '15.5',
    languages: ['en-US', 'nl-NL'],
    displays: [{ ...builtInDisplay, bounds, workArea: bounds, scaleFactor: 1 }],
    pointer: { x: size.width / 2, y: size.height / 2 },
    lastInputAt: Date.now(),
    lastPressAt: Date.now(),
    personActedAt: 0,
    frontApp: '',
    lastInputKind: 'pointer',
    headset: false,
    ...read(file),
  }
  const listeners: ((change: Partial<MacFacts>) => void)[] = []

  function save() {
    writeFileSync(`${file}.part`, JSON.stringify(keptOf(facts), null, 2), { mode: 0o600 })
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
      if (Object.keys(keptOf(facts)).some((name) => name in changed)) save()
      for (const listener of listeners) listener(changed)
    },
    onChange: (listener) => void listeners.push(listener),
  }
}

/** A truncated or malformed file is treated as missing. */
function read(file: string): ShownState {
  try {
    const kept = JSON.parse(readFileSync(file, 'utf8'))
    return { ...firstState, ...kept, permissions: { ...firstState.permissions, ...kept.permissions } }
  } catch {
    return firstState
  }
}
